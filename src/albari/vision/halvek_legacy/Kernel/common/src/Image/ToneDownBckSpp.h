#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TONEDOWNBCKSPP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TONEDOWNBCKSPP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BackgrSuppr.h"

FACE_NAMESPACE_BEGIN

// Fades the background of a byte or float image into one even tone, the mean of
// some of its pixels. With the factor 0.8 a pixel next to the region keeps 0.8
// of its contrast, the next one 0.64, and so on; with 1 nothing fades.
class eim_ToneDownBckSpp : public eim_BackgrSuppr {
 public:
  FACE_CLASS_ID(eim_ToneDownBckSpp)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  int32 kind() const override { return 1; }

  // From 0 to 1; raises for others.
  void toneDecFactor(double toneDecFactorA) override;
  using eim_BackgrSuppr::toneDecFactor;

  // The corners may come in both directions. Fewer than three keep the image as
  // it is. Where two sides of a polygon face each other, as in a deep U, each
  // fades what is behind the other, too. In place, only byte images are
  // possible.
  void suppress(eim_Image& imageA,
                const ets_IntPolygon& polygonA) const override;
  void suppress(const eim_Image& srcImageA, const ets_IntPolygon& polygonA,
                eim_Image& dstImageA) const override;
  void suppress(eim_Image& imageA, int32 widthA) const override;
  void suppress(const eim_Image& srcImageA, int32 widthA,
                eim_Image& dstImageA) const override;
  void suppress(eim_Image& imageA, const ets_IntRect& rectA,
                int32 widthA) const override;
  void suppress(const eim_Image& srcImageA, const ets_IntRect& rectA,
                int32 widthA, eim_Image& dstImageA) const override;

  // Which pixels give the tone around a polygon.
  eim_PixelAvgType pixelAvgType = eim_PIXEL_AVG_BACKGROUND;

 private:
  double reach() const;
  int32 sampleDistance(int32 maxA) const;
  void fadeAround(const ets_IntPolygon& polygonA, eim_Image& imageA) const;

  double toneDecFactorE = 0.8;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TONEDOWNBCKSPP_H_
