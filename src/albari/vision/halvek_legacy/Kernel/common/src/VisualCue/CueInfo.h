#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEINFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEINFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// What a clusterer is told about a cue, and what it finds out. Clusters count
// from 1, 0 means none.
class evc_CueInfo : public ebs_TmplRecord<evc_CueInfo> {
 public:
  FACE_CLASS_ID(evc_CueInfo)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("in cluster id =     ", selfA.inClusterId);
    visitA("in repel id =       ", selfA.inRepelId);
    visitA("in attract id =     ", selfA.inAttractId);
    visitA("out cluster id =    ", selfA.outClusterId);
    visitA("out confidence =    ", selfA.outConfidence);
  }

  const evc_Cue* cue = nullptr;  // Not owned, and not in files.
  int64 inClusterId = 0;         // Where it belongs already.
  int64 inRepelId = 0;           // Groups that keep away from it,
  int64 inAttractId = 0;         // and that it should join.
  int64 outClusterId = 0;
  float outConfidence = 0;
};

// For all cues, in their order.
class evc_CueInfoArr : public ebs_TmplArrObj<evc_CueInfoArr, evc_CueInfo> {
 public:
  FACE_CLASS_ID(evc_CueInfoArr)
  using ebs_TmplArrObj::operator=;

  evc_CueInfoArr() = default;
  // Integer arrays count clusters from 0, and have -1 for none.
  evc_CueInfoArr(const ebs_ObjectCollection& cueArrA, const ebs_IntArr& idArrA);

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  // These raise unless there are as many infos.
  void convertCuePtrFrom(const ebs_ObjectCollection& cueArrA);
  void convertInClusterIdFrom(const ebs_IntArr& idArrA);
  void convertOutClusterIdTo(ebs_IntArr& idArrA) const;

  // How many cues have found a cluster that had none.
  int32 assignedCount() const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEINFO_H_
