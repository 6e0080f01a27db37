#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BACKGRSUPPR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BACKGRSUPPR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Polygon.h"

FACE_NAMESPACE_BEGIN

// Weakens an image outside a region, so that features come from the face and
// not from what is behind it:
//
//   suppressor.suppress(photo, 5, face);  // Makes face a copy of photo first.
//   suppressor.suppress(face, 5);         // Changes face itself.
class eim_BackgrSuppr : public ebs_Object {
 public:
  FACE_CLASS_ID(eim_BackgrSuppr)

  // Tells the implementations apart.
  virtual int32 kind() const = 0;

  // How much contrast is left one pixel further out. Not every suppressor lets
  // it be read or set.
  virtual double toneDecFactor() const;
  virtual void toneDecFactor(double toneDecFactorA);

  virtual void suppress(eim_Image& imageA,
                        const ets_IntPolygon& polygonA) const = 0;
  virtual void suppress(const eim_Image& srcImageA,
                        const ets_IntPolygon& polygonA,
                        eim_Image& dstImageA) const = 0;
  // In a border that is so many pixels wide.
  virtual void suppress(eim_Image& imageA, int32 widthA) const = 0;
  virtual void suppress(const eim_Image& srcImageA, int32 widthA,
                        eim_Image& dstImageA) const = 0;
  // Outside a rectangle, and in a border inside it.
  virtual void suppress(eim_Image& imageA, const ets_IntRect& rectA,
                        int32 widthA) const = 0;
  virtual void suppress(const eim_Image& srcImageA, const ets_IntRect& rectA,
                        int32 widthA, eim_Image& dstImageA) const = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BACKGRSUPPR_H_
