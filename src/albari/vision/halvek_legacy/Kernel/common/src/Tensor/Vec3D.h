/*
 * Defines vectors of three components as values with public members. The integer one is only
 * stored, compared to nothing and streamed; the float one has the geometry; the double one has
 * just the in-place operations needed to add up and scale. Conversions that widen are implicit and
 * lead from the plane to space and from float to double, while the way back to float must be
 * written out.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VEC3D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VEC3D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

FACE_NAMESPACE_BEGIN

// Points and directions in space, and triples of integers such as the corners
// of a mesh triangle. Plain values like those of the plane.

class ets_Int3DVec {
 public:
  ets_Int3DVec() = default;
  ets_Int3DVec(int32 xA, int32 yA, int32 zA) : x(xA), y(yA), z(zA) {}
  virtual ~ets_Int3DVec() = default;
  // The copies are named because a declared destructor makes the implicit ones deprecated. No move
  // operations arise, so a move copies.
  ets_Int3DVec(const ets_Int3DVec&) = default;
  ets_Int3DVec& operator=(const ets_Int3DVec&) = default;

  // Virtual methods add a hidden pointer to the object, so an array of these is no packed run of
  // components and must not be filled as raw bytes.
  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  // The initial values are what makes a default-constructed vector zero; the defaulted constructor
  // alone would leave it undefined.
  int32 x = 0;
  int32 y = 0;
  int32 z = 0;
};

// Needed here since the narrowing constructor below names the class before it is defined.
class ets_Double3DVec;

class ets_Float3DVec {
 public:
  ets_Float3DVec() = default;
  ets_Float3DVec(float xA, float yA, float zA) : x(xA), y(yA), z(zA) {}
  // z keeps its initial 0. Being implicit, this lets a plane vector stand in a sum with a space
  // vector, where it changes x and y only.
  ets_Float3DVec(const ets_Float2DVec& vecA) : x(vecA.x), y(vecA.y) {}
  explicit ets_Float3DVec(const ets_Double3DVec& vecA);
  virtual ~ets_Float3DVec() = default;
  ets_Float3DVec(const ets_Float3DVec&) = default;
  ets_Float3DVec& operator=(const ets_Float3DVec&) = default;

  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  ets_Float3DVec& operator+=(const ets_Float3DVec& vecA) {
    x += vecA.x;
    y += vecA.y;
    z += vecA.z;
    return *this;
  }
  // A component reads only its own counterpart, so v -= v is well defined and gives zero.
  ets_Float3DVec& operator-=(const ets_Float3DVec& vecA) {
    x -= vecA.x;
    y -= vecA.y;
    z -= vecA.z;
    return *this;
  }
  ets_Float3DVec& operator*=(float factorA) {
    x *= factorA;
    y *= factorA;
    z *= factorA;
    return *this;
  }
  ets_Float3DVec operator+(const ets_Float3DVec& vecA) const {
    // The braces call the constructor with three values, which therefore must not become explicit.
    return {x + vecA.x, y + vecA.y, z + vecA.z};
  }
  ets_Float3DVec operator-(const ets_Float3DVec& vecA) const {
    return {x - vecA.x, y - vecA.y, z - vecA.z};
  }
  ets_Float3DVec operator-() const { return {-x, -y, -z}; }
  ets_Float3DVec operator*(float factorA) const {
    return {x * factorA, y * factorA, z * factorA};
  }

  float dotPrd(const ets_Float3DVec& vecA) const {
    return x * vecA.x + y * vecA.y + z * vecA.z;
  }
  // Perpendicular to both vectors: (1, 0, 0) with (0, 1, 0) gives (0, 0, 1). Swapping the two
  // turns the sign, and parallel vectors give zero.
  ets_Float3DVec cross(const ets_Float3DVec& vecA) const {
    return {y * vecA.z - z * vecA.y, z * vecA.x - x * vecA.z,
            x * vecA.y - y * vecA.x};
  }
  // The squared length and the length.
  double norm2() const { return dotPrd(*this); }
  double norm() const;
  // To length 1. A zero vector stays as it is.
  ets_Float3DVec& normalize();
  ets_Float3DVec normalized() const {
    // normalize() returns a reference to the temporary, which is copied into the result before the
    // temporary ends.
    return ets_Float3DVec(*this).normalize();
  }

  // Up to one part in ten thousand in each component.
  bool operator==(const ets_Float3DVec& vecA) const;
  bool operator!=(const ets_Float3DVec& vecA) const { return !(*this == vecA); }

  float x = 0;
  float y = 0;
  float z = 0;
};

// A free function, because a member cannot have the float on its left.
inline ets_Float3DVec operator*(float factorA, const ets_Float3DVec& vecA) {
  return vecA * factorA;
}

class ets_Double3DVec {
 public:
  ets_Double3DVec() = default;
  ets_Double3DVec(double xA, double yA, double zA) : x(xA), y(yA), z(zA) {}
  ets_Double3DVec(const ets_Float3DVec& vecA)
      : x(vecA.x), y(vecA.y), z(vecA.z) {}
  virtual ~ets_Double3DVec() = default;
  ets_Double3DVec(const ets_Double3DVec&) = default;
  ets_Double3DVec& operator=(const ets_Double3DVec&) = default;

  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  // Float vectors widen on the way in, so they can be added directly. (1, 2, 3) and (3, 4, 5)
  // added to a new vector and scaled by 0.5 give the mean (2, 3, 4).
  ets_Double3DVec& operator+=(const ets_Double3DVec& vecA) {
    x += vecA.x;
    y += vecA.y;
    z += vecA.z;
    return *this;
  }
  ets_Double3DVec& operator-=(const ets_Double3DVec& vecA) {
    x -= vecA.x;
    y -= vecA.y;
    z -= vecA.z;
    return *this;
  }
  ets_Double3DVec& operator*=(double factorA) {
    x *= factorA;
    y *= factorA;
    z *= factorA;
    return *this;
  }

  double x = 0;
  double y = 0;
  double z = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VEC3D_H_
