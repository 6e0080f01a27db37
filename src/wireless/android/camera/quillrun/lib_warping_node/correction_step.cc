#include "wireless/android/camera/quillrun/lib_warping_node/correction_step.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/log.h"
#include "wireless/android/camera/common/plane_expression.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/orthane/lib_orthane/geometric_calibration.pb.h"
#include "wireless/android/camera/orthane/live_orthane/live_orthane.pb.h"
#include "wireless/android/camera/orthane/live_orthane/use_case_profiles.h"
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"
#include "wireless/android/camera/quillrun/lib_warping_node/external_faces.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_utils.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::LookupMesh;
using common::Vector2_32f;
using common::Vector2_32i;
using lib_face::FaceInfo;
using orthane::GeometricCalibration;
using orthane::LiveOrthaneProcessor;
using orthane::OrthanePreviewManager;

// The host sends the tangential coefficients behind the radial ones.
constexpr int kCoefficientOrder[] = {0, 1, 6, 7, 2, 3, 4, 5, 8, 9, 10, 11};

// Detectors miss a face now and then, which must not shake the picture. So many
// frames keep their mesh.
constexpr uint64_t kMaxMissedFrames = 10;

// False if the box is empty.
bool SetBox(const uint32_t (&rectangle)[4], orthane::AABB* box) {
  box->set_min_x(rectangle[0]);
  box->set_min_y(rectangle[1]);
  box->set_max_x(rectangle[2]);
  box->set_max_y(rectangle[3]);
  return rectangle[2] > rectangle[0] && rectangle[3] > rectangle[1];
}

// False unless the host told all about the lens.
bool GetCalibration(const WarpingMetadata& metadata, int64_t frame_id,
                    GeometricCalibration* calibration) {
  const auto* const coefficients =
      metadata.lens_distortion_coefficients.Read(frame_id);
  const auto* const center =
      metadata.lens_distortion_optical_center.Read(frame_id);
  if (coefficients == nullptr || center == nullptr) return false;
  for (const int i : kCoefficientOrder) {
    calibration->add_radial_distortion((*coefficients)[i]);
  }
  calibration->set_principal_point_x((*center)[0]);
  calibration->set_principal_point_y((*center)[1]);
  const auto& focal_length =
      ReadOrZero(metadata.lens_distortion_normalization, frame_id);
  calibration->set_focal_length_x(focal_length[0]);
  calibration->set_focal_length_y(focal_length[1]);
  return focal_length[0] > 0 && focal_length[1] > 0 &&
         SetBox(ReadOrZero(metadata.lens_distortion_active_rectangle, frame_id),
                calibration->mutable_calibration_region()) &&
         SetBox(ReadOrZero(metadata.lens_distortion_valid_rectangle, frame_id),
                calibration->mutable_target_region());
}

// Null, with the reason in the log, if there is no such lens.
std::unique_ptr<LiveOrthaneProcessor> CreateLiveProcessor(
    const WarpingMetadata& metadata, int64_t frame_id,
    const orthane::Rect& crop) {
  orthane::CameraInfo camera;
  camera.set_field_of_view(DiagonalFieldOfView(
      ReadOrZero(metadata.lens_distortion_normalization, frame_id)[0],
      {crop.size().x(), crop.size().y()}));
  *camera.mutable_sensor_rect() = crop;
  *camera.mutable_unused_3() = crop.size();
  *camera.mutable_unused_4() = crop.size();
  *camera.mutable_image_size() = crop.size();
  return LiveOrthaneProcessor::Create(
      camera, orthane::GetUseCaseOptions(orthane::kFrontPhotoPreview).value());
}

// Zooming keeps the shape but for rounding.
bool HaveSameShape(const Vector2_32i& a, const Vector2_32i& b) {
  constexpr double kTolerance = 0.01;
  const double ratio =
      static_cast<double>(a.x()) * b.y() / (static_cast<double>(a.y()) * b.x());
  return std::abs(ratio - 1) < kTolerance;
}

// The mesh of a picture that is `scale` times as large, seen from its middle.
// Around the old one, the outer cells go on straight.
LookupMesh ScalePicture(const LookupMesh& mesh, float scale) {
  const common::Plane<float, 2>& points = mesh.GridData();
  const int columns = points.Width() - 1;
  const int rows = points.Height() - 1;
  LookupMesh scaled = mesh;
  for (int row = 0; row <= rows; ++row) {
    const float y = (row - 0.5f * rows) / scale + 0.5f * rows;
    const int j = std::clamp(static_cast<int>(y), 0, rows - 1);
    const float down = y - j;
    for (int column = 0; column <= columns; ++column) {
      const float x = (column - 0.5f * columns) / scale + 0.5f * columns;
      const int i = std::clamp(static_cast<int>(x), 0, columns - 1);
      const float right = x - i;
      scaled.GridData().At(column, row) =
          (1 - down) *
              ((1 - right) * points.At(i, j) + right * points.At(i + 1, j)) +
          down * ((1 - right) * points.At(i, j + 1) +
                  right * points.At(i + 1, j + 1));
    }
  }
  return scaled;
}

