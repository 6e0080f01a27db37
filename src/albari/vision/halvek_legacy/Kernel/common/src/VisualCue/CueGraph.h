#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEGRAPH_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEGRAPH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueImage.h"

FACE_NAMESPACE_BEGIN

// A face as a graph with a cue for each node. Relators find it in cue images:
// see GraphImageRelator.h.
class evc_CueGraph : public ebs_TmplRecord<evc_CueGraph, evc_Cue> {
 public:
  FACE_CLASS_ID(evc_CueGraph)
  static constexpr ebs_RecordTraits kRecord{102, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("spatial tag = ", selfA.spatialTag, 101);
    visitA("cluster ref = ", selfA.clusterRef);
    visitA("cue collection ref = ", selfA.cueCollectionRef);
    visitA("integrator ref = ", selfA.integratorRef, 102);
    visitA("id arr = ", selfA.idArr);
    visitA("group bit field arr =  ", selfA.groupBitFieldArr);
    visitA("connection arr = ", selfA.connectionArr);
    visitA("cue image width = ", selfA.cueImageWidth);
    visitA("cue image height = ", selfA.cueImageHeight);
  }

  // By positions, cues, ids, groups and connections.
  bool operator==(const ebs_Object& objectA) const override;
  void collectivate() override;
  void free() override;

  // For cues at pixels: only graphs that know their cues have the choice.
  ebs_ObjectPtr createTrafo(int32) const override {
    return cues().createTrafo(0);
  }

  // These raise if there are none.
  ege_Cluster2D positions() const;
  const evc_CueCollection& cues() const {
    return cueCollectionRef.object<evc_CueCollection>();
  }

  ebs_String spatialTag;
  ebs_ObjectRef clusterRef;  // In the plane or in space.
  ebs_ObjectRef cueCollectionRef;
  ebs_ObjectRef integratorRef;  // An evc_Integrator, or none.
  ebs_IntArr idArr;
  ebs_IntArr groupBitFieldArr;
  ebs_IntArr connectionArr;
  // Of the image that the positions are in.
  int32 cueImageWidth = 0;
  int32 cueImageHeight = 0;
};

// Shares a cue graph with other pointers.
using evc_CueGraphPtr = ert_TmplPtr<evc_CueGraph>;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEGRAPH_H_
