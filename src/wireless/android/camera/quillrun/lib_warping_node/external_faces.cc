/*
 * Turns the face records that the host sends for a frame into a FaceInfo whose coordinates are
 * fractions of a crop. GetExternalFaces checks that the records are there, converts each box and
 * pose, and has GetLandmarks add the points as far as they are given. CropCoordinates does the
 * conversion for boxes and landmarks alike. GetFaceDetectionCrop works out a crop of the same kind
 * from the part of the sensor that was searched for faces.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/external_faces.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

#include "base/log.h"
#include "wireless/android/camera/common/external_landmarks.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Vector2_32f;
using common::Vector3_32f;
using lib_face::FaceInfo;

// Turns pixels of the sensor's array into fractions of a crop.
class CropCoordinates {
 public:
  // The sensor crop is taken to lie in the middle of the array.
  CropCoordinates(const int32_t (&array_size)[2],
                  const int32_t (&sensor_crop)[4], const RelativeCrop& crop)
      : size_{static_cast<float>(sensor_crop[2]),
              static_cast<float>(sensor_crop[3])},
        offset_((Vector2_32f{static_cast<float>(array_size[0]),
                             static_cast<float>(array_size[1])} -
                 size_) /
                2),
        crop_(crop) {}

  // With an array 4000 wide and a sensor crop of 2000, the offset is 1000, so x = 1500 is 0.25 of
  // the sensor crop. In a crop that starts at 0.25, this gives 0. Results outside 0 to 1 are not
  // clamped.
  float X(float x) const {
    return ((x - offset_.x()) / size_.x() - crop_.x) / crop_.width;
  }
  float Y(float y) const {
    return ((y - offset_.y()) / size_.y() - crop_.y) / crop_.height;
  }

 private:
  const Vector2_32f size_;
  const Vector2_32f offset_;
  const RelativeCrop crop_;
};

// A single NaN or infinity among the host's floats fails the whole vector.
template <int N>
bool IsFinite(const common::Vector<float, N>& vector) {
  return std::all_of(std::begin(vector.values), std::end(vector.values),
                     [](float value) { return std::isfinite(value); });
}

// The host sends landmarks in the order in which they are needed.
const std::unordered_map<int32_t, int32_t>& LandmarkPositions() {
  // Made on first use and deliberately never deleted, so that no destructor runs at exit while the
  // map may still be in use.
  static const auto& positions = *[] {
    auto* const map = new std::unordered_map<int32_t, int32_t>;
    for (int32_t i = 0; i < lib_face::kNumNeededLandmarks; ++i) (*map)[i] = i;
    return map;
  }();
  return positions;
}

// False only if the host's landmarks can't be read. True may still come with an empty list.
bool GetLandmarks(const WarpingMetadata& metadata, int64_t frame_id,
                  int32_t face, const CropCoordinates& coordinates,
                  std::vector<Vector3_32f>* landmarks) {
  if (!common::GetExternalLandmarks(
          {metadata.face_num_landmarks, metadata.face_landmarks_xy,
           metadata.face_landmarks_z},
          frame_id, face, LandmarkPositions(), lib_face::kNumNeededLandmarks,
          landmarks)) {
    LOG(WARNING) << "Failed to set external face landmarks.";
    return false;
  }
  for (Vector3_32f& landmark : *landmarks) {
    landmark.x() = coordinates.X(landmark.x());
    landmark.y() = coordinates.Y(landmark.y());
  }
  // Drops the landmarks of this face but doesn't report a failure, as the faces behind it may have
  // good ones.
  if (!std::all_of(landmarks->begin(), landmarks->end(), IsFinite<3>)) {
    landmarks->clear();
  }
  return true;
}

}  // namespace

// A searched area of {0, 375, 4000, 2250} in a sensor crop of {0, 0, 4000, 3000} gives {0, 0.125,
// 1, 0.75}. Without a size for either, which includes absent records, the default crop is
// returned.
RelativeCrop GetFaceDetectionCrop(const WarpingMetadata& metadata,
                                  int64_t frame_id) {
  const auto& sensor = ReadOrZero(metadata.sensor_crop_info, frame_id);
  const auto& faces = ReadOrZero(metadata.sensor_fd_buffer_crop_info, frame_id);
  if (sensor[2] <= 0 || sensor[3] <= 0 || faces[2] <= 0 || faces[3] <= 0) {
    return {};
  }
  const float width = sensor[2];
  const float height = sensor[3];
  return {
      (static_cast<float>(faces[0]) - static_cast<float>(sensor[0])) / width,
      (static_cast<float>(faces[1]) - static_cast<float>(sensor[1])) / height,
      static_cast<float>(faces[2]) / width,
      static_cast<float>(faces[3]) / height};
}

// An error means that there is no news of faces, an empty list that nobody was found.
// CorrectionStep::CorrectFaces relies on the difference: it keeps its mesh after an error but
// counts an empty list as a possible miss.
util::StatusOr<FaceInfo> GetExternalFaces(const WarpingMetadata& metadata,
                                          int64_t frame_id,
                                          const RelativeCrop& crop) {
  const uint32_t* const count = metadata.face_count.Read(frame_id);
  const auto* const rects = metadata.face_rects.Read(frame_id);
  const auto* const ids = metadata.face_ids.Read(frame_id);
  const auto* const poses = metadata.face_3d_pose.Read(frame_id);
  const auto& array = ReadOrZero(metadata.active_sensor_array_size, frame_id);
  const auto& sensor_crop = ReadOrZero(metadata.sensor_crop_info, frame_id);
  if (count == nullptr || rects == nullptr || ids == nullptr ||
      poses == nullptr ||
      metadata.face_landmarks_xy.Read(frame_id) == nullptr ||
      metadata.face_landmarks_z.Read(frame_id) == nullptr ||
      metadata.face_num_landmarks.Read(frame_id) == nullptr || array[0] <= 0 ||
      array[1] <= 0 || sensor_crop[2] <= 0 || sensor_crop[3] <= 0) {
    return util::NotFoundError("No data given.");
  }

  const CropCoordinates coordinates(array, sensor_crop, crop);
  // The host's count is capped because it decides how far the loop reads into the records.
  const int32_t num_faces = std::min(*count, WarpingMetadata::kMaxFaces);
  FaceInfo faces;
  bool has_landmarks = true;
  for (int32_t i = 0; i < num_faces; ++i) {
    const float* const rect = *rects + 4 * i;
    const float* const angles = *poses + 3 * i;
    // The host sends left, top, right, bottom, while a face box holds left, right, top, bottom.
    const common::Vector<float, 4> box = {
        coordinates.X(rect[0]), coordinates.X(rect[2]), coordinates.Y(rect[1]),
        coordinates.Y(rect[3])};
    const common::Vector<float, 4> pose = {angles[0], angles[1], angles[2], 1};
    // Skips before anything is appended, so that the same index means the same face in all lists
    // of the result. The host's index i runs on and may then be ahead of it.
    if (!IsFinite(box) || !lib_face::HasSize(box) || !IsFinite(pose)) continue;
    faces.face_boxes.push_back(box);
    faces.poses.push_back(pose);
    faces.track_ids.push_back((*ids)[i]);
    faces.landmark_confidences.push_back(1);
    // What one face lacks, those behind it lack, too.
    faces.landmarks.emplace_back();
    // Once false, this stays so for the rest of the frame: later faces keep empty lists, and the
    // warning is logged at most once.
    has_landmarks = has_landmarks &&
                    i < WarpingMetadata::kMaxFacesWithLandmarks &&
                    GetLandmarks(metadata, frame_id, i, coordinates,
                                 &faces.landmarks.back());
  }
  return faces;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
