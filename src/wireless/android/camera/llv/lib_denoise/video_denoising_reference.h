#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_VIDEO_DENOISING_REFERENCE_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_VIDEO_DENOISING_REFERENCE_H_

#include <HalideBuffer.h>

#include <cstdint>
#include <string>
#include <vector>

#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/llv/lib_denoise/denoise_param.h"

namespace wireless_android_camera {
namespace llv {

// Denoises a video frame by frame, each against the result of the one before.
// Every kind of denoiser takes its frames through one of the overloads of
// ProcessFrame and refuses those of the others. For one thread at a time.
//
// `displacement_map` says for each tile of 16 x 16 luma pixels where it lay in
// the previous frame: dimension 0 is the tile's column, 1 its row, 2 stands for
// dx, dy and a weight. `noise_profile` has one value per tile, or is null if
// nothing is known. The result is true if `output` holds the finished frame.
class VideoDenoisingReference {
 public:
  using DisplacementMap = Halide::Runtime::Buffer<int16_t>;
  using NoiseProfile = common::Plane<float, 1>;

  virtual ~VideoDenoisingReference() = default;

  virtual std::string GetName() const = 0;

  // Laplacian ones, which may be fewer than the parameters ask for.
  int32_t pyramid_levels() const { return param_.pyramid_levels; }

  // For denoisers that need no pyramid.
  virtual bool ProcessFrame(const common::Frame420* input,
                            DisplacementMap* displacement_map,
                            common::Frame420* output);
  virtual bool ProcessFrame(const common::Frame420* input,
                            DisplacementMap* displacement_map,
                            const NoiseProfile* noise_profile,
                            common::Frame420* output);

  // For pyramids in host memory. The Gaussian one has a level more than the
  // Laplacian one; `pyramid_top` is its last. `use_gauss3x3` names the kernel
  // that made them, see AlignParam.
  virtual bool ProcessFrame(
      const common::Frame420* input, DisplacementMap* displacement_map,
      const NoiseProfile* noise_profile,
      const std::vector<common::Plane<int16_t, 1>>* laplace_pyramid,
      const std::vector<common::Plane<uint8_t, 1>>* gauss_pyramid,
      const common::Plane<uint8_t, 1>* pyramid_top, int32_t use_gauss3x3,
      common::Frame420* output);

  // For pyramids in the memory of the image processor.
  virtual bool ProcessFrame(
      const common::Frame420* input, DisplacementMap* displacement_map,
      const NoiseProfile* noise_profile,
      const std::vector<Halide::Runtime::Buffer<uint8_t>*>* gauss_pyramid,
      common::Frame420* output);

  // The next frame starts a new video.
  virtual void Reset() = 0;

  // Takes over `contrast_boost` and `noise_factor`, which follow the scene.
  virtual void UpdateParameters(const DenoiseParam& param);

 protected:
  explicit VideoDenoisingReference(const DenoiseParam& param) : param_(param) {}

  // For denoisers with a pyramid: leaves it one to four Laplacian levels.
  void LimitPyramidLevels();

  // Of the first frame, in whole tiles. Set by the denoiser.
  int32_t aligned_width_ = 0;
  int32_t aligned_height_ = 0;
  int32_t aligned_uv_width_ = 0;
  int32_t aligned_uv_height_ = 0;
  DenoiseParam param_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_VIDEO_DENOISING_REFERENCE_H_
