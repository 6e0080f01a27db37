#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_POLYGON_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_POLYGON_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"

FACE_NAMESPACE_BEGIN

// Vertices in order; the last is joined to the first. Stored like the arrays
// that they are, under their own class names.

class ets_FloatPolygon : public ets_Float2DVecArr {
 public:
  FACE_CLASS_ID(ets_FloatPolygon)

  void vertex(int32 indexA, const ets_Float2DVec& vecA) { data[indexA] = vecA; }

  // Without vertices the rectangle from the largest float to the smallest.
  ets_FloatRect boundingRect() const;
  // Positive when the vertices turn from x towards y.
  float area() const;
  bool contains(float xA, float yA) const;
  // Where the edges cross a row, from left to right. Of these, an odd number
  // lies on or behind each place of the row that the polygon contains.
  std::vector<float> crossings(float yA) const;

  // In the pixels of an image of the given size that shows frameA.
  ets_FloatPolygon toGrid(const ets_FloatRect& frameA, int32 widthA,
                          int32 heightA) const;
  ets_FloatPolygon& transform(const ets_VectorMap2D& mapA);
};

class ets_IntPolygon : public ets_Int2DVecArr {
 public:
  FACE_CLASS_ID(ets_IntPolygon)

  ets_IntPolygon() = default;
  explicit ets_IntPolygon(const ets_IntRect& rectA);
  // These cut the fractions off.
  explicit ets_IntPolygon(const ets_FloatRect& rectA)
      : ets_IntPolygon(ets_IntRect(rectA)) {}
  explicit ets_IntPolygon(const ets_FloatPolygon& polygonA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_POLYGON_H_
