#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_SPECS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_SPECS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PoseRange.h"

FACE_NAMESPACE_BEGIN

// What the channels of the images are that a feature was trained with. Text may
// have the names "vcf_YRGB" and "vcf_YUV0", too.
struct vcf_ColorFormat {
  enum Number : int32 { YRGB = 0, YUV0 = 1, NONE = 1000 };

  esm_OutStream& write(esm_OutStream& outA) const { return outA << number; }
  esm_InStream& read(esm_InStream& inA);

  int32 number = NONE;
};

// Which faces a feature was made for.
class vcf_Specs : public ebs_TmplRecord<vcf_Specs>, public vbs_PoseRange {
 public:
  FACE_CLASS_ID(vcf_Specs)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    vbs_PoseRange::forFields(selfA, visitA);
    visitA("color format = ", selfA.colorFormat);
  }

  vcf_ColorFormat colorFormat;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_SPECS_H_
