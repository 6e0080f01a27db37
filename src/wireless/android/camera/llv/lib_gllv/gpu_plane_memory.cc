/*
 * Gets memory in the layout that the GPU asks for and keeps it until the object goes. The pixel
 * size selects the buffer format, which in turn determines stride and size.
 */
#include "wireless/android/camera/llv/lib_gllv/gpu_plane_memory.h"

#include "base/check.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// Only the size counts, not the type: three channels of int16_t make 6 bytes and thus a
// displacement map.
GpuBufferFormat FormatOf(int32_t bytes_per_pixel) {
  switch (bytes_per_pixel) {
    case 1:
      return kGpuGaussLevel;
    case 2:
      return kGpuLaplaceLevel;
    case 4:
      return kGpuGradientLevel;
    case 6:
      return kGpuDisplacementMap;
  }
  LOG(FATAL) << "The GPU has no pixels of " << bytes_per_pixel << " bytes";
  return {};
}

}  // namespace

void* GpuPlaneMemory::Allocate(int32_t width, int32_t height,
                               int32_t bytes_per_pixel, int32_t* stride) {
  const GpuBufferFormat format = FormatOf(bytes_per_pixel);
  int32_t size;
  GpuBufferStrideAndSize(width, height, format, stride, &size);
  // The size is -1 on overflow and 0 for an empty plane. Without this test the heap would return a
  // byte for the latter.
  if (size <= 0) return nullptr;
  const auto allocate =
      kind_ == kMostlyGpu ? GpuLlvGpuMemAlloc : GpuLlvMemAlloc;
  void* const buffer = allocate(size, width, height, format, *stride, height);
  // From here on the buffer is freed with this object, so planes that view it must not outlive it.
  if (buffer != nullptr) buffers_.emplace_back(buffer);
  return buffer;
}

}  // namespace llv
}  // namespace wireless_android_camera
