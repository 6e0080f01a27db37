#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHOPERATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHOPERATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Changes a face, in place or on the way into another graph. The two forms call
// each other: a derived class provides one of them, and has
//
//   using egp_GraphOperator::process;
class egp_GraphOperator : public ebs_TmplInterface<egp_GraphOperator> {
 public:
  FACE_CLASS_ID(egp_GraphOperator)

  virtual void process(egp_SpatialGraph& graphA) const;
  virtual void process(const egp_SpatialGraph& inA,
                       egp_SpatialGraph& outA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHOPERATOR_H_
