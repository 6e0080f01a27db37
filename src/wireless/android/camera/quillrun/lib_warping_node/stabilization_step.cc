/*
 * Turns a frame's metadata, pixels and faces into a mesh by way of a FaceStabilizer, which SetUp
 * creates. Run chooses between a default mesh before the set-up, a plain crop, and the
 * stabilizer's own mesh. After a stabilised mesh it checks runtime and frame rate, and what it
 * finds there affects later frames. Gyro samples take a separate path through an atomic pointer,
 * as they come from another thread.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/stabilization_step.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <utility>

#include "base/log.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"
#include "wireless/android/camera/quillrun/lib_warping_node/external_faces.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Plane;
using common::QuillFrame;
using kalmet::FilterMode;
using lib_face::FaceInfo;
using std::chrono::steady_clock;

// Four minutes into a video. Until then, faces are never given up.
constexpr int64_t kFirstFrameWithoutFaces = 7201;

// A view of the host's pixels.
Plane<uint8_t, 1> Luma(const QuillFrame* frame) {
  // The plane holds signed sizes, so larger ones would turn negative in the casts. The width needs
  // no limit of its own, since it may not exceed the stride.
  constexpr uint32_t kMaxSize = std::numeric_limits<int32_t>::max();
  if (frame == nullptr || frame->base_ptr[0] == nullptr ||
      frame->stride[0] > kMaxSize || frame->height[0] > kMaxSize ||
      frame->width[0] > frame->stride[0]) {
    return {};
  }
  return {frame->base_ptr[0], static_cast<int32_t>(frame->width[0]),
          static_cast<int32_t>(frame->height[0]),
          static_cast<int32_t>(frame->stride[0])};
}

}  // namespace

FilterMode ToFilterMode(uint32_t process) {
  return static_cast<FilterMode>(
      std::min(process, static_cast<uint32_t>(FilterMode::kCropOnly)));
}

bool MakesMesh(FilterMode mode) {
  return mode == FilterMode::kFilteringAfterFaceInfoExtracted ||
         mode == FilterMode::kExtractAndFilter;
}

void StabilizationStep::SetUp(const common::Vector2_32i& frame_size) {
  stabilizer_ = factory_(frame_size, properties_);
  // Published after the factory has returned, so the gyro thread sees a finished stabilizer or
  // none.
  gyro_receiver_ = stabilizer_.get();
}

void StabilizationStep::AddGyroSample(const eis::GyroSample& sample) {
  FaceStabilizer* const receiver = gyro_receiver_;
  if (receiver != nullptr) receiver->AddGyroSample(sample);
}

FrameWarp StabilizationStep::Run(int64_t frame_id, const FrameSeries& frames,
                                 const eis::FrameMetadata& params,
                                 float crop_scale, FaceInfo* faces) {
  if (!IsSetUp()) {
    // Photos get along without a set-up, so its absence is no surprise there.
    if (properties_.forphoto != 1) {
      LOG(WARNING) << "Kalmet manager is not set yet. Returning default mesh.";
    }
    return {MarginGridTransform(ForwardMeshScale(crop_scale))};
  }

  const RelativeCrop face_crop = GetFaceDetectionCrop(metadata_, frame_id);
  const util::StatusOr<FaceInfo> external_faces =
      GetExternalFaces(metadata_, frame_id, face_crop);
  if (!CanStabilize(frame_id, params)) {
    // Faces from the host are handed on even if the frame is merely cropped.
    if (external_faces.ok()) *faces = *external_faces;
    const common::Vector2_32i size = stabilizer_->GridSize();
    return {IdentityGridTransform(size.x(), size.y(), crop_scale)};
  }

  const FilterMode mode = ToFilterMode(properties_.process);
  // The filtering call continues the frame that an extracting call began, so it keeps the time
  // measured there. Other modes start anew.
  if (mode != FilterMode::kFilteringAfterFaceInfoExtracted) runtime_ = {};
  const steady_clock::time_point start = steady_clock::now();
  stabilizer_->SetFaceCrop(
      {face_crop.x, face_crop.y, face_crop.width, face_crop.height});
  kalmet::KalmetResult result;
  stabilizer_->Process(Luma(frames.Read(frame_id)), params, external_faces,
                       mode, &result);
  runtime_ += steady_clock::now() - start;
  // An extracting call ends here, with its time kept in `runtime_` and `faces` untouched. The
  // checks below thus run once for a frame that is split into two calls.
  if (!MakesMesh(mode)) return {};

  *faces = std::move(result.faces);
  FrameWarp warp;
  result.mesh.ScaleAroundCenter(crop_scale);
  VertexGridToGridTransform(result.mesh, &warp.mesh);
  warp.compensation = result.compensation;
  CheckRuntime(frame_id);
  CheckFrameRate(frame_id);
  return warp;
}

bool StabilizationStep::CanStabilize(int64_t frame_id,
                                     const eis::FrameMetadata& params) const {
  // A focal ratio of 0 means that sizes or focal length were missing. NaN fails the first
  // comparison, infinity the second.
  return metadata_.IsStabilizationOn(frame_id) && !irregular_frame_rate_ &&
         params.focal_ratio > 0 && std::isfinite(params.focal_ratio);
}

void StabilizationStep::CheckRuntime(int64_t frame_id) {
  if (!budget_.Add(
          std::chrono::duration_cast<std::chrono::microseconds>(runtime_)
              .count())) {
    return;
  }
  if (properties_.fusemode != kIgnoreRuntime) {
    LOG(ERROR) << "Average runtime over budget: "
               << static_cast<float>(budget_.average_us()) * 0.001f << "ms.";
  }
  // At 30 frames per second, 4 * 60 * 30 = 7200 frames make four minutes. Nothing in this class
  // switches faces on again.
  if (properties_.fusemode == kGiveUpFaces &&
      frame_id >= kFirstFrameWithoutFaces) {
    LOG(INFO) << "Fall back to gyro based filtering.";
    stabilizer_->SetGyroOnly(true);
  }
}

void StabilizationStep::CheckFrameRate(int64_t frame_id) {
  if (irregular_frame_rate_) return;
  // One exposure more than the window is long, because a rate takes two neighbours.
  std::array<Exposure, kFrameRateWindow + 1> exposures;
  int64_t id = frame_id - kFrameRateWindow;
  for (Exposure& exposure : exposures) {
    const long long* const start = metadata_.soe_aligned_timestamp.Read(id);
    const uint32_t* const duration = metadata_.exposure_time.Read(id);
    // A gap in the records gives no verdict, as at the start of a video.
    if (start == nullptr || duration == nullptr) return;
    exposure = {*start, *duration};
    ++id;
  }
  // Takes effect from the next frame, whose CanStabilize then fails, and lasts.
  irregular_frame_rate_ = IsFrameRateIrregular(exposures);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
