/*
 * Supplies the defaults of a base class for denoisers. A frame that reaches an overload of
 * ProcessFrame which the subclass did not override is refused with false, and its output stays
 * untouched. The other two functions look after the shared `param_`: one takes over new values
 * between frames, the other brings the pyramid depth into range. The constructor does not do the
 * latter, so a subclass with a pyramid has to call it before it relies on the level count.
 */
#include "wireless/android/camera/llv/lib_denoise/video_denoising_reference.h"

#include <algorithm>

#include "base/log.h"

namespace wireless_android_camera {
namespace llv {

// Overriding one overload hides the others in the subclass, so callers reach these defaults
// through the base type.
bool VideoDenoisingReference::ProcessFrame(const common::Frame420*,
                                           DisplacementMap*,
                                           common::Frame420*) {
  return false;
}

bool VideoDenoisingReference::ProcessFrame(const common::Frame420*,
                                           DisplacementMap*,
                                           const NoiseProfile*,
                                           common::Frame420*) {
  return false;
}

bool VideoDenoisingReference::ProcessFrame(
    const common::Frame420*, DisplacementMap*, const NoiseProfile*,
    const std::vector<common::Plane<int16_t, 1>>*,
    const std::vector<common::Plane<uint8_t, 1>>*,
    const common::Plane<uint8_t, 1>*, int32_t, common::Frame420*) {
  return false;
}

bool VideoDenoisingReference::ProcessFrame(
    const common::Frame420*, DisplacementMap*, const NoiseProfile*,
    const std::vector<Halide::Runtime::Buffer<uint8_t>*>*, common::Frame420*) {
  return false;
}

void VideoDenoisingReference::UpdateParameters(const DenoiseParam& param) {
  // The other parameters keep their values, so a level count that was already limited is not
  // replaced by an unlimited one.
  param_.contrast_boost = param.contrast_boost;
  param_.noise_factor = param.noise_factor;
}

void VideoDenoisingReference::LimitPyramidLevels() {
  constexpr int32_t kMaxPyramidLevels = 4;
  // The branches only log; the clamp below does the work. A request for 6 levels ends as 4 and one
  // for 0 as 1, while 3 stays as it is without a warning.
  if (param_.pyramid_levels > kMaxPyramidLevels) {
    LOG(WARNING) << "Maximum number of Laplacian pyramid levels allowed is: "
                 << kMaxPyramidLevels;
    LOG(WARNING) << "Number of Laplacian pyramid levels set to max.";
  } else if (param_.pyramid_levels < 1) {
    LOG(WARNING) << "Number of Laplacian pyramid levels set to 1.";
  }
  param_.pyramid_levels =
      std::clamp(param_.pyramid_levels, 1, kMaxPyramidLevels);
}

}  // namespace llv
}  // namespace wireless_android_camera
