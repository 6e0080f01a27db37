#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_VIDEO_DENOISING_PYRAMID_FAST_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_VIDEO_DENOISING_PYRAMID_FAST_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/llv/lib_denoise/denoise_param.h"
#include "wireless/android/camera/llv/lib_denoise/video_denoising_reference.h"
#include "wireless/android/camera/llv/lib_gllv/gpu_plane_memory.h"

namespace wireless_android_camera {
namespace llv {

// Filters each level of the luma's Laplacian pyramid against the result of the
// previous frame and puts the levels together again. Chroma is filtered as it
// is, or copied. Wants the pyramids in host memory:
//
//   VideoDenoisingPyramidFast denoiser(param);
//   const GaussLevel& top = gauss_pyramid[denoiser.pyramid_levels()];
//   if (!denoiser.ProcessFrame(&input, &displacement_map, noise_profile,
//                              &laplace_pyramid, &gauss_pyramid, &top,
//                              use_gauss3x3, &output)) {
//     input.CopyTo(&output);
//   }
//
// A video's first frame comes back as it was. After a failure `output` holds
// anything, and the next frame is filtered against the last success. All frames
// have the size of the first.
//
// The GPU's library takes over the steps that the parameters give it. It must
// neither come nor go while there is a denoiser.
class VideoDenoisingPyramidFast : public VideoDenoisingReference {
 public:
  explicit VideoDenoisingPyramidFast(const DenoiseParam& param);

  std::string GetName() const override;

  using VideoDenoisingReference::ProcessFrame;
  bool ProcessFrame(const common::Frame420* input,
                    DisplacementMap* displacement_map,
                    common::Frame420* output) override;
  bool ProcessFrame(const common::Frame420* input,
                    DisplacementMap* displacement_map,
                    const NoiseProfile* noise_profile,
                    common::Frame420* output) override;
  // Without an output this fails, but later frames are filtered against the
  // result all the same.
  bool ProcessFrame(
      const common::Frame420* input, DisplacementMap* displacement_map,
      const NoiseProfile* noise_profile,
      const std::vector<common::Plane<int16_t, 1>>* laplace_pyramid,
      const std::vector<common::Plane<uint8_t, 1>>* gauss_pyramid,
      const common::Plane<uint8_t, 1>* pyramid_top, int32_t use_gauss3x3,
      common::Frame420* output) override;

  void Reset() override { starts_video_ = true; }

  // Whether the GPU reads this level of the Laplacian pyramid, and not the CPU.
  bool FiltersOnGpu(int32_t level) const;

 private:
  using GaussLevel = common::Plane<uint8_t, 1>;
  using LaplaceLevel = common::Plane<int16_t, 1>;
  using UvPlane = common::Plane<uint8_t, 2>;

  // What one call of ProcessFrame works on.
  struct Job {
    const common::Frame420& input;
    DisplacementMap& displacement_map;
    const NoiseProfile& noise_profile;
    const std::vector<LaplaceLevel>& laplace_pyramid;
    const std::vector<GaussLevel>& gauss_pyramid;
    const GaussLevel& pyramid_top;
    int32_t use_gauss3x3;
    common::Frame420& output;
  };

  // The filters' parameters for a level.
  struct LevelParam {
    float noise_factor;
    float contrast_boost;
    int32_t speedup_factor;
    int32_t tile_columns;
    int32_t tile_rows;
    float min_current_weight;
  };

  bool Prepare(const Job& job);
  bool Allocate(const Job& job);
  void StartVideo(const Job& job);
  bool Denoise(const Job& job);
  void SendMapsToGpu(const Job& job);

  // Halide's error codes, or 0.
  int32_t FilterLuma(const Job& job);
  int32_t FilterTop(const Job& job);
  int32_t FilterLevel(const Job& job, int32_t level);
  void FilterAndCollapseLevel(const Job& job, int32_t level);
  int32_t CollapseLevel(const Job& job, int32_t level);
  int32_t FilterChroma(const Job& job);

  LevelParam ParamOf(int32_t level) const;
  // Whether a list of the parameters gives a level's step to the GPU.
  bool OnGpu(const std::vector<int32_t>& flags, int32_t level) const;
  bool LumaComesFromGpu() const;
  // Where a level of the result is put together; level 0 is the output.
  GaussLevel& DenoisedGauss(const Job& job, int32_t level);

  const bool gpu_;
  const bool gpu_filters_chroma_;
  // A single step filters a Laplacian level and makes a Gaussian one of it.
  const bool gpu_combines_steps_;
  bool starts_video_ = true;
  bool allocated_ = false;

  GpuPlaneMemory memory_;
  GpuPlaneMemory laplace_memory_;
  // The result of the previous frame, and the one in the making.
  std::vector<LaplaceLevel> previous_laplace_;
  std::vector<LaplaceLevel> denoised_laplace_;
  GaussLevel previous_top_;
  std::vector<GaussLevel> denoised_gauss_;  // Without level 0.
  UvPlane previous_uv_;
  UvPlane denoised_uv_;
  common::Plane<int16_t, 1> half_noise_profile_;  // For the GPU.
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_VIDEO_DENOISING_PYRAMID_FAST_H_
