#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_STDGRAPHMERGER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_STDGRAPHMERGER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphMerger.h"

FACE_NAMESPACE_BEGIN

// Blends two graphs node by node. The balance is the weight of the second one.
class vde_StdGraphMerger
    : public ebs_TmplRecord<vde_StdGraphMerger, egp_GraphMerger> {
 public:
  FACE_CLASS_ID(vde_StdGraphMerger)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("use unmatched 1 = ", selfA.useUnmatched1);
    visitA("use unmatched 2 = ", selfA.useUnmatched2);
    visitA("mat balance =     ", selfA.matBalance);
    visitA("node balance =    ", selfA.nodeBalance);
  }

  // Text may do without any field.
  esm_InStream& read(esm_InStream& inA) override;

  void merge(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A,
             egp_SpatialGraph& outA) const override;
  using egp_GraphMerger::merge;

  bool useUnmatched1 = true;  // Keep nodes that only the first graph has.
  bool useUnmatched2 = false;
  float matBalance = 0;
  float nodeBalance = 0.5f;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_STDGRAPHMERGER_H_
