#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_RECT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_RECT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/AltType.h"

FACE_NAMESPACE_BEGIN

class ets_IntRect;

// Rectangles by two corners: vecMin holds left and top, vecMax right and
// bottom, which already lie outside. The corners stay as they are given, even
// the wrong way round; only intersections never turn over: apart from each
// other they are empty.

class ets_FloatRect : public ebs_Object {
 public:
  FACE_CLASS_ID(ets_FloatRect)

  ets_FloatRect() = default;
  ets_FloatRect(float leftA, float topA, float rightA, float bottomA)
      : vecMin(leftA, topA), vecMax(rightA, bottomA) {}
  ets_FloatRect(const ets_Float2DVec& minA, const ets_Float2DVec& maxA)
      : vecMin(minA), vecMax(maxA) {}
  ets_FloatRect(const ets_Float2DVec& centerA, float widthA, float heightA);
  ets_FloatRect(const ets_IntRect& rectA);
  explicit ets_FloatRect(const ebs_Object& objectA) { *this = objectA; }
  ets_FloatRect(const ets_FloatRect&) = default;

  ets_FloatRect& operator=(const ets_FloatRect&) = default;
  // Takes integer rectangles and rectangle objects, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  void set(float leftA, float topA, float rightA, float bottomA) {
    *this = ets_FloatRect(leftA, topA, rightA, bottomA);
  }
  bool operator==(const ets_FloatRect& rectA) const {
    return vecMin == rectA.vecMin && vecMax == rectA.vecMax;
  }
  using ebs_Object::operator==;

  bool isEmpty() const { return vecMin.x == vecMax.x || vecMin.y == vecMax.y; }
  float width() const { return vecMax.x - vecMin.x; }
  float height() const { return vecMax.y - vecMin.y; }
  float area() const { return width() * height(); }
  ets_Float2DVec center() const { return (vecMin + vecMax) * 0.5f; }
  // Its length.
  float diagonal() const {
    return static_cast<float>((vecMax - vecMin).norm());
  }

  ets_FloatRect& operator+=(const ets_Float2DVec& vecA);
  // Moves every side out. Where that turns the rectangle over, it shrinks to
  // its right or lower side.
  ets_FloatRect& grow(float marginA);
  // About the centre.
  ets_FloatRect scaled(float factorA) const;
  ets_FloatRect intersect(const ets_FloatRect& rectA) const;
  // Maps the corners one by one.
  ets_FloatRect& transform(const ets_VectorMap2D& mapA);

  // Becomes rectA in the pixels of an image of the given size that shows
  // frameA.
  ets_FloatRect& toGrid(const ets_FloatRect& rectA, const ets_IntRect& frameA,
                        int32 widthA, int32 heightA);

  // The map of a kind that takes this rectangle to another one: centre to
  // centre, length of the diagonal to length of the diagonal.
  ets_Float2DAlt alt(const ets_FloatRect& rectA, ets_AltType altTypeA) const;

  ets_Float2DVec vecMin;
  ets_Float2DVec vecMax;
};

class ets_IntRect : public ebs_Object {
 public:
  FACE_CLASS_ID(ets_IntRect)

  ets_IntRect() = default;
  ets_IntRect(int32 leftA, int32 topA, int32 rightA, int32 bottomA)
      : vecMin(leftA, topA), vecMax(rightA, bottomA) {}
  ets_IntRect(const ets_Int2DVec& minA, const ets_Int2DVec& maxA)
      : vecMin(minA), vecMax(maxA) {}
  // Cuts the fractions off.
  explicit ets_IntRect(const ets_FloatRect& rectA)
      : vecMin(rectA.vecMin), vecMax(rectA.vecMax) {}
  ets_IntRect(const ets_IntRect&) = default;

  ets_IntRect& operator=(const ets_IntRect&) = default;
  // Takes float rectangles, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  void set(int32 leftA, int32 topA, int32 rightA, int32 bottomA) {
    *this = ets_IntRect(leftA, topA, rightA, bottomA);
  }
  ets_IntRect& import(const ets_FloatRect& rectA, ebs_FloatConvType convTypeA);
  bool operator==(const ets_IntRect& rectA) const {
    return vecMin == rectA.vecMin && vecMax == rectA.vecMax;
  }
  using ebs_Object::operator==;

  bool isEmpty() const { return vecMin.x == vecMax.x || vecMin.y == vecMax.y; }
  int32 width() const { return (vecMax - vecMin).x; }
  int32 height() const { return (vecMax - vecMin).y; }
  ets_Int2DVec center() const;
  bool contains(int32 xA, int32 yA) const {
    return vecMin.x <= xA && xA < vecMax.x && vecMin.y <= yA && yA < vecMax.y;
  }
  bool contains(const ets_Int2DVec& vecA) const {
    return contains(vecA.x, vecA.y);
  }

  ets_IntRect& operator+=(const ets_Int2DVec& vecA);
  ets_IntRect intersect(const ets_IntRect& rectA) const;
  // The smallest rectangle around both.
  ets_IntRect unite(const ets_IntRect& rectA) const;

  ets_Int2DVec vecMin;
  ets_Int2DVec vecMax;
};

// A rectangle under a class name of its own.
class ets_FloatRectObj : public ebs_Object {
 public:
  FACE_CLASS_ID(ets_FloatRectObj)

  ets_FloatRectObj() = default;
  ets_FloatRectObj(const ets_FloatRectObj&) = default;

  ets_FloatRectObj& operator=(const ets_FloatRectObj&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  ets_FloatRect rect;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_RECT_H_
