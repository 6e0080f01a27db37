#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITPARAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITPARAM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// When a pixel counts as bright: if the box around it is brighter, on average,
// than the larger box around that one.
class vbf_BitParam : public ebs_TmplRecord<vbf_BitParam> {
 public:
  FACE_CLASS_ID(vbf_BitParam)
  static constexpr ebs_RecordTraits kRecord{101, ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("outer radius = ", selfA.outerRadius);
    visitA("inner radius = ", selfA.innerRadius);
  }
  // The first version had the outer radius only.
  esm_InStream& read(esm_InStream& inA) override;

  // Raises in the name of the function if the radii make no sense, or the image
  // is no larger than the outer box.
  void requireFits(int32 widthA, int32 heightA, const char* functionA,
                   const char* tooSmallA) const;

  int32 outerRadius = 1;
  int32 innerRadius = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITPARAM_H_
