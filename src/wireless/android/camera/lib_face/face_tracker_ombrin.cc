/*
 * Follows the landmarks of one face from frame to frame by limiting where the detector has to
 * look. A tracked frame first settles face_region_, either the one kept from before or a new one
 * around the detected face, then runs the landmark detector on it and derives the next region from
 * what was found. That region is what one frame hands to the next, so frames have to come in
 * order. If detection fails, the region stays as it is. The factory for this tracker registers
 * itself when the program's static objects are set up.
 */
#include "wireless/android/camera/lib_face/face_tracker_ombrin.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/log.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu.h"
#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu_opt.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using common::RotatedRectangle;
using common::Vector2_32f;
using common::Vector2_32i;
using common::Vector3_32f;

using GpuLandmarkTracker = FaceTrackerWrapper<Wrapper::kGpuLandmarks>;

// The outer corners of the eyes, as ids of the face models.
constexpr int32_t kLeftEyeCorner = 223;
constexpr int32_t kRightEyeCorner = 225;

// By how much the width of the search region may differ from that of the face.
constexpr float kMaxWidthDifference = 0.25f;
// What is added on each side of a detected face, as a part of its size.
constexpr float kFaceMargin = 0.25f;
// The search region, as a multiple of what the landmarks span.
constexpr float kLandmarkMargin = 1.5f;

// The variable exists for its initializer, which runs the registration during static
// initialization, without a call from elsewhere.
[[maybe_unused]] const bool is_registered = [] {
  RegisterFaceTracker(
      Wrapper::kGpuLandmarks, [](const FaceTrackerOptions& options) {
        auto tracker = std::make_unique<GpuLandmarkTracker>(options);
        // The move is required: a conditional that names the pointer itself would have to copy it.
        // Null tells the caller that neither model could be loaded.
        return tracker->HasModel() ? std::move(tracker) : nullptr;
      });
  return true;
}();

std::unique_ptr<LandmarkDetector> MakeLandmarkDetector(
    const FaceTrackerOptions& options) {
  std::unique_ptr<GpuLandmarkDetector> detector;
  if (options.use_unoptimized_landmark_detector()) {
    detector = std::make_unique<OmbrinLandmarkDetectorGPU>();
  } else {
    detector = std::make_unique<OmbrinLandmarkDetectorGPUOptimized>();
  }
  // A detector that failed to initialize is destroyed here, so callers need only test for null.
  return detector->initialized() ? std::move(detector) : nullptr;
}

// Where the GPU's detector reports a landmark of the face models, or -1.
int32_t IndexOf(int32_t id) {
  const std::map<int32_t, int32_t>& indices = GetLandmarkIndexMapping();
  const auto found = indices.find(id);
  return found == indices.end() ? -1 : found->second;
}

// Landmarks hold fractions of the image's width and height, so (0.54, 0.5) in a 100 x 100 image is
// (54, 50). Angles have to be measured after this step, because fractions distort them unless the
// image is square.
Vector2_32f ToPixels(const Vector3_32f& landmark, const Vector2_32i& size) {
  return Vector2_32f{landmark.x(), landmark.y()} * size.Cast<float>();
}

// Turns by an angle whose cosine and sine are given.
Vector2_32f Turn(const Vector2_32f& v, float cosine, float sine) {
  // Passing the negated sine turns back by the same angle, which RegionOfLandmarks relies on.
  return {v.x() * cosine - v.y() * sine, v.y() * cosine + v.x() * sine};
}

// A detected face with a margin, upright and in pixels.
RotatedRectangle RegionAround(const FaceInfo::Vector4_32f& face_box,
                              const Vector2_32i& image_size) {
  const auto& [x_min, x_max, y_min, y_max] = face_box.values;
  const float x_margin = (x_max - x_min) * kFaceMargin;
  const float y_margin = (y_max - y_min) * kFaceMargin;
  // For a face from 0.4 to 0.6 across an image 100 pixels wide, the margin is 0.05 on each side,
  // which gives 35 to 65.
  return {0, (x_min - x_margin) * image_size.x(),
          (x_max + x_margin) * image_size.x(),
          (y_min - y_margin) * image_size.y(),
          (y_max + y_margin) * image_size.y()};
}

