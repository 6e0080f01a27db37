/*
 * Finds by bisection how much of a wanted pose can be kept while the output stays within the
 * frame. Limit() asks Measure() about trial poses, first to shorten the offset and then, with that
 * offset fixed, to turn from the real rotation towards the wanted one. The caller's pose is
 * written only after a trial has passed.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/protrusion_limiter.h"

#include "base/log.h"
#include "wireless/android/camera/common/named_timers.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

eis::CropBoxes MakeBoxes(const common::Vector2_32i& frame_size, float margin) {
  const common::Vector2_32f size = frame_size.Cast<float>();
  const common::Rectangle frame(size.x(), size.y(), 0);
  return {frame, common::Rectangle(size.x(), size.y(), margin), frame};
}

}  // namespace

ProtrusionLimiter::ProtrusionLimiter(const KalmetOptimizationOptions& options,
                                     const FrameCameras& cameras,
                                     const BudgetTimer& timer)
    : options_(options),
      cameras_(cameras),
      timer_(timer),
      crop_(cameras.frame_size,
            MakeBoxes(cameras.frame_size, options.crop_margin()),
            cameras.row_projections) {}

float ProtrusionLimiter::Measure(const VirtualPose& pose) const {
  return crop_.ComputeMaxProtrusion(
      MakeVirtualProjection(pose, cameras_.virtual_intrinsics));
}

bool ProtrusionLimiter::Limit(const eis::Quaternion& real_rotation,
                              VirtualPose* pose) const {
  const common::ScopedTimer timer("Filter: protrusion handling");
  // Both searches take this pose as the end that fits, so they have nothing to start from if it
  // protrudes.
  if (Measure({real_rotation, {}}) > 0) {
    LOG(ERROR) << "Cannot fully eliminate protrusion.";
    return false;
  }
  // First as much of the offset as the real rotation allows.
  common::Vector2_32f offset = pose->offset;
  if (Measure({real_rotation, offset}) > 0) {
    float inside = 0, outside = 1;
    // The part `inside` fits and `outside` does not, and each trial halves the gap. The tolerance
    // must be above zero, or the gap stops shrinking once the two are neighbouring floats.
    while (inside + options_.protrusion_search_tolerance() < outside) {
      const float middle = (inside + outside) * 0.5f;
      const VirtualPose trial = {real_rotation, pose->offset * middle};
      (Measure(trial) > 0 ? outside : inside) = middle;
    }
    offset = pose->offset * inside;
  }
  // Then as much of the way from the real to the wanted rotation.
  VirtualPose best;
  float best_protrusion = 0;
  // The wanted rotation itself is not measured, so the result stays slightly short of it even
  // where all of it would fit.
  float inside = 0, outside = 1;
  while (inside + options_.protrusion_search_tolerance() < outside) {
    if (timer_.IsOver(options_.time_budget_ms())) {
      LOG(WARNING) << "Protrusion elimination took too long.";
      // Drops even a trial that fits, so running out of time leaves the caller's pose as it was.
      best_protrusion = 0;
      break;
    }
    const float middle = (inside + outside) * 0.5f;
    const VirtualPose trial = {
        eis::Slerp(real_rotation, pose->rotation, middle), offset};
    const float protrusion = Measure(trial);
    if (protrusion > 0) {
      outside = middle;
    } else {
      inside = middle;
      best = trial;
      best_protrusion = protrusion;
    }
  }
  // Negated so that NaN fails too, as does the 0 that stands for no accepted trial.
  if (!(best_protrusion < 0)) {
    LOG(ERROR) << "Cannot fully eliminate protrusion.";
    return false;
  }
  *pose = best;
  return true;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
