#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_EIGENSHAPEMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_EIGENSHAPEMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// Makes the shape of a face likely: it becomes the mean shape and what the most
// important variations tell about the difference. The result has all nodes of
// the reference graph, also where the face lacks them.
class vpf_EigenShapeMap
    : public ebs_TmplRecord<vpf_EigenShapeMap, egp_SpatialMap> {
 public:
  FACE_CLASS_ID(vpf_EigenShapeMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph = ", selfA.refGraph);
    visitA("avg =       ", selfA.mean);
    visitA("eigen mat = ", selfA.variations);
    visitA("sub dim =   ", selfA.variationCount);
  }

  // Raises unless shapes have an x and a y for each node.
  void map(const egp_SpatialGraph& inGraphA,
           egp_SpatialGraph& outGraphA) const override;
  using egp_SpatialMap::map;

  egp_SpatialGraph refGraph;
  ets_FloatVec mean;          // x and y of each node of the reference graph.
  ets_FloatMat variations;    // The same in each row, the most important first.
  int32 variationCount = -1;  // How many are used. Below 1, all.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_EIGENSHAPEMAP_H_
