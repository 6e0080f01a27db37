/*
 * Compares and prints buffer paddings; the text for a padding is built from that of its method and
 * its region.
 */
#include "korvane/base/buffer_padding.h"

#include <cstddef>
#include <iterator>

namespace common::hardware {

bool operator==(const BufferPadding& a, const BufferPadding& b) {
  return a.method == b.method && a.value_or_period == b.value_or_period &&
         a.padding_region == b.padding_region;
}

std::ostream& operator<<(std::ostream& stream, PaddingMethod method) {
  // Indexed by the number of the method, so the order must follow the enum.
  constexpr const char* kNames[] = {
      "no_pad",       "constant",        "periodic",    "symmetric",
      "mirror_image", "mirror_interior", "repeat_image"};
  // Negative numbers become huge when unsigned, so one comparison covers both ends.
  const auto number = static_cast<size_t>(method);
  return stream << (number < std::size(kNames) ? kNames[number] : "");
}

std::ostream& operator<<(std::ostream& stream, const BufferPadding& padding) {
  return stream << padding.method << "(" << padding.value_or_period
                << ") padding_region " << padding.padding_region;
}

}  // namespace common::hardware
