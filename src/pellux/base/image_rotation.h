#ifndef PELLUX_BASE_IMAGE_ROTATION_H_
#define PELLUX_BASE_IMAGE_ROTATION_H_

#include <cstdint>

namespace pellux {

// Turns of an image.
enum RotationType : int32_t {
  kRotate90Clockwise = 0,
  kRotate180 = 1,
  kRotate90CounterClockwise = 2,
  kNoRotation = 3,
  kUnknownRotation = 4,
};

// The rotation that undoes another one. What is none gives kUnknownRotation and
// a report.
RotationType ReverseRotation(RotationType rotation);

}  // namespace pellux

#endif  // PELLUX_BASE_IMAGE_ROTATION_H_
