/*
 * Builds small topologies for tests and benchmarks from a list of positions, with the ids 0, 1, 2
 * and so on in the order of the list.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TEST_TOPOLOGY_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TEST_TOPOLOGY_H_

#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/Topology/Topology.h"

FACE_NAMESPACE_BEGIN

// A topology with the identity as precision of each pair.
inline vtp_Topology makeTopology(
    const std::vector<ets_Float3DVec>& positionsA) {
  vtp_Topology topology;
  int32 i = 0;
  topology.posVec.size(3 * static_cast<int32>(positionsA.size()), false);
  for (const ets_Float3DVec& position : positionsA) {
    topology.posVec[3 * i] = position.x;
    topology.posVec[3 * i + 1] = position.y;
    topology.posVec[3 * i + 2] = position.z;
    topology.idArr.append(i++);
  }
  // By now i is the number of nodes. There are i * (i - 1) / 2 pairs with six values each: 18 for
  // three nodes.
  topology.precVec.size(3 * i * (i - 1), false);
  // The upper triangle, row by row, as precVec stores it.
  constexpr float kIdentity[] = {1, 0, 0, 1, 0, 1};
  for (int32 j = 0; j < topology.precVec.size(); ++j) {
    topology.precVec[j] = kIdentity[j % 6];
  }
  return topology;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TEST_TOPOLOGY_H_
