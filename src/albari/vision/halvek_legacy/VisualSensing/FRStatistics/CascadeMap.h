#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_CASCADEMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_CASCADEMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Asks one scalar map after the other, until one gives less than its threshold.
// Vectors that pass all of them get half of what they were above the thresholds
// on average, or 1 if there are none. The others get less than 0, and the less
// the sooner they fail.
class vfs_CascadeMap : public ebs_TmplRecord<vfs_CascadeMap, ets_ScalarMap> {
 public:
  FACE_CLASS_ID(vfs_CascadeMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("map arr = ", selfA.mapArr);
    visitA("thr arr = ", selfA.thrArr);
  }

  float map(const ets_FloatVec& inVecA) const override;

  ebs_ObjectArr mapArr;
  ebs_FloatArr thrArr;
};

// Looks the answer up in an image, whose pixels are 256ths. The products with
// two vectors tell the place: from 1 below the offset at the left or top border
// to 1 above it at the other.
class vfs_Hist2DScalarMap
    : public ebs_TmplRecord<vfs_Hist2DScalarMap, ets_ScalarMap> {
 public:
  FACE_CLASS_ID(vfs_Hist2DScalarMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vx =         ", selfA.vx);
    visitA("vy =         ", selfA.vy);
    visitA("tx =         ", selfA.tx);
    visitA("ty =         ", selfA.ty);
    visitA("conf image = ", selfA.confImage);
  }

  float map(const ets_FloatVec& inVecA) const override;

  ets_FloatVec vx;
  ets_FloatVec vy;
  float tx = 0;
  float ty = 0;
  eim_ByteImage confImage;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_CASCADEMAP_H_
