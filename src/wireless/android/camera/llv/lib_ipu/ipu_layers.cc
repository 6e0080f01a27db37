/*
 * Allocates single pyramid levels in shared memory, with sizes derived from the frame and the
 * level. A Laplacian layer is allocated at its packed width and marked as packed, and then gets
 * its width in pixels back.
 */
#include "wireless/android/camera/llv/lib_ipu/ipu_layers.h"

#include "ipu_runtime/device_interface.h"
#include "korvane/apps/halide/common/zero_copy_buffer.h"
#include "wireless/android/camera/llv/lib_align/pyramid_size.h"

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr int kPackedTo10Bits = 1;

}  // namespace

bool AllocateIpuGaussianLayer(int32_t width, int32_t height, int32_t level,
                              Halide::Runtime::Buffer<uint8_t>* layer) {
  return korvane::halide::MakeZeroCopyIpuBuffer(
      {PyramidLevelSize(width, level), PyramidLevelSize(height, level)}, layer);
}

bool AllocateIpuLaplacianLayer(int32_t width, int32_t height, int32_t level,
                               Halide::Runtime::Buffer<int16_t>* layer) {
  const int32_t layer_width = PyramidLevelSize(width, level);
  // Counts the 16-bit elements that hold a row of 10-bit pixels: 720 pixels take 720 * 10 / 16 =
  // 450.
  const auto packed_width = static_cast<int32_t>(halide_ipu_get_packed_extent(
      nullptr, static_cast<uint32_t>(layer_width), 16, 10));
  if (!korvane::halide::MakeZeroCopyIpuBuffer(
          {packed_width, PyramidLevelSize(height, level)}, layer) ||
      halide_ipu_set_packed_type(nullptr, layer->raw_buffer(),
                                 kPackedTo10Bits) != 0) {
    return false;
  }
  // Changes the extent alone, so the stride remains that of the packed row. Setting it earlier
  // would not work, as the allocation goes by the packed width.
  layer->raw_buffer()->dim[0].extent = layer_width;
  return true;
}

}  // namespace llv
}  // namespace wireless_android_camera