// Whether a search region from the last frame still suits a detected face: it
// is about as wide, and its middle lies on the face.
bool Suits(const RotatedRectangle& region,
           const FaceInfo::Vector4_32f& face_box,
           const Vector2_32i& image_size) {
  const auto& [x_min, x_max, y_min, y_max] = face_box.values;
  // The region is scaled back to fractions to match the box. The width is then judged relative to
  // the face: a region 0.3 wide suits faces from 0.24 (ratio 1.25) to 0.4 (ratio 0.75).
  const float width = (region.x1 - region.x0) / image_size.x();
  const float x = (region.x0 + region.x1) / 2 / image_size.x();
  const float y = (region.y0 + region.y1) / 2 / image_size.y();
  // False as well if something is no number.
  return std::abs(width / (x_max - x_min) - 1) <= kMaxWidthDifference &&
         x >= x_min && x <= x_max && y >= y_min && y <= y_max;
}

}  // namespace

GpuLandmarkTracker::FaceTrackerWrapper(const FaceTrackerOptions& options)
    : FaceTrackerWrapper(options, MakeLandmarkDetector(options)) {}

// The face detector gets a pointer to the base's options, not to the parameter, which may be gone
// after the call. The base is constructed before the members, so they exist by then.
GpuLandmarkTracker::FaceTrackerWrapper(
    const FaceTrackerOptions& options,
    std::unique_ptr<LandmarkDetector> landmark_detector)
    : FaceTracker(options),
      face_detector_(&this->options()),
      landmark_detector_(std::move(landmark_detector)) {}

util::Status GpuLandmarkTracker::DetectLandmarks(const Image& frame,
                                                 int32_t face_index,
                                                 FaceInfo* face_info) {
  // Stricter than TrackFaceLandmarks, which accepts such an index: here it also selects where the
  // result is stored.
  if (face_index < 0 || face_index >= face_info->NumFaces()) {
    return util::InvalidArgumentError("The specified face index is invalid.");
  }
  std::vector<Vector3_32f>& landmarks = face_info->landmarks[face_index];
  // The tracker may read the detected eyes from this very list, which is replaced only once the
  // call has returned. After a failure the list is empty.
  landmarks = TrackFaceLandmarks(frame, *face_info, face_index);
  // There is no value in between. It is 0 as well if the options name no landmarks.
  face_info->landmark_confidences[face_index] = landmarks.empty() ? 0 : 1;
  return util::OkStatus();
}

std::vector<Vector3_32f> GpuLandmarkTracker::TrackFaceLandmarks(
    const Image& image, const FaceInfo& face_info, int32_t face_index) {
  const common::ScopedTimer timer("TrackFaceLandmarks");
  if (landmark_detector_ == nullptr) {
    Complain("face landmark tracker is not initialized.");
    return {};
  }
  // Has to come before the detector runs: true means that face_region_ is set and may be
  // dereferenced.
  if (!ChooseRegion(image.Size(), face_info, face_index)) return {};
  std::vector<Vector3_32f> detected;
  if (!landmark_detector_->DetectLandmarks(image, *face_region_, &detected)) {
    LOG(WARNING) << "Failed to detect landmarks.";
    return {};
  }
  // Uses all detected landmarks, so the region does not depend on which ones the options name.
  RegionOfLandmarks(image.Size(), detected);

  std::vector<Vector3_32f> landmarks;
  for (const int32_t id : options().landmark_ids()) {
    const int32_t index = IndexOf(id);
    const bool known =
        index >= 0 && index < static_cast<int32_t>(detected.size());
    if (!known) {
      Complain(absl::StrCat("Cannot find index mapping for landmark ", id));
    }
    // The placeholder keeps the result as long as the list of ids, so callers can match the two by
    // position.
    landmarks.push_back(known ? detected[index] : Vector3_32f::Zero());
  }
  return landmarks;
}

