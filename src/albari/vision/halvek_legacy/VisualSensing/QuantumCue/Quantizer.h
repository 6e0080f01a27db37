#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_QUANTIZER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_QUANTIZER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Cue.h"

FACE_NAMESPACE_BEGIN

// Puts features into a few bits each. A value tells how many of its thresholds
// a feature reaches. Training places them so that all values are as frequent.
class vqc_Quantizer : public ebs_TmplRecord<vqc_Quantizer> {
 public:
  FACE_CLASS_ID(vqc_Quantizer)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec map = ", selfA.vecMap);
    visitA("qtm exp = ", selfA.bits);
    visitA("idx arr = ", selfA.indices);
    visitA("thr arr = ", selfA.thresholds);
  }

  // Raises if the vector is too short. An empty one gives a cue of zeros.
  void map(const ets_FloatVec& fVecA, vqc_Cue& cueA) const;

  ebs_ObjectRef vecMap;  // An ets_VectorMap to begin with, if there is one.
  int32 bits = 0;        // Of a value.
  ebs_IntArr indices;    // Of the feature that each value tells of.
  // 2^bits - 1 for each value, ascending.
  ebs_FloatArr thresholds;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_QUANTIZER_H_
