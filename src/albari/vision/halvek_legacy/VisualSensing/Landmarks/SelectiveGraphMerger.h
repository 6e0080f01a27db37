#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SELECTIVEGRAPHMERGER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SELECTIVEGRAPHMERGER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphMerger.h"

FACE_NAMESPACE_BEGIN

// Takes chosen landmarks from each of two faces. Those chosen from both lie
// between them; the balance is the weight of the second face.
class vlf_SelectiveGraphMerger
    : public ebs_TmplRecord<vlf_SelectiveGraphMerger, egp_GraphMerger> {
 public:
  FACE_CLASS_ID(vlf_SelectiveGraphMerger)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id arr 1 =     ", selfA.idArr1);
    visitA("id arr 2 =     ", selfA.idArr2);
    visitA("mat balance =  ", selfA.matBalance);
    visitA("node balance = ", selfA.nodeBalance);
  }

  // Text may do without any field.
  esm_InStream& read(esm_InStream& inA) override;

  void merge(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A,
             egp_SpatialGraph& outA) const override;
  using egp_GraphMerger::merge;

  ebs_IntArr idArr1;
  ebs_IntArr idArr2;
  float matBalance = 0;
  float nodeBalance = 0.5f;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SELECTIVEGRAPHMERGER_H_
