/*
 * Computes hops, paths and pool choices for two network shapes. The distances to pools check the
 * ids, ask the virtual GetNocDistance for the hops between nodes and add one for entering the
 * pool. The ring turns nodes into places around the circle, so that distances and paths become
 * arithmetic modulo the number of nodes; the mesh counts columns and rows. A failed check ends the
 * process.
 */
#include "korvane/interfaces/hardware/noc_description.h"

#include <algorithm>
#include <cstdlib>

#include "base/check.h"

namespace common::hardware {

int32_t NocDescription::GetStpToLbpDistance(int32_t stp_id,
                                            int32_t lbp_id) const {
  CHECK_GT(num_noc_nodes_, 0);
  CHECK_GE(stp_id, kFirstStpId);
  CHECK_LT(stp_id, num_noc_nodes_);
  // A negative pool id passes here and is stopped by CheckNodes, which both shapes call in
  // GetNocDistance.
  CHECK_LT(lbp_id, num_noc_nodes_);
  return GetNocDistance(stp_id, lbp_id) + 1;
}

int32_t NocDescription::GetDmaToLbpDistance(int32_t dma_id,
                                            int32_t lbp_id) const {
  CHECK_GT(num_noc_nodes_, 0);
  CHECK_EQ(dma_id, 0);
  CHECK_LT(lbp_id, num_noc_nodes_);
  return GetNocDistance(dma_id, lbp_id) + 1;
}

void NocDescription::CheckNodes(int32_t noc1, int32_t noc2) const {
  CHECK((noc1 >= 0) && (noc2 >= 0)) << noc1 << " " << noc2;
  CHECK((noc1 < num_noc_nodes_) && (noc2 < num_noc_nodes_))
      << noc1 << " " << noc2 << " of " << num_noc_nodes_;
}

std::unique_ptr<NocDescription> BidirRingNocDescription::Clone() const {
  return std::make_unique<BidirRingNocDescription>(*this);
}

// Odd nodes count up from place 1, even ones back from the end. In a ring of 9, node 7 is at place
// 4, node 8 at 5 and node 2 at 8. Node 0 gets place 9, not 0, so users must reduce places modulo
// the number of nodes.
int32_t BidirRingNocDescription::GetPlace(int32_t node) const {
  return node % 2 != 0 ? (node + 1) / 2 : num_noc_nodes() - node / 2;
}

int32_t BidirRingNocDescription::GetNodeAt(int32_t place) const {
  // A path can run below 0 by less than one round. Adding a round first matters because % keeps
  // the sign.
  place = (place + num_noc_nodes()) % num_noc_nodes();
  const int32_t odd_node = 2 * place - 1;
  // Place 0 gives -1, which max turns into node 0. In a ring of 9, place 5 would be node 9, which
  // does not exist, so it is counted from the end: 2 * (9 - 5) = 8.
  if (place == 0 || odd_node < num_noc_nodes()) return std::max(odd_node, 0);
  return 2 * (num_noc_nodes() - place);
}

int32_t BidirRingNocDescription::GetClockwiseDistance(int32_t noc1,
                                                      int32_t noc2) const {
  // In a ring of 9, from node 7 to node 1: 1 - 4 + 9 = 6 clockwise, hence a distance of 3 the
  // other way.
  return (GetPlace(noc2) - GetPlace(noc1) + num_noc_nodes()) % num_noc_nodes();
}

int32_t BidirRingNocDescription::GetNocDistance(int32_t noc1,
                                                int32_t noc2) const {
  CheckNodes(noc1, noc2);
  const int32_t clockwise = GetClockwiseDistance(noc1, noc2);
  return std::min(clockwise, num_noc_nodes() - clockwise);
}

std::vector<std::pair<int32_t, int32_t>> BidirRingNocDescription::GetNocPath(
    int32_t noc1, int32_t noc2) const {
  // This also checks both nodes before their places are used. Equal nodes give 0 and so an empty
  // path.
  const int32_t distance = GetNocDistance(noc1, noc2);
  // If both ways are as long, the distance equals the clockwise one, and clockwise wins.
  const int32_t step = distance == GetClockwiseDistance(noc1, noc2) ? 1 : -1;
  std::vector<std::pair<int32_t, int32_t>> path;
  int32_t place = GetPlace(noc1);
  for (int32_t hop = 0; hop < distance; ++hop, place += step) {
    path.emplace_back(GetNodeAt(place), GetNodeAt(place + step));
  }
  return path;
}

int32_t BidirRingNocDescription::GetBasePoolId(
    int32_t base_pool_id, int32_t num_slices,
    int32_t /*num_storage_nodes*/) const {
  CHECK_EQ(num_slices, 1)
      << "Line buffer spanning not supported by NOC (lbp_spanning)";
  return base_pool_id;
}

std::vector<int32_t> BidirRingNocDescription::GetClockwiseIds() const {
  CHECK_GT(num_noc_nodes(), 0);
  std::vector<int32_t> ids;
  // The last place wraps to 0, which closes the round with node 0.
  for (int32_t place = 0; place <= num_noc_nodes(); ++place) {
    ids.push_back(GetNodeAt(place));
  }
  return ids;
}

std::unique_ptr<NocDescription> WideMeshNocDescription::Clone() const {
  return std::make_unique<WideMeshNocDescription>(*this);
}

int32_t WideMeshNocDescription::GetNocDistance(int32_t noc1,
                                               int32_t noc2) const {
  CheckNodes(noc1, noc2);
  // Nodes 1 and 2 are in column 1, nodes 3 and 4 in column 2, node 0 in column 0.
  const int32_t columns = std::abs((noc1 + 1) / 2 - (noc2 + 1) / 2);
  // Node 0 belongs to neither row, so a way from or to it needs no change of row.
  const bool other_row = noc1 != 0 && noc2 != 0 && noc1 % 2 != noc2 % 2;
  return columns + (other_row ? 1 : 0);
}

std::vector<std::pair<int32_t, int32_t>> WideMeshNocDescription::GetNocPath(
    int32_t /*noc1*/, int32_t /*noc2*/) const {
  LOG(FATAL) << "WideMeshNocDescription:GetNocPath() not implemented";
  return {};
}

int32_t WideMeshNocDescription::GetBasePoolId(int32_t base_pool_id,
                                              int32_t num_slices,
                                              int32_t num_storage_nodes) const {
  if (num_slices == 1) return base_pool_id;
  // Moves the start back until the last slice fits. This comes before the step to an odd pool,
  // which only goes further back: pool 13 with 2 slices of 14 becomes 12, then 11.
  base_pool_id = std::min(num_storage_nodes - num_slices, base_pool_id);
  // Behind pool 0, spread buffers start in the row of odd nodes.
  if (base_pool_id > 0 && base_pool_id % 2 == 0) --base_pool_id;
  // Fails if there are more slices than pools, as the start is then negative.
  CHECK_GE(base_pool_id, 0);
  CHECK_LE(base_pool_id + num_slices, num_storage_nodes);
  return base_pool_id;
}

}  // namespace common::hardware
