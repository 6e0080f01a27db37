/*
 * Provides a fixed-size vector whose operators work component by component. The compound
 * assignments do the arithmetic, and the binary operators apply them to a copy of one operand.
 * Comparisons by size give a vector of bools, which All reduces to one answer for use in a
 * condition.
 */
#ifndef WIRELESS_ANDROID_CAMERA_COMMON_VECTOR_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_VECTOR_H_

#include <cstdint>
#include <ostream>

namespace wireless_android_camera {
namespace common {

// N numbers: a point, a size, or one pixel of N interleaved channels.
// Arithmetic works on each component by itself, with another vector or with one
// number:
//
//   const Vector2_32f vertex = Vector2_32f{column, row} * cell_size;
//   CHECK(All(cell_size > Vector2_32f::Zero()));
template <typename T, int N>
struct Vector {
  static constexpr Vector Zero() { return {}; }

  // The index is not checked; it must lie in 0 to N - 1. Likewise y() needs at least two
  // components and z() three.
  constexpr T& operator[](int i) { return values[i]; }
  constexpr const T& operator[](int i) const { return values[i]; }

  constexpr T& x() { return values[0]; }
  constexpr const T& x() const { return values[0]; }
  constexpr T& y() { return values[1]; }
  constexpr const T& y() const { return values[1]; }
  constexpr T& z() { return values[2]; }
  constexpr const T& z() const { return values[2]; }

  // Converts every component, as static_cast does.
  template <typename U>
  constexpr Vector<U, N> Cast() const {
    Vector<U, N> result;
    // From float to integer this cuts off the fraction: 2.7 becomes 2 and -2.7 becomes -2.
    for (int i = 0; i < N; ++i) result[i] = static_cast<U>(values[i]);
    return result;
  }

  constexpr Vector& operator+=(const Vector& other) {
    for (int i = 0; i < N; ++i) values[i] += other[i];
    return *this;
  }
  constexpr Vector& operator-=(const Vector& other) {
    for (int i = 0; i < N; ++i) values[i] -= other[i];
    return *this;
  }
  constexpr Vector& operator*=(const Vector& other) {
    for (int i = 0; i < N; ++i) values[i] *= other[i];
    return *this;
  }
  // Integer components divide as integers, so 7 / 2 gives 3, and a zero among their divisors is
  // undefined behaviour.
  constexpr Vector& operator/=(const Vector& other) {
    for (int i = 0; i < N; ++i) values[i] /= other[i];
    return *this;
  }
  // The factor is passed by value, so v *= v[0] scales all components by the old v[0], even after
  // that one has changed.
  constexpr Vector& operator*=(T factor) {
    for (int i = 0; i < N; ++i) values[i] *= factor;
    return *this;
  }
  constexpr Vector& operator/=(T divisor) {
    for (int i = 0; i < N; ++i) values[i] /= divisor;
    return *this;
  }

  // The left operand is taken by value, so the caller's vector stays as it is. As friends inside
  // the class, these operators also accept operands that convert, such as the int in 2 * v for a
  // float vector.
  friend constexpr Vector operator+(Vector a, const Vector& b) {
    return a += b;
  }
  friend constexpr Vector operator-(Vector a, const Vector& b) {
    return a -= b;
  }
  friend constexpr Vector operator*(Vector a, const Vector& b) {
    return a *= b;
  }
  friend constexpr Vector operator/(Vector a, const Vector& b) {
    return a /= b;
  }
  friend constexpr Vector operator*(Vector a, T factor) { return a *= factor; }
  friend constexpr Vector operator*(T factor, Vector a) { return a *= factor; }
  friend constexpr Vector operator/(Vector a, T divisor) {
    return a /= divisor;
  }

  friend constexpr bool operator==(const Vector& a, const Vector& b) {
    for (int i = 0; i < N; ++i) {
      // A component that is not a number equals nothing, so a vector holding one differs even from
      // itself.
      if (!(a[i] == b[i])) return false;
    }
    return true;
  }
  friend constexpr bool operator!=(const Vector& a, const Vector& b) {
    return !(a == b);
  }

  // Which components are greater (smaller) than those of the other vector.
  friend constexpr Vector<bool, N> operator>(const Vector& a, const Vector& b) {
    // This is no ordering: (3, 1) > (2, 2) gives (true, false), and < gives (false, true), so All
    // is false for both.
    Vector<bool, N> result;
    for (int i = 0; i < N; ++i) result[i] = a[i] > b[i];
    return result;
  }
  friend constexpr Vector<bool, N> operator<(const Vector& a, const Vector& b) {
    return b > a;
  }

  friend std::ostream& operator<<(std::ostream& out, const Vector& v) {
    // The unary plus promotes small integers to int, so 8-bit channels print as numbers instead of
    // characters.
    for (int i = 0; i < N; ++i) out << (i == 0 ? "(" : ", ") << +v[i];
    return out << ")";
  }

  // Public and without constructors, so that braces can fill it: Vector2_32f{1, 9}. Components
  // left out are zero, which Zero() relies on.
  T values[N] = {};
};

// One false is enough to fail. Comparisons with a value that is not a number are false, so a check
// such as All(size > Zero()) rejects it too.
template <int N>
constexpr bool All(const Vector<bool, N>& conditions) {
  for (int i = 0; i < N; ++i) {
    if (!conditions[i]) return false;
  }
  return true;
}

using Vector2_32f = Vector<float, 2>;
using Vector2_32i = Vector<int32_t, 2>;
using Vector3_32f = Vector<float, 3>;

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_VECTOR_H_
