#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_EIGENSHAPEMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_EIGENSHAPEMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// What is known of the shapes of faces. It makes others likely: they become the
// mean shape and what the most important variations tell about the difference.
struct vop_EigenShapes {
  // Into the reference graph's nodes, also those that the face lacks. Raises
  // unless shapes have an x and a y for each.
  void mapShape(const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA,
                const char* classNameA) const;
  // Older files hold them in a set. There all variations are used.
  void assign(const ebs_ObjectSet& setA);

  egp_SpatialGraph refGraph;
  ets_FloatVec mean;          // x and y of each node of the reference graph.
  ets_FloatMat variations;    // The same in each row, the most important first.
  int32 variationCount = -1;  // How many are used. Below 1, all.
};

// Files name two classes that do this.
template <typename Self>
class vop_TmplEigenShapeMap : public ebs_TmplRecord<Self, egp_SpatialMap>,
                              public vop_EigenShapes {
 public:
  template <typename Map, typename Visitor>
  static void forFields(Map& mapA, const Visitor& visitA) {
    visitA("ref graph = ", mapA.refGraph);
    visitA("avg =       ", mapA.mean);
    visitA("eigen mat = ", mapA.variations);
    visitA("sub dim =   ", mapA.variationCount);
  }

  void map(const egp_SpatialGraph& inGraphA,
           egp_SpatialGraph& outGraphA) const override {
    mapShape(inGraphA, outGraphA, Self::staticClassId().name);
  }
  using egp_SpatialMap::map;
};

class vop_EigenShapeMap : public vop_TmplEigenShapeMap<vop_EigenShapeMap> {
 public:
  FACE_CLASS_ID(vop_EigenShapeMap)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_EIGENSHAPEMAP_H_
