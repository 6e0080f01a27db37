/*
 * Sets the distance between nodes of the same index against how far the nodes spread about their
 * own centers. The result is radius / (radius + distance), which does not change when both graphs
 * are scaled alike.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GraphSim.h"

#include <algorithm>
#include <cmath>

FACE_NAMESPACE_BEGIN

float vtr_plainSim(const egp_SpatialGraph& graph1A,
                   const egp_SpatialGraph& graph2A) {
  if (graph1A.nodeCount() != graph2A.nodeCount()) {
    throw ert_Error("%s:\ngraphs differ in size",
                    "float vtr_plainSim( const egp_SpatialGraph& g1A, const "
                    "egp_SpatialGraph& g2A )");
  }
  const ets_Float2DVec center1(graph1A.center());
  const ets_Float2DVec center2(graph2A.center());
  double spread1 = 0;
  double spread2 = 0;
  double distance = 0;
  for (int32 i = 0; i < graph1A.nodeCount(); ++i) {
    const ets_Float2DVec node1(graph1A.position(i));
    const ets_Float2DVec node2(graph2A.position(i));
    spread1 += (node1 - center1).norm2();
    spread2 += (node2 - center2).norm2();
    distance += (node1 - node2).norm2();
  }
  // The smaller spread counts, so a large graph cannot hide its distance from a small one. Nodes
  // at 0 and 10 against 5 and 15 give a radius and a distance of sqrt(50) each, hence 0.5.
  const double radius = std::sqrt(std::min(spread1, spread2));
  const double sum = radius + std::sqrt(distance);
  // A graph whose nodes all lie in one point has no radius and gets 0, even against itself. The
  // test keeps 0 / 0 out.
  return sum > 0 ? static_cast<float>(radius / sum) : 0;
}

FACE_NAMESPACE_END
