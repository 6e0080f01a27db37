#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_GPU_PLANE_MEMORY_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_GPU_PLANE_MEMORY_H_

#include <cstdint>
#include <memory>
#include <vector>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu.h"

namespace wireless_android_camera {
namespace llv {

// Owns the memory of planes on which CPU and GPU work together:
//
//   GpuPlaneMemory memory;
//   Plane<uint8_t, 1> level;
//   if (!memory.Allocate(width, height, &level)) return false;
//
// Without the GPU's library it lies on the heap. The library must neither come
// nor go while there are such planes.
class GpuPlaneMemory {
 public:
  // Which of the two uses the planes more.
  enum Kind { kShared, kMostlyGpu };

  explicit GpuPlaneMemory(Kind kind = kShared) : kind_(kind) {}

  // Makes the plane a view of new memory, which starts with arbitrary content.
  // False, changing nothing, if there is none.
  template <typename T, int C>
  [[nodiscard]] bool Allocate(int32_t width, int32_t height,
                              common::Plane<T, C>* plane) {
    int32_t stride;
    void* const data = Allocate(width, height, sizeof(T) * C, &stride);
    return data != nullptr &&
           plane->SetBuffer(static_cast<T*>(data), width, height, stride);
  }

 private:
  struct Free {
    void operator()(void* buffer) const { GpuLlvMemFree(buffer); }
  };

  void* Allocate(int32_t width, int32_t height, int32_t bytes_per_pixel,
                 int32_t* stride);

  const Kind kind_;
  std::vector<std::unique_ptr<void, Free>> buffers_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_GPU_PLANE_MEMORY_H_
