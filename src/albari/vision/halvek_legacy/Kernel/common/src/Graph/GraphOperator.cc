/*
 * Makes each form of process() out of the other, so a class that overrides neither would recurse
 * without end.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphOperator.h"

FACE_NAMESPACE_BEGIN

void egp_GraphOperator::process(egp_SpatialGraph& graphA) const {
  // A separate output, so that the other form does not get one graph as both input and output.
  egp_SpatialGraph out;
  process(graphA, out);
  graphA = out;
}

void egp_GraphOperator::process(const egp_SpatialGraph& inA,
                                egp_SpatialGraph& outA) const {
  outA = inA;
  process(outA);
}

FACE_NAMESPACE_END
