#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_VIDEO_DENOISING_PYRAMID_FAST_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_VIDEO_DENOISING_PYRAMID_FAST_H_

#include <HalideBuffer.h>

#include <cstdint>
#include <string>
#include <vector>

#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/llv/lib_denoise/denoise_param.h"
#include "wireless/android/camera/llv/lib_denoise/video_denoising_reference.h"

namespace wireless_android_camera {
namespace llv {

// VideoDenoisingPyramidFast for the image processor. Wants the luma's Gaussian
// pyramid in the processor's memory, with the frame as level 0:
//
//   IpuVideoDenoisingPyramidFast denoiser(param);
//   IpuBuildGaussianPyramid(gauss_pyramid);
//   if (!denoiser.ProcessFrame(&input, &alignment_map, noise_profile,
//                              &gauss_pyramid, &output)) {
//     input.CopyTo(&output);
//   }
//
// A video's first frame comes back as it was. The output may be the input,
// which a failure leaves as it was; another output then holds anything. The
// next frame is filtered against the last success. All frames have the size of
// the first, and all fail if that found too little memory. When ProcessFrame
// returns, the image processor has finished with the caller's images.
class IpuVideoDenoisingPyramidFast : public VideoDenoisingReference {
 public:
  using GaussPyramid = std::vector<Halide::Runtime::Buffer<uint8_t>*>;

  explicit IpuVideoDenoisingPyramidFast(const DenoiseParam& param);

  std::string GetName() const override { return "ipu_pyramid_fast"; }

  using VideoDenoisingReference::ProcessFrame;
  // Without an output this fails, but later frames are filtered against the
  // result all the same.
  bool ProcessFrame(const common::Frame420* input,
                    DisplacementMap* alignment_map,
                    const NoiseProfile* noise_profile,
                    const GaussPyramid* gauss_pyramid,
                    common::Frame420* output) override;

  void Reset() override { starts_video_ = true; }

 private:
  using Image = Halide::Runtime::Buffer<uint8_t>;
  using LaplaceLayer = Halide::Runtime::Buffer<int16_t>;

  // What one call of ProcessFrame works on.
  struct Job {
    const common::Frame420& input;
    DisplacementMap alignment_map;
    const NoiseProfile* noise_profile;  // Null if nothing is known.
    const GaussPyramid& gauss_pyramid;
    common::Frame420* output;  // Null if nobody wants it.
  };

  bool Prepare(const Job& job);
  bool Allocate(const Job& job);
  bool StartVideo(const Job& job);
  bool Denoise(Job* job);
  void SetNoiseProfile(const NoiseProfile* profile);
  bool FilterLuma(Job* job, Image* denoised);
  bool FilterChroma(Job* job);
  // Of the result.
  void CopyChroma(const common::Frame420& input, common::Frame420* output);

  bool starts_video_ = true;
  bool lacks_memory_ = false;

  Halide::Runtime::Buffer<uint16_t> noise_profile_;
  // The result of the previous frame, and the one in the making.
  std::vector<LaplaceLayer> previous_laplace_;
  std::vector<LaplaceLayer> denoised_laplace_;
  Image previous_top_;
  std::vector<Image> denoised_gauss_;  // Without level 0.
  Image previous_uv_;
  Image denoised_uv_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_VIDEO_DENOISING_PYRAMID_FAST_H_
