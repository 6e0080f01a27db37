#ifndef KORVANE_BASE_BUFFER_PADDING_H_
#define KORVANE_BASE_BUFFER_PADDING_H_

#include <cstdint>
#include <ostream>

#include "korvane/base/image_region.h"

namespace common::hardware {

// What readers of a buffer see outside its image. The numbers are stored with
// compiled applications and sent to drivers.
enum class PaddingMethod : int32_t {
  DO_NOT_PAD = 0,
  CONSTANT = 1,
  PERIODIC = 2,  // The last few columns or rows again and again.
  SYMMETRIC = 3,
  MIRROR_IMAGE = 4,     // c b a | a b c
  MIRROR_INTERIOR = 5,  // c b | a b c
  REPEAT_IMAGE = 6,     // a b c | a b c
};

struct BufferPadding {
  PaddingMethod method = PaddingMethod::DO_NOT_PAD;
  // The constant, or how many columns or rows repeat.
  int32_t value_or_period = 0;
  base::ImageRegion padding_region;  // The image; padding starts outside.
};

bool operator==(const BufferPadding& a, const BufferPadding& b);
inline bool operator!=(const BufferPadding& a, const BufferPadding& b) {
  return !(a == b);
}

// "mirror_image"; nothing for numbers without a name.
std::ostream& operator<<(std::ostream& stream, PaddingMethod method);
// "constant(7) padding_region (0,639:0,479)"
std::ostream& operator<<(std::ostream& stream, const BufferPadding& padding);

}  // namespace common::hardware

#endif  // KORVANE_BASE_BUFFER_PADDING_H_
