#ifndef RESEARCH_OMBRIN_FLOW_SHAPE_H_
#define RESEARCH_OMBRIN_FLOW_SHAPE_H_

#include <array>
#include <cstdint>
#include <ostream>
#include <string>
#include <vector>

// Sizes of tensors. A shape names its dimensions, so nobody has to remember
// their order:
//
//   const BHWC image = {1, 192, 192, 3};
//   const HW size = ConvertShape<HW>(image);
//   LOG(INFO) << ToString(image);  // {bhwc, {1, 192, 192, 3}}
namespace research::ombrin::flow {

// What a dimension means.
enum class Axis : int32_t {
  kUnknown = 0,
  kChannels = 1,
  kInputChannels = 2,
  kOutputChannels = 3,
  kHeight = 4,
  kWidth = 5,
  kBatch = 6,
  kValue = 7,
};

// The order of a shape's dimensions.
enum class Layout : int32_t {
  kUnknown = 0,
  kScalar = 1,
  kLinear = 2,
  kHW = 3,
  kCHW = 4,
  kHWC = 5,
  kOIHW = 6,
  kOHWI = 7,
  kIHWO = 8,
  kIOHW = 9,
  kBHWC = 10,
};

std::string ToString(Axis axis);
std::string ToString(Layout layout);

// A shape whose layout is known only at run time.
struct Shape {
  Layout layout = Layout::kUnknown;
  std::vector<int32_t> dimensions;
};

bool operator==(const Shape& a, const Shape& b);
inline bool operator!=(const Shape& a, const Shape& b) { return !(a == b); }
std::string ToString(const Shape& shape);

// One member of a shape S.
template <typename S>
struct Dimension {
  Axis axis;
  int32_t S::*size;
};

// A shape whose layout the compiler knows. Dimensions() lists its members in
// order.
template <Layout layout>
struct StrongShape;

template <>
struct StrongShape<Layout::kLinear> {
  int32_t v = 0;

  static constexpr auto Dimensions() {
    return std::array<Dimension<StrongShape>, 1>{
        {{Axis::kValue, &StrongShape::v}}};
  }
};

template <>
struct StrongShape<Layout::kHW> {
  int32_t h = 0, w = 0;

  static constexpr auto Dimensions() {
    return std::array<Dimension<StrongShape>, 2>{
        {{Axis::kHeight, &StrongShape::h}, {Axis::kWidth, &StrongShape::w}}};
  }
};

template <>
struct StrongShape<Layout::kHWC> {
  int32_t h = 0, w = 0, c = 0;

  static constexpr auto Dimensions() {
    return std::array<Dimension<StrongShape>, 3>{
        {{Axis::kHeight, &StrongShape::h},
         {Axis::kWidth, &StrongShape::w},
         {Axis::kChannels, &StrongShape::c}}};
  }
};

template <>
struct StrongShape<Layout::kOHWI> {
  int32_t o = 0, h = 0, w = 0, i = 0;  // o and i: output and input channels.

  static constexpr auto Dimensions() {
    return std::array<Dimension<StrongShape>, 4>{
        {{Axis::kOutputChannels, &StrongShape::o},
         {Axis::kHeight, &StrongShape::h},
         {Axis::kWidth, &StrongShape::w},
         {Axis::kInputChannels, &StrongShape::i}}};
  }
};

template <>
struct StrongShape<Layout::kBHWC> {
  int32_t b = 0, h = 0, w = 0, c = 0;

  static constexpr auto Dimensions() {
    return std::array<Dimension<StrongShape>, 4>{
        {{Axis::kBatch, &StrongShape::b},
         {Axis::kHeight, &StrongShape::h},
         {Axis::kWidth, &StrongShape::w},
         {Axis::kChannels, &StrongShape::c}}};
  }
};

using Linear = StrongShape<Layout::kLinear>;
using HW = StrongShape<Layout::kHW>;
using HWC = StrongShape<Layout::kHWC>;
using OHWI = StrongShape<Layout::kOHWI>;
using BHWC = StrongShape<Layout::kBHWC>;

template <Layout layout>
bool operator==(const StrongShape<layout>& a, const StrongShape<layout>& b) {
  for (const auto& dimension : StrongShape<layout>::Dimensions()) {
    if (a.*dimension.size != b.*dimension.size) return false;
  }
  return true;
}

template <Layout layout>
bool operator!=(const StrongShape<layout>& a, const StrongShape<layout>& b) {
  return !(a == b);
}

template <Layout layout>
std::string ToString(const StrongShape<layout>& shape) {
  Shape any_shape = {layout, {}};
  for (const auto& dimension : StrongShape<layout>::Dimensions()) {
    any_shape.dimensions.push_back(shape.*dimension.size);
  }
  return ToString(any_shape);
}

template <Layout layout>
std::ostream& operator<<(std::ostream& stream,
                         const StrongShape<layout>& shape) {
  return stream << ToString(shape);
}

// The greatest number if there are more.
template <Layout layout>
int64_t ElementCount(const StrongShape<layout>& shape) {
  int64_t count = 1;
  for (const auto& dimension : StrongShape<layout>::Dimensions()) {
    const int64_t size = shape.*dimension.size;
    if (__builtin_mul_overflow(count, size, &count)) return INT64_MAX;
  }
  return count;
}

// Where in the layout of S an axis stands, or -1.
template <typename S>
constexpr int PositionOf(Axis axis) {
  int position = 0;
  for (const auto& dimension : S::Dimensions()) {
    if (dimension.axis == axis) return position;
    ++position;
  }
  return -1;
}

// Dimensions that `from` lacks stay 0.
template <typename To, Layout layout>
To ConvertShape(const StrongShape<layout>& from) {
  To to;
  for (const auto& dimension : To::Dimensions()) {
    const int position = PositionOf<StrongShape<layout>>(dimension.axis);
    if (position < 0) continue;
    to.*dimension.size = from.*StrongShape<layout>::Dimensions()[position].size;
  }
  return to;
}

// The GPU works on slices of four channels. A tensor in PHWC4 order is a plane
// of h x w such pixels per slice; the last one is filled up with zeros.
constexpr int32_t SliceCount(int32_t channels) {
  return channels / 4 + (channels % 4 > 0 ? 1 : 0);
}

inline int64_t Phwc4ElementCount(const BHWC& shape) {
  return int64_t{shape.b} * shape.h * shape.w * SliceCount(shape.c) * 4;
}

// Whether such a tensor has less than 2 GiB. Of larger ones, which models may
// ask for, 32 bits lose count.
inline bool FitsIntoGpuBuffer(const BHWC& shape) {
  constexpr double kSliceBytes = 4 * sizeof(float);
  return kSliceBytes * shape.b * shape.h * shape.w * SliceCount(shape.c) <=
         INT32_MAX;
}

}  // namespace research::ombrin::flow

#endif  // RESEARCH_OMBRIN_FLOW_SHAPE_H_
