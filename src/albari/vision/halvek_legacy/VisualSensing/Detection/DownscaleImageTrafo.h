#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DOWNSCALEIMAGETRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DOWNSCALEIMAGETRAFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"

FACE_NAMESPACE_BEGIN

// Cuts a region out and shrinks it by a whole factor: each pixel becomes the
// mean of a block. What fills no block at the right and the bottom is lost.
class vde_DownscaleImageTrafo
    : public ebs_TmplRecord<vde_DownscaleImageTrafo, vde_ImageTrafo> {
 public:
  FACE_CLASS_ID(vde_DownscaleImageTrafo)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("region = ", selfA.region);
    visitA("factor = ", selfA.factor);
  }

  vde_DownscaleImageTrafo() = default;
  vde_DownscaleImageTrafo(const ets_IntRect& regionA, int32 factorA)
      : region(regionA), factor(factorA) {}

  // From grey to grey and from RGB to RGB.
  bool accepts(const ebs_ClassId& inClassA,
               const ebs_ClassId& outClassA) const override;
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA) const override;
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
               eim_Image& outImageA,
               egp_SpatialGraph& outGraphA) const override;

  ets_IntRect region;  // Without an area the whole image.
  int32 factor = 1;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DOWNSCALEIMAGETRAFO_H_
