#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_INSERTNODESGRAPHOP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_INSERTNODESGRAPHOP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphOperator.h"

FACE_NAMESPACE_BEGIN

// Gives a face more nodes, or moves those that it has, to places that others
// tell. In between two eyes:
//
//   vop_InsertNodesGraphOp 1.00
//   { node param = ebs_ObjectISet 1.00 interpret
//     { 100 = \ ebs_ObjectISet 1.00 interpret { 0 = 0.5 1 = 0.5 } } }
class vop_InsertNodesGraphOp
    : public ebs_TmplRecord<vop_InsertNodesGraphOp, egp_GraphOperator> {
 public:
  FACE_CLASS_ID(vop_InsertNodesGraphOp)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("node param = ", selfA.nodeParam);
  }

  // Later nodes may use earlier ones. Raises if a node is missing that tells
  // the place.
  void process(egp_SpatialGraph& graphA) const override;
  using egp_GraphOperator::process;

  // Under the id of each node, an ebs_ObjectISet with the weight of others
  // under theirs.
  ebs_ObjectISet nodeParam;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_INSERTNODESGRAPHOP_H_
