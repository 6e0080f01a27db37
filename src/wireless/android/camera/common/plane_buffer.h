#ifndef WIRELESS_ANDROID_CAMERA_COMMON_PLANE_BUFFER_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_PLANE_BUFFER_H_

#include <HalideBuffer.h>

#include "wireless/android/camera/common/plane.h"

namespace wireless_android_camera {
namespace common {

// Shows a plane to Halide pipelines:
//
//   PyramidGaussUp3x3Halide(PlaneBuffer(fine), PlaneBuffer(coarse));
//
// Dimension 0 is x and 1 is y, both from 0 on; a plane of several channels has
// them as dimension 2. The buffer looks into the plane's memory, writes there
// too, and must not outlive it.
template <typename T, int C>
Halide::Runtime::Buffer<T> PlaneBuffer(const Plane<T, C>& plane) {
  const halide_dimension_t dimensions[] = {
      {0, plane.width, C}, {0, plane.height, C * plane.stride}, {0, C, 1}};
  return Halide::Runtime::Buffer<T>(const_cast<T*>(plane.Row(0)),
                                    C == 1 ? 2 : 3, dimensions);
}

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_PLANE_BUFFER_H_