// No lens bends a picture by ten times its width.
bool IsPlausible(float coordinate) {
  return std::abs(coordinate) < 10 * kGridTransformWidth;
}

}  // namespace

std::vector<float> CorrectionStep::Run(int64_t frame_id, float crop_scale) {
  const auto& array = ReadOrZero(metadata_.active_sensor_array_size, frame_id);
  const auto& crop = ReadOrZero(metadata_.sensor_crop_info, frame_id);
  const Vector2_32i size = {crop[2], crop[3]};
  const bool has_sizes =
      array[0] > 0 && array[1] > 0 && All(size > Vector2_32i::Zero());
  if (!has_sizes || !HasPreviewManager(frame_id)) {
    LOG(WARNING) << "No lens or crop data for frame " << frame_id
                 << ". Returning default mesh.";
    return MarginGridTransform(ForwardMeshScale(crop_scale));
  }

  // The host's mode 0 is no correction. The manager refuses what it lacks.
  const uint32_t mode =
      ReadOrZero(metadata_.distortion_correction_mode, frame_id);
  preview_manager_->SetMode(
      std::min<uint32_t>(mode, OrthanePreviewManager::kNumberOfModes) +
      OrthanePreviewManager::kIdentity);
  preview_manager_->SetImageSize(size);
  // The crop is taken to lie in the middle of the array.
  preview_manager_->SetImageTransform(
      Vector2_32i{(array[0] - size.x()) / 2, (array[1] - size.y()) / 2}
          .Cast<float>(),
      /*scale=*/1);
  LookupMesh mesh = preview_manager_->GetLookupMesh();
  if (properties_.liverf) mesh = CorrectFaces(frame_id, size, mesh);

  orthane::NormalizeMesh(size.Cast<float>(), &mesh);
  std::vector<float> transform =
      LookupMeshToGridTransform(ScalePicture(mesh, crop_scale));
  if (std::all_of(transform.begin(), transform.end(), IsPlausible)) {
    return transform;
  }
  LOG(WARNING) << "Impossible lens or crop data for frame " << frame_id
               << ". Returning default mesh.";
  preview_manager_.reset();  // The next frame may know the lens better.
  return MarginGridTransform(ForwardMeshScale(crop_scale));
}

bool CorrectionStep::HasPreviewManager(int64_t frame_id) {
  if (IsSetUp()) return true;
  GeometricCalibration calibration;
  if (GetCalibration(metadata_, frame_id, &calibration)) {
    // The same description would be refused again.
    std::string lens = calibration.SerializeAsString();
    if (preview_manager_ == nullptr || lens != lens_) {
      preview_manager_ = OrthanePreviewManager::Create(calibration);
      lens_ = std::move(lens);
    }
  }
  return preview_manager_ != nullptr;
}

LookupMesh CorrectionStep::CorrectFaces(int64_t frame_id,
                                        const Vector2_32i& frame_size,
                                        const LookupMesh& straightening) {
  orthane::Rect crop;
  crop.mutable_origin()->set_x(0);
  crop.mutable_origin()->set_y(0);
  crop.mutable_size()->set_x(frame_size.x());
  crop.mutable_size()->set_y(frame_size.y());
  if (live_processor_ == nullptr ||
      !HaveSameShape(frame_size, live_frame_size_)) {
    live_processor_ = CreateLiveProcessor(metadata_, frame_id, crop);
    live_frame_size_ = frame_size;
    face_boxes_.clear();
    if (live_processor_ == nullptr) return straightening;
  }
  orthane::FrameRequest request;
  *request.mutable_crop_rect() = crop;
  *request.mutable_unused_2() = crop;
  live_processor_->SetFrameRequest(request);

  // Without news of the faces, the last mesh stays. Hosts repeat their faces
  // until they have looked for them again.
  util::StatusOr<FaceInfo> faces =
      GetExternalFaces(metadata_, frame_id, /*crop=*/{});
  if (faces.ok() && !IsMiss(frame_id, *faces) &&
      faces->face_boxes != face_boxes_) {
    live_processor_->SetFaceInfo(*faces);
    const util::Status status = live_processor_->Process();
    if (!status.ok()) LOG(WARNING) << "Faces are not corrected: " << status;
    face_boxes_ = std::move(faces->face_boxes);
  }

  // The processor counts in pixels of the frame that it was made for.
  const LookupMesh& face_mesh = live_processor_->OutputMesh();
  LookupMesh shape = straightening;
  shape.GridData() =
      straightening.CellSize() / face_mesh.CellSize() * face_mesh.GridData();
  // The lens bends what perspective stretches.
  return Compose(straightening, shape);
}

bool CorrectionStep::IsMiss(int64_t frame_id, const FaceInfo& faces) {
  if (faces.face_boxes.size() >= face_boxes_.size()) {
    faces_frame_id_ = frame_id;
    return false;
  }
  // Too many also if the host counts frames anew.
  const uint64_t missed_frames = frame_id - faces_frame_id_;
  // The next photo may show somebody else.
  return missed_frames <= kMaxMissedFrames && properties_.forphoto != 1;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
