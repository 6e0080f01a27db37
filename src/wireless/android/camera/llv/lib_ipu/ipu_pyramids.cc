/*
 * Launches the pipelines that make a Gaussian pyramid from its finest level, in one go, and
 * Laplacian layers from neighbouring Gaussian levels, one launch each. The buffers belong to the
 * caller.
 */
#include "wireless/android/camera/llv/lib_ipu/ipu_pyramids.h"

#include "base/check.h"
#include "korvane/apps/halide/ipu_pipelines.h"

namespace wireless_android_camera {
namespace llv {

int32_t IpuBuildGaussianPyramid(
    const std::vector<Halide::Runtime::Buffer<uint8_t>*>& gauss_pyramid) {
  // The call below reads five entries, whatever the size.
  CHECK_GE(gauss_pyramid.size(), kNumGaussianPyramidLevels);
  return ipu_PyramidGaussianAllLayersCombinedLaunch(
      nullptr, *gauss_pyramid[0], *gauss_pyramid[1], *gauss_pyramid[2],
      *gauss_pyramid[3], *gauss_pyramid[4]);
}

int32_t IpuBuildLaplacianPyramid(
    const std::vector<Halide::Runtime::Buffer<uint8_t>*>& gauss_pyramid,
    std::vector<Halide::Runtime::Buffer<int16_t>>* laplace_pyramid) {
  int32_t errors = 0;
  // Adding 1 on the left avoids the wrap-around of size() - 1 for an empty pyramid.
  for (size_t level = 0;
       level < laplace_pyramid->size() && level + 1 < gauss_pyramid.size();
       ++level) {
    // Halide's error codes are negative, so they cannot cancel each other out.
    errors += ipu_PyramidLaplaceLayer(nullptr, *gauss_pyramid[level],
                                      *gauss_pyramid[level + 1],
                                      (*laplace_pyramid)[level]);
  }
  return errors;
}

}  // namespace llv
}  // namespace wireless_android_camera
