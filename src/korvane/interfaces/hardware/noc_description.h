#ifndef KORVANE_INTERFACES_HARDWARE_NOC_DESCRIPTION_H_
#define KORVANE_INTERFACES_HARDWARE_NOC_DESCRIPTION_H_

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

namespace common::hardware {

// The network moves blocks of pixels.
constexpr int32_t kNocDataBlockWidth = 4;
constexpr int32_t kNocDataBlockHeight = 4;

// The network between an image processor's units, and how far they are apart.
// The DMA unit sits at node 0, stencil processor k (from 1 on) and line-buffer
// pool k (from 0 on) at node k. Ids must be those of nodes.
class NocDescription {
 public:
  static constexpr int32_t kFirstStpId = 1;

  explicit NocDescription(int32_t num_noc_nodes)
      : num_noc_nodes_(num_noc_nodes) {}
  virtual ~NocDescription() = default;
  virtual std::unique_ptr<NocDescription> Clone() const = 0;

  int32_t num_noc_nodes() const { return num_noc_nodes_; }

  // In hops, of which entering the pool is one. The same both ways.
  int32_t GetStpToLbpDistance(int32_t stp_id, int32_t lbp_id) const;
  int32_t GetLbpToStpDistance(int32_t lbp_id, int32_t stp_id) const {
    return GetStpToLbpDistance(stp_id, lbp_id);
  }
  int32_t GetDmaToLbpDistance(int32_t dma_id, int32_t lbp_id) const;
  int32_t GetLbpToDmaDistance(int32_t lbp_id, int32_t dma_id) const {
    return GetDmaToLbpDistance(dma_id, lbp_id);
  }
  // Between two nodes.
  virtual int32_t GetNocDistance(int32_t noc1, int32_t noc2) const = 0;

  // The links, from node to node, that a transfer crosses.
  virtual std::vector<std::pair<int32_t, int32_t>> GetNocPath(
      int32_t noc1, int32_t noc2) const = 0;

  // The first pool of a line buffer that is spread over `num_slices`
  // neighbouring ones out of `num_storage_nodes`, as near to the wanted pool as
  // the network allows.
  virtual int32_t GetBasePoolId(int32_t base_pool_id, int32_t num_slices,
                                int32_t num_storage_nodes) const = 0;

 protected:
  void CheckNodes(int32_t noc1, int32_t noc2) const;

 private:
  int32_t num_noc_nodes_;
};

// A ring that runs from the DMA unit up through the odd nodes and back through
// the even ones, and is used both ways.
class BidirRingNocDescription : public NocDescription {
 public:
  using NocDescription::NocDescription;
  std::unique_ptr<NocDescription> Clone() const override;

  int32_t GetNocDistance(int32_t noc1, int32_t noc2) const override;
  // The shorter way round; clockwise if both are as long.
  std::vector<std::pair<int32_t, int32_t>> GetNocPath(
      int32_t noc1, int32_t noc2) const override;
  // Line buffers cannot be spread.
  int32_t GetBasePoolId(int32_t base_pool_id, int32_t num_slices,
                        int32_t num_storage_nodes) const override;

  // All nodes as they follow each other, and the first again.
  std::vector<int32_t> GetClockwiseIds() const;

 private:
  // Places count clockwise from the DMA unit, and go on behind it.
  int32_t GetPlace(int32_t node) const;
  int32_t GetNodeAt(int32_t place) const;
  int32_t GetClockwiseDistance(int32_t noc1, int32_t noc2) const;
};

// Two rows, one of odd and one of even nodes, that are linked in every column.
// The DMA unit stands before both.
class WideMeshNocDescription : public NocDescription {
 public:
  using NocDescription::NocDescription;
  std::unique_ptr<NocDescription> Clone() const override;

  int32_t GetNocDistance(int32_t noc1, int32_t noc2) const override;
  // Not known: ends the process.
  std::vector<std::pair<int32_t, int32_t>> GetNocPath(
      int32_t noc1, int32_t noc2) const override;
  int32_t GetBasePoolId(int32_t base_pool_id, int32_t num_slices,
                        int32_t num_storage_nodes) const override;
};

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_NOC_DESCRIPTION_H_
