#ifndef WIRELESS_ANDROID_CAMERA_COMMON_PLANE_EXPRESSION_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_PLANE_EXPRESSION_H_

#include <cstdint>
#include <type_traits>
#include <utility>

#include "base/check.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"

// Plane arithmetic. A formula computes nothing until it is assigned to a plane,
// which then takes its size and computes each pixel in one go:
//
//   shift = mesh - identity;                     // Sizes must agree.
//   mesh = scale * (mesh - centre);              // Channel by channel.
//   precise = Convert<double>(mesh);
//   subject = Select(mask > 128, 1.0f, 0.0f);
//
// A formula refers to its planes: write it where it is assigned, never keep it.
namespace wireless_android_camera {
namespace common {

// The value of a plane. One without memory counts as empty.
template <typename T, int C>
class PlanePixels : public PlaneExpression<PlanePixels<T, C>> {
 public:
  using Pixel = typename Plane<T, C>::Pixel;

  explicit PlanePixels(const Plane<T, C>& plane) : plane_(plane) {}
  int32_t Width() const { return plane_.data == nullptr ? 0 : plane_.width; }
  int32_t Height() const { return plane_.data == nullptr ? 0 : plane_.height; }
  Pixel At(int32_t x, int32_t y) const { return plane_.At(x, y); }

 private:
  const Plane<T, C>& plane_;
};

// A function of each pixel of another expression.
template <typename Operand, typename Function>
class MappedPixels : public PlaneExpression<MappedPixels<Operand, Function>> {
 public:
  using Pixel =
      std::decay_t<std::invoke_result_t<Function, typename Operand::Pixel>>;

  MappedPixels(Operand operand, Function function)
      : operand_(std::move(operand)), function_(std::move(function)) {}
  int32_t Width() const { return operand_.Width(); }
  int32_t Height() const { return operand_.Height(); }
  Pixel At(int32_t x, int32_t y) const { return function_(operand_.At(x, y)); }

 private:
  Operand operand_;
  Function function_;
};

template <typename A, typename B>
class PixelDifference : public PlaneExpression<PixelDifference<A, B>> {
 public:
  using Pixel = typename A::Pixel;

  PixelDifference(A a, B b) : a_(std::move(a)), b_(std::move(b)) {
    CHECK(a_.Width() == b_.Width() && a_.Height() == b_.Height())
        << "image size mismatch";
  }
  int32_t Width() const { return a_.Width(); }
  int32_t Height() const { return a_.Height(); }
  Pixel At(int32_t x, int32_t y) const { return a_.At(x, y) - b_.At(x, y); }

 private:
  A a_;
  B b_;
};

// Operands of a formula are planes and other formulas.
template <typename T, int C>
PlanePixels<T, C> ToExpression(const Plane<T, C>& plane) {
  return PlanePixels<T, C>(plane);
}
template <typename Expression>
Expression ToExpression(const PlaneExpression<Expression>& expression) {
  return expression.Self();
}
template <typename Operand>
using ExpressionOf = decltype(ToExpression(std::declval<const Operand&>()));
template <typename Operand>
using PixelOf = typename ExpressionOf<Operand>::Pixel;

template <typename Operand, typename Function>
MappedPixels<ExpressionOf<Operand>, Function> Map(const Operand& operand,
                                                  Function function) {
  return {ToExpression(operand), std::move(function)};
}

template <typename A, typename B>
PixelDifference<ExpressionOf<A>, ExpressionOf<B>> operator-(const A& a,
                                                            const B& b) {
  return {ToExpression(a), ToExpression(b)};
}

template <typename A>
auto operator-(const A& a, const PixelOf<A>& constant) {
  return Map(a, [constant](const PixelOf<A>& pixel) -> PixelOf<A> {
    return pixel - constant;
  });
}

template <typename A>
auto operator*(const PixelOf<A>& constant, const A& a) {
  return Map(a, [constant](const PixelOf<A>& pixel) -> PixelOf<A> {
    return constant * pixel;
  });
}

template <typename T, int C>
Plane<T, C>& operator-=(Plane<T, C>& plane,
                        const typename Plane<T, C>::Pixel& constant) {
  return plane = plane - constant;
}

template <typename T, int C>
Plane<T, C>& operator*=(Plane<T, C>& plane,
                        const typename Plane<T, C>::Pixel& constant) {
  return plane = constant * plane;
}

// Every channel as another type.
template <typename U, typename A>
auto Convert(const A& a) {
  return Map(a, [](const PixelOf<A>& pixel) {
    if constexpr (std::is_arithmetic_v<PixelOf<A>>) {
      return static_cast<U>(pixel);
    } else {
      return pixel.template Cast<U>();
    }
  });
}

// Comparison with a threshold, for planes of one channel.
template <typename A>
auto operator>(const A& a, const PixelOf<A>& threshold) {
  return Map(a, [threshold](PixelOf<A> pixel) { return pixel > threshold; });
}
template <typename A>
auto operator<(const A& a, const PixelOf<A>& threshold) {
  return Map(a, [threshold](PixelOf<A> pixel) { return pixel < threshold; });
}

// One value where the condition holds, the other elsewhere.
template <typename Condition, typename T>
auto Select(const Condition& condition, T if_true, T if_false) {
  return Map(condition, [=](bool holds) { return holds ? if_true : if_false; });
}

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_PLANE_EXPRESSION_H_
