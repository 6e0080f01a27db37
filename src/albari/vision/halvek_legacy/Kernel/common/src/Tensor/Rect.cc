/*
 * Works out rectangles from their two corners, in a float and an integer form, and moves them
 * between classes and streams. The template helpers at the top hold what both forms share, and the
 * members for intersecting, writing and reading only forward to them. Assignment from a general
 * object first tries the rectangle classes it knows and leaves the rest to ebs_convert. Members
 * that modify change the corners in place and return the object for chaining, while scaled,
 * intersect, unite and alt return a new value.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"

FACE_NAMESPACE_BEGIN

namespace {

// Raises the far corner to the near one where rectangles lie apart, so a side gets length zero and
// never a negative one. For (0, 0, 4, 4) and (20, -5, 30, -1), left is 20 and top 0; the smaller
// maxima, 4 and -1, are raised to these, which gives (20, 0, 20, 0).
template <typename Rect>
Rect intersectRects(const Rect& aA, const Rect& bA) {
  const auto left = std::max(aA.vecMin.x, bA.vecMin.x);
  const auto top = std::max(aA.vecMin.y, bA.vecMin.y);
  return Rect(left, top, std::max(left, std::min(aA.vecMax.x, bA.vecMax.x)),
              std::max(top, std::min(aA.vecMax.y, bA.vecMax.y)));
}

template <typename Rect>
esm_OutStream& writeRect(esm_OutStream& outA, const Rect& rectA) {
  // Qualified to run the base's own write; a virtual call would come back here through the
  // rectangle's write without end.
  rectA.ebs_Object::write(outA);
  // The binary form has no labels, so only the order tells the corners apart: vecMin goes first,
  // as readRect expects.
  if (!outA.isText()) return outA << rectA.vecMin << rectA.vecMax;
  return outA << "vecMin = " << rectA.vecMin << " vecMax = " << rectA.vecMax
              << " ";
}

template <typename Rect>
esm_InStream& readRect(esm_InStream& inA, Rect& rectA) {
  rectA.ebs_Object::read(inA);
  ebs_readField(inA, "vecMin = ", rectA.vecMin);
  return ebs_readField(inA, "vecMax = ", rectA.vecMax);
}

}  // namespace

// Halves the sizes in double, so that only the finished corners are rounded to float.
ets_FloatRect::ets_FloatRect(const ets_Float2DVec& centerA, float widthA,
                             float heightA)
    : vecMin(
          ets_Double2DVec(centerA.x - widthA * 0.5, centerA.y - heightA * 0.5)),
      vecMax(ets_Double2DVec(centerA.x + widthA * 0.5,
                             centerA.y + heightA * 0.5)) {}

ets_FloatRect::ets_FloatRect(const ets_IntRect& rectA)
    : vecMin(rectA.vecMin), vecMax(rectA.vecMax) {}

// Each branch ends in assigning an ets_FloatRect, which picks the defaulted operator and not this
// one again.
ebs_Object& ets_FloatRect::operator=(const ebs_Object& objectA) {
  if (const auto* rectPtr = ebs_cast<ets_IntRect>(objectA))
    return *this = ets_FloatRect(*rectPtr);
  if (const auto* objPtr = ebs_cast<ets_FloatRectObj>(objectA))
    return *this = objPtr->rect;
  return *this = ebs_convert<ets_FloatRect>(objectA);
}

esm_OutStream& ets_FloatRect::write(esm_OutStream& outA) const {
  return writeRect(outA, *this);
}

esm_InStream& ets_FloatRect::read(esm_InStream& inA) {
  return readRect(inA, *this);
}

ets_FloatRect& ets_FloatRect::operator+=(const ets_Float2DVec& vecA) {
  vecMin += vecA;
  vecMax += vecA;
  return *this;
}

// A negative margin can move the sides past each other; the minimum per axis then pulls vecMin
// back to vecMax. Growing (0, 0, 10, 4) by -3 first gives x from 3 to 7 and y from 3 to 1, and in
// the end (3, 1, 7, 1).
ets_FloatRect& ets_FloatRect::grow(float marginA) {
  const ets_Float2DVec margins(marginA, marginA);
  vecMax += margins;
  vecMin -= margins;
  vecMin = ets_Float2DVec(std::min(vecMin.x, vecMax.x),
                          std::min(vecMin.y, vecMax.y));
  return *this;
}

// A factor of 0 gives the centre as an empty rectangle, a negative one swaps the corners.
ets_FloatRect ets_FloatRect::scaled(float factorA) const {
  const ets_Float2DVec middle = center();
  return {middle + (vecMin - middle) * factorA,
          middle + (vecMax - middle) * factorA};
}

ets_FloatRect ets_FloatRect::intersect(const ets_FloatRect& rectA) const {
  return intersectRects(*this, rectA);
}

// The result is no bounding box. A quarter turn from (x, y) to (-y, x) takes (0, 0, 4, 2) to (0,
// 0, -2, 4), whose width is negative.
ets_FloatRect& ets_FloatRect::transform(const ets_VectorMap2D& mapA) {
  vecMin = mapA.mapVec(vecMin);
  vecMax = mapA.mapVec(vecMax);
  return *this;
}

// The frame must have a width and a height other than 0, as both divide. The new corners are
// complete before the assignment, so rectA may be this very rectangle.
ets_FloatRect& ets_FloatRect::toGrid(const ets_FloatRect& rectA,
                                     const ets_IntRect& frameA, int32 widthA,
                                     int32 heightA) {
  const auto map = [&](const ets_Float2DVec& cornerA) {
    const ets_Float2DVec offset = cornerA - frameA.vecMin;
    return ets_Float2DVec(ets_Double2DVec(
        static_cast<double>(offset.x) * widthA / frameA.width(),
        static_cast<double>(offset.y) * heightA / frameA.height()));
  };
  return *this = ets_FloatRect(map(rectA.vecMin), map(rectA.vecMax));
}

ets_Float2DAlt ets_FloatRect::alt(const ets_FloatRect& rectA,
                                  ets_AltType altTypeA) const {
  float scale = 1;
  switch (altTypeA) {
    case ets_IDENTITY:
      return ets_Float2DAlt().setIdentity();
    case ets_TRANS:
      break;
    // These kinds could also turn, shear or mirror, but two rectangles give no reason to: all get
    // the same uniform scale. The sides therefore match only if both rectangles have the same
    // proportions.
    case ets_TRANS_SCALE:
    case ets_RIGID:
    case ets_LINEAR:
    case ets_RIGID_MIRROR:
      // The lower bound keeps a rectangle that is a single point from dividing by zero.
      scale = rectA.diagonal() / std::max(diagonal(), 1e-20f);
      break;
    default:
      throw ert_Error(
          "ets_Float2DAlt ets_FloatRect::alt( const ets_FloatRect& rectA, "
          "ets_AltType altTypeA ) "
          "const: altType '%s' is not handled",
          ets_string(altTypeA).c_str());
  }
  // The scale acts about the origin, so the translation makes up for what it does to the centre:
  // scale * center + translation is the centre of rectA.
  return ets_Float2DAlt(rectA.center() - center() * scale,
                        {scale, 0, 0, scale});
}

// Has no branch for ets_FloatRectObj, so assigning one raises an error in ebs_convert.
ebs_Object& ets_IntRect::operator=(const ebs_Object& objectA) {
  if (const auto* rectPtr = ebs_cast<ets_FloatRect>(objectA))
    return *this = ets_IntRect(*rectPtr);
  return *this = ebs_convert<ets_IntRect>(objectA);
}

esm_OutStream& ets_IntRect::write(esm_OutStream& outA) const {
  return writeRect(outA, *this);
}

esm_InStream& ets_IntRect::read(esm_InStream& inA) {
  return readRect(inA, *this);
}

ets_IntRect& ets_IntRect::import(const ets_FloatRect& rectA,
                                 ebs_FloatConvType convTypeA) {
  // Both corners follow the caller's kind of rounding, unlike in the constructor, which cuts off.
  const ets_Int2DVec min = ets_Int2DVec().import(rectA.vecMin, convTypeA);
  return *this =
             ets_IntRect(min, ets_Int2DVec().import(rectA.vecMax, convTypeA));
}

ets_Int2DVec ets_IntRect::center() const {
  // The sums are taken in 64 bits, since two large coordinates can overflow int32. Halves are cut
  // toward zero: -3 and 0 give -1.
  const int64 x = vecMin.x;
  const int64 y = vecMin.y;
  return {static_cast<int32>((x + vecMax.x) / 2),
          static_cast<int32>((y + vecMax.y) / 2)};
}

ets_IntRect& ets_IntRect::operator+=(const ets_Int2DVec& vecA) {
  vecMin += vecA;
  vecMax += vecA;
  return *this;
}

ets_IntRect ets_IntRect::intersect(const ets_IntRect& rectA) const {
  return intersectRects(*this, rectA);
}

// An empty rectangle counts, too: its corners still stretch the result.
ets_IntRect ets_IntRect::unite(const ets_IntRect& rectA) const {
  return {
      std::min(vecMin.x, rectA.vecMin.x), std::min(vecMin.y, rectA.vecMin.y),
      std::max(vecMax.x, rectA.vecMax.x), std::max(vecMax.y, rectA.vecMax.y)};
}

ebs_Object& ets_FloatRectObj::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_FloatRectObj>(objectA);
}

esm_OutStream& ets_FloatRectObj::write(esm_OutStream& outA) const {
  // The base part goes first and rect then writes a header of its own, so read has to take them in
  // this order.
  return ebs_Object::write(outA) << rect;
}

esm_InStream& ets_FloatRectObj::read(esm_InStream& inA) {
  return ebs_Object::read(inA) >> rect;
}

FACE_NAMESPACE_END
