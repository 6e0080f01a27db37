#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SIVCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SIVCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// A face in parts, all of them cues, all float vectors or all compact ones.
// Parts are compared with their counterparts, as far as both faces have them,
// and count by their weights. The logistic function takes the sum to 0..1.
class vfr_SivCue : public ebs_TmplRecord<vfr_SivCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vfr_SivCue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id =      ", selfA.id);
    visitA("vec arr = ", selfA.parts);
    visitA("thr arr = ", selfA.thresholds);
    visitA("wgt arr = ", selfA.weights);
    visitA("fermi center = ", selfA.fermiCenter);
    visitA("fermi factor = ", selfA.fermiFactor);
    visitA("status arr = ", selfA.status);
  }
  void free() override { *this = vfr_SivCue(); }

  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;
  // Of the parts alone, without weights.
  void simArr(const evc_Cue& cueA, ebs_FloatArr& arrA) const;

  int32 id = 0;  // Only cues with the same one can be compared.
  ebs_ObjectArr parts;
  ebs_FloatArr thresholds;  // For others to use.
  ebs_FloatArr weights;
  float fermiCenter = 0.5f;
  float fermiFactor = 4;
  ebs_FloatArr status;  // For others to use.

 private:
  const vfr_SivCue& comparable(const evc_Cue& cueA,
                               const char* signatureA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SIVCUE_H_
