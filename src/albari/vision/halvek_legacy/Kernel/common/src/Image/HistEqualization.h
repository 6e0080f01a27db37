#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HISTEQUALIZATION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HISTEQUALIZATION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageTrafo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Polygon.h"

FACE_NAMESPACE_BEGIN

// Spreads the brightness of a byte image over the whole range: each value
// becomes the share of the pixels that are no brighter.
//
//   eim_HistEqualization().equalize(photo, faceRect, photo);
//
// What counts are the pixels of a region; all pixels of the image change. It
// has no settings, so that threads may share it.
class eim_HistEqualization
    : public ebs_TmplRecord<eim_HistEqualization, eim_ImageTrafo> {
 public:
  FACE_CLASS_ID(eim_HistEqualization)

  bool supports(const ebs_ClassId& inClassA,
                const ebs_ClassId& outClassA) const override;
  void process(const eim_Image& inImageA, eim_Image& outImageA) const override {
    equalize(inImageA, outImageA);
  }
  using eim_ImageTrafo::process;

  void equalize(const eim_Image& srcA, eim_Image& dstA) const;
  // A rectangle without pixels of the image only copies it.
  void equalize(const eim_Image& srcA, const ets_IntRect& rectA,
                eim_Image& dstA) const;
  // A polygon without an area only copies the image. One without pixels of the
  // image makes it black.
  void equalize(const eim_Image& srcA, const ets_FloatPolygon& polygonA,
                eim_Image& dstA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HISTEQUALIZATION_H_
