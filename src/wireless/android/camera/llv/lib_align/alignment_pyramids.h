#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGNMENT_PYRAMIDS_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGNMENT_PYRAMIDS_H_

#include <array>
#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/llv/lib_align/align_param.h"
#include "wireless/android/camera/llv/lib_gllv/gpu_plane_memory.h"

namespace wireless_android_camera {
namespace llv {

// The image pyramids of a video's current and previous frame, on which both the
// aligner and the denoiser work. Each level has half the width and height of
// the one before, rounded up. The frame is level 0 of the Gaussian pyramids;
// there is no copy of it.
//
// The planes are padded to multiples of 16 pixels, with what the edge gives.
// They stay where they are, except that current and previous pyramid change
// places with every frame.
class AlignmentPyramids {
 public:
  using GaussLevel = common::Plane<uint8_t, 1>;
  using LaplaceLevel = common::Plane<int16_t, 1>;
  using GradientLevel = common::Plane<int16_t, 2>;

  AlignmentPyramids(const AlignParam& param, int32_t width, int32_t height);
  AlignmentPyramids(const AlignmentPyramids&) = delete;
  AlignmentPyramids& operator=(const AlignmentPyramids&) = delete;

  // False if there was not enough memory; then use nothing else.
  bool valid() const { return valid_; }

  // For each Laplacian level and for the Gaussian one above it, whether the
  // denoiser reads it on the GPU (1), on the CPU (0) or not at all (-1). So do
  // levels that either list lacks.
  void SetGpuLevelFlags(const std::vector<int32_t>& laplace_flags,
                        const std::vector<int32_t>& gauss_flags);

  // Goes on to the next frame. The previous one is that of the last call unless
  // it is given, which a video's first frame needs. False if a step failed;
  // then the next frame is a video's first.
  bool Update(const GaussLevel& frame, const GaussLevel* previous_frame);

  common::Vector2_32i LevelSize(int32_t level) const;  // Without padding.

  // Null, with an error in the log, if there is no such level.
  const GaussLevel* CurrentGaussianLevel(int32_t level) const;
  const GaussLevel* PreviousGaussianLevel(int32_t level) const;

  // Level 0 is empty.
  const std::vector<GaussLevel>& gauss_pyramid() const { return current_; }
  // One level less.
  const std::vector<LaplaceLevel>& laplace_pyramid() const { return laplace_; }
  // Central differences of the levels that are searched; the others are empty.
  const std::vector<GradientLevel>& gradient_pyramid() const {
    return gradient_;
  }

 private:
  static constexpr int32_t kNumReductions = kNumPyramidLevel - 1;
  using GpuLevelFlags = std::array<int32_t, kNumReductions>;

  template <typename Level>
  bool Allocate(int32_t first_level, GpuPlaneMemory* memory,
                std::vector<Level>* pyramid) const;

  bool BuildGaussianPyramid(const GaussLevel& frame, bool starts_video,
                            std::vector<GaussLevel>* pyramid);
  bool BuildLaplacePyramid(const GaussLevel& frame);
  bool BuildGradientPyramid();
  bool ReadByCpu(int32_t gauss_level) const;
  bool ReadByGpu(int32_t gauss_level) const;

  const AlignParam param_;
  const int32_t width_;
  const int32_t height_;
  GpuPlaneMemory memory_;
  GpuPlaneMemory laplace_memory_;
  std::vector<GaussLevel> previous_;
  std::vector<GaussLevel> current_;
  std::vector<LaplaceLevel> laplace_;
  std::vector<GradientLevel> gradient_;
  bool valid_;
  GpuLevelFlags laplace_flags_ = {};
  GpuLevelFlags gauss_flags_ = {};
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGNMENT_PYRAMIDS_H_