bool GpuLandmarkTracker::ChooseRegion(const Vector2_32i& image_size,
                                      const FaceInfo& face_info,
                                      int32_t face_index) {
  if (face_region_.has_value()) {
    // Without a usable face there is nothing to compare with, so the old region is kept.
    if (face_index < 0 || face_index >= face_info.NumFaces()) return true;
    if (Suits(*face_region_, face_info.face_boxes[face_index], image_size)) {
      return true;
    }
  }
  return RegionOfFace(image_size, face_info, face_index);
}

bool GpuLandmarkTracker::RegionOfFace(const Vector2_32i& image_size,
                                      const FaceInfo& face_info,
                                      int32_t face_index) {
  if (face_index < 0 || face_index >= face_info.NumFaces()) {
    LOG(INFO) << "No proper face rect can be used.";
    return false;
  }
  const std::vector<Vector3_32f>& landmarks = face_info.landmarks[face_index];
  // Checked before the eyes are read and before face_region_ changes, so a failure leaves an older
  // region in place.
  if (landmarks.size() != kNumNeededLandmarks) {
    Complain("Cannot extract face rect from detection result.");
    return false;
  }
  face_region_ = RegionAround(face_info.face_boxes[face_index], image_size);
  // One eye alone does not tell how the head is tilted.
  if (IsFound(landmarks[0]) && IsFound(landmarks[1])) {
    const Vector2_32f eye_line =
        ToPixels(landmarks[1], image_size) - ToPixels(landmarks[0], image_size);
    face_region_->angle = std::atan2(eye_line.y(), eye_line.x());
  }
  return true;
}

// The smallest rectangle around the landmarks with sides along and across the
// line between the eyes, enlarged.
void GpuLandmarkTracker::RegionOfLandmarks(
    const Vector2_32i& image_size, const std::vector<Vector3_32f>& landmarks) {
  const int32_t left_eye = IndexOf(kLeftEyeCorner);
  const int32_t right_eye = IndexOf(kRightEyeCorner);
  const int32_t count = landmarks.size();
  // Covers ids without an index (-1) and a detector that returns too few landmarks. The region
  // just searched then serves for the next frame too.
  if (std::min(left_eye, right_eye) < 0 ||
      std::max(left_eye, right_eye) >= count) {
    Complain(absl::StrCat("Bad left and right eye indices: ", left_eye, ", ",
                          right_eye));
    Complain("Cannot extract face rect from tracked landmarks.");
    return;
  }
  const Vector2_32f pivot = ToPixels(landmarks[left_eye], image_size);
  const Vector2_32f eye_line =
      ToPixels(landmarks[right_eye], image_size) - pivot;
  const float angle = std::atan2(eye_line.y(), eye_line.x());
  const float cosine = std::cos(angle);
  const float sine = std::sin(angle);

  constexpr float kMax = std::numeric_limits<float>::max();
  Vector2_32f least = {kMax, kMax};
  // The negated maximum, because numeric_limits<float>::min() is the smallest positive normal
  // number and would be wrong for negative coordinates.
  Vector2_32f greatest = {-kMax, -kMax};
  for (const Vector3_32f& landmark : landmarks) {
    // Turned back around the left eye corner, the line between the eyes is horizontal, and plain
    // minima and maxima give the tilted rectangle's extent.
    const Vector2_32f upright =
        Turn(ToPixels(landmark, image_size) - pivot, cosine, -sine);
    for (int i = 0; i < 2; ++i) {
      least[i] = std::min(least[i], upright[i]);
      greatest[i] = std::max(greatest[i], upright[i]);
    }
  }
  // The middle of the extent, not the mean of the landmarks, is turned forward again and moved
  // back to its place in the image.
  const Vector2_32f center =
      pivot + Turn((least + greatest) / 2.0f, cosine, sine);
  // Half of 1.5 times the span goes to each side of the center: a span of 10 pixels gives 7.5 each
  // way, 15 in all.
  const Vector2_32f half_size = (greatest - least) * (kLandmarkMargin / 2);
  face_region_ = {angle, center.x() - half_size.x(), center.x() + half_size.x(),
                  center.y() - half_size.y(), center.y() + half_size.y()};
}

}  // namespace lib_face
}  // namespace wireless_android_camera
