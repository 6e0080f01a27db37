#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FOURIER32IMGVECMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FOURIER32IMGVECMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageVecMap.h"

FACE_NAMESPACE_BEGIN

// Describes the texture of a patch of 32 x 32 bytes, as vop_Fd2AbsVecMap does
// that of others, in whole numbers.
class vop_Fourier32ImgVecMap
    : public ebs_TmplRecord<vop_Fourier32ImgVecMap, eim_ImageVecMap> {
 public:
  FACE_CLASS_ID(vop_Fourier32ImgVecMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("f min = ", selfA.fMin);
    visitA("f max = ", selfA.fMax);
    visitA("normalize = ", selfA.normalize);
  }
  eim_ImageVecMap& operator=(const eim_ImageVecMap& mapA) override {
    copy(mapA);
    return *this;
  }
  // The catalogue calls it a map of vectors, so its base would not know it.
  bool operator==(const ebs_Object& objectA) const override {
    return ebs_cast<vop_Fourier32ImgVecMap>(objectA) != nullptr;
  }
  // Text may do without the last field.
  esm_InStream& read(esm_InStream& inA) override;

  void map(const eim_Image& imageA, ets_FloatVec& vecA) const override;
  using eim_ImageVecMap::map;

  // In radians per pixel, up to pi. Those in one row of the patch never count.
  float fMin = 0;
  float fMax = 0;
  bool normalize = true;  // To length 1.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FOURIER32IMGVECMAP_H_
