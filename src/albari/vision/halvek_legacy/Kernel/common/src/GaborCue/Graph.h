#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_GRAPH_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_GRAPH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/AbsNetCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/BunchCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Integrator.h"

FACE_NAMESPACE_BEGIN

// A face as the jets of many faces: its cues are an egc_APhBunchCueArr.
class egc_APhBunchGraph
    : public ebs_TmplRecord<egc_APhBunchGraph, evc_CueGraph> {
 public:
  FACE_CLASS_ID(egc_APhBunchGraph)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};

  ebs_ObjectPtr createTrafo(int32 precisionA) const override;
  // Raises for other cues.
  const egc_GaborParam& gaborParam() const;
};

// A face as networks that know its places: its cues are an egc_AbsNetCueArr.
class egc_AbsNetGraph : public ebs_TmplRecord<egc_AbsNetGraph, evc_CueGraph> {
 public:
  FACE_CLASS_ID(egc_AbsNetGraph)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};

  ebs_ObjectPtr createTrafo(int32 precisionA) const override;
  // Raises for other cues.
  const egc_GaborParam& gaborParam() const;
};

// A network that has learnt how to put the similarities of nodes together.
class egc_NetIntegrator
    : public ebs_TmplRecord<egc_NetIntegrator, evc_Integrator> {
 public:
  FACE_CLASS_ID(egc_NetIntegrator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("net ref = ", selfA.netRef);
  }

  // Takes a network, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  void free() override { netRef.ptr.release(); }

  // Raises without a network.
  float integrate(const ebs_FloatArr& simArrA) const override {
    return netRef.object<enn_Net>().activity(simArrA);
  }

  ebs_ObjectRef netRef;  // An enn_Net.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_GRAPH_H_
