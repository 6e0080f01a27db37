/*
 * Narrows two general graphs to spatial ones and leaves the comparison to egp_sim(), which pairs
 * their nodes by id.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphMetric.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"

FACE_NAMESPACE_BEGIN

float egp_StdGraphMetric::sim(const egp_Graph& graph1A,
                              const egp_Graph& graph2A) const {
  const auto* const graph1 = ebs_cast<egp_SpatialGraph>(graph1A);
  const auto* const graph2 = ebs_cast<egp_SpatialGraph>(graph2A);
  // A failed cast gives null. One graph of another class is enough to raise, so egp_sim() gets two
  // spatial graphs or is not called.
  if (graph1 == nullptr || graph2 == nullptr) {
    throw ert_Error(
        "float egp_StdGraphMetric::sim( const egp_Graph& graph1A, const "
        "egp_Graph& graph2A ) const:\nboth graphs must be egp_SpatialGraph");
  }
  return egp_sim(*graph1, *graph2);
}

FACE_NAMESPACE_END
