#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VEC2D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VEC2D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

FACE_NAMESPACE_BEGIN

// Points and directions in the plane: plain values, zero when new.
//
//   ets_Float2DVec eyes = right - left;
//   const float roll = ets_Float2DVec(1, 0).angle(eyes);
//
// They are no ebs_Objects and have no header in streams: text "( 1.5, -2 )",
// binary the plain components. Conversions that can lose something are
// explicit; those to integers cut the fraction off and stop at the integer
// limits.

class ets_Double2DVec;
class ets_Float2DVec;
class ets_Float3DVec;

enum ebs_FloatConvType : int32 {
  ebs_ROUND = 1,  // floor( v + 0.5 )
  ebs_FLOOR = 2,
  ebs_CEIL = 3
};

// Sums and products wrap around.
class ets_Int2DVec {
 public:
  ets_Int2DVec() = default;
  ets_Int2DVec(int32 xA, int32 yA) : x(xA), y(yA) {}
  explicit ets_Int2DVec(const ets_Float2DVec& vecA);
  explicit ets_Int2DVec(const ets_Double2DVec& vecA);
  virtual ~ets_Int2DVec() = default;
  ets_Int2DVec(const ets_Int2DVec&) = default;
  ets_Int2DVec& operator=(const ets_Int2DVec&) = default;

  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  ets_Int2DVec& import(const ets_Float2DVec& float2DVecA,
                       ebs_FloatConvType convTypeA);

  ets_Int2DVec& operator+=(const ets_Int2DVec& vecA);
  ets_Int2DVec& operator-=(const ets_Int2DVec& vecA);
  ets_Int2DVec& operator*=(double factorA);
  ets_Int2DVec operator-(const ets_Int2DVec& vecA) const {
    return ets_Int2DVec(*this) -= vecA;
  }
  bool operator==(const ets_Int2DVec& vecA) const {
    return x == vecA.x && y == vecA.y;
  }
  bool operator!=(const ets_Int2DVec& vecA) const { return !(*this == vecA); }

  int32 dotPrd(const ets_Int2DVec& vecA) const;
  int32 norm2() const { return dotPrd(*this); }

  int32 x = 0;
  int32 y = 0;
};

class ets_Float2DVec {
 public:
  ets_Float2DVec() = default;
  ets_Float2DVec(float xA, float yA) : x(xA), y(yA) {}
  ets_Float2DVec(const ets_Int2DVec& vecA)
      : x(static_cast<float>(vecA.x)), y(static_cast<float>(vecA.y)) {}
  explicit ets_Float2DVec(const ets_Double2DVec& vecA);
  explicit ets_Float2DVec(const ets_Float3DVec& vecA);  // Without z.
  virtual ~ets_Float2DVec() = default;
  ets_Float2DVec(const ets_Float2DVec&) = default;
  ets_Float2DVec& operator=(const ets_Float2DVec&) = default;

  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  ets_Float2DVec& operator+=(const ets_Float2DVec& vecA) {
    x += vecA.x;
    y += vecA.y;
    return *this;
  }
  ets_Float2DVec& operator-=(const ets_Float2DVec& vecA) {
    x -= vecA.x;
    y -= vecA.y;
    return *this;
  }
  ets_Float2DVec& operator*=(float factorA) {
    x *= factorA;
    y *= factorA;
    return *this;
  }
  ets_Float2DVec operator+(const ets_Float2DVec& vecA) const {
    return {x + vecA.x, y + vecA.y};
  }
  ets_Float2DVec operator-(const ets_Float2DVec& vecA) const {
    return {x - vecA.x, y - vecA.y};
  }
  ets_Float2DVec operator-() const { return {-x, -y}; }
  ets_Float2DVec operator*(float factorA) const {
    return {x * factorA, y * factorA};
  }

  float dotPrd(const ets_Float2DVec& vecA) const {
    return x * vecA.x + y * vecA.y;
  }
  // The squared length and the length.
  double norm2() const { return dotPrd(*this); }
  double norm() const;
  // To length 1. A zero vector stays as it is.
  ets_Float2DVec& normalize();
  ets_Float2DVec normalized() const {
    return ets_Float2DVec(*this).normalize();
  }

  // From this vector to the given one in radians, positive from x towards y.
  // Beside a zero vector 0.
  float angle(const ets_Float2DVec& vecA) const;

  // Up to one part in ten thousand in each component.
  bool operator==(const ets_Float2DVec& vecA) const;
  bool operator!=(const ets_Float2DVec& vecA) const { return !(*this == vecA); }

  float x = 0;
  float y = 0;
};

inline ets_Float2DVec operator*(float factorA, const ets_Float2DVec& vecA) {
  return vecA * factorA;
}

class ets_Double2DVec {
 public:
  ets_Double2DVec() = default;
  ets_Double2DVec(double xA, double yA) : x(xA), y(yA) {}
  ets_Double2DVec(const ets_Int2DVec& vecA) : x(vecA.x), y(vecA.y) {}
  ets_Double2DVec(const ets_Float2DVec& vecA) : x(vecA.x), y(vecA.y) {}
  virtual ~ets_Double2DVec() = default;
  ets_Double2DVec(const ets_Double2DVec&) = default;
  ets_Double2DVec& operator=(const ets_Double2DVec&) = default;

  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  ets_Double2DVec& operator+=(const ets_Double2DVec& vecA) {
    x += vecA.x;
    y += vecA.y;
    return *this;
  }
  ets_Double2DVec& operator*=(double factorA) {
    x *= factorA;
    y *= factorA;
    return *this;
  }
  ets_Double2DVec operator+(const ets_Double2DVec& vecA) const {
    return {x + vecA.x, y + vecA.y};
  }
  ets_Double2DVec operator-(const ets_Double2DVec& vecA) const {
    return {x - vecA.x, y - vecA.y};
  }
  ets_Double2DVec operator*(double factorA) const {
    return {x * factorA, y * factorA};
  }

  double dotPrd(const ets_Double2DVec& vecA) const {
    return x * vecA.x + y * vecA.y;
  }
  double norm2() const { return dotPrd(*this); }
  double norm() const;
  // To length 1. A zero vector stays as it is.
  ets_Double2DVec& normalize();

  double x = 0;
  double y = 0;
};

// The arc cosine of a quotient that rounding may have carried beyond 1 or -1.
double ets_limitedAcos(double cosineA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VEC2D_H_
