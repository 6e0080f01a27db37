/*
 * Turns axes, layouts and run-time shapes into text and compares such shapes; names are looked up
 * by enum code, so the lists must keep the order of the enums.
 */
#include "research/ombrin/flow/shape.h"

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"

namespace research::ombrin::flow {
namespace {

template <typename Code, size_t count>
std::string NameOf(Code code, const char* const (&names)[count]) {
  // As unsigned, a negative code becomes a large index: Layout{-1} gives 4294967295, so the one
  // comparison with count covers both ends.
  const auto index = static_cast<uint32_t>(code);
  return index < count ? names[index] : "undefined";
}

}  // namespace

std::string ToString(Axis axis) {
  return NameOf(axis, {"unknown", "channels", "input_channels",
                       "output_channels", "height", "width", "batch", "value"});
}

std::string ToString(Layout layout) {
  return NameOf(layout, {"unknown", "scalar", "linear", "hw", "chw", "hwc",
                         "oihw", "ohwi", "ihwo", "iohw", "bhwc"});
}

std::string ToString(const Shape& shape) {
  return absl::StrCat("{", ToString(shape.layout), ", {",
                      absl::StrJoin(shape.dimensions, ", "), "}}");
}

bool operator==(const Shape& a, const Shape& b) {
  return a.layout == b.layout && a.dimensions == b.dimensions;
}

}  // namespace research::ombrin::flow
