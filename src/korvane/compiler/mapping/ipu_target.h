#ifndef KORVANE_COMPILER_MAPPING_IPU_TARGET_H_
#define KORVANE_COMPILER_MAPPING_IPU_TARGET_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "korvane/compiler/mapping/dma_node.h"
#include "korvane/compiler/mapping/storage_node.h"
#include "korvane/compiler/mapping/target_node.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane {
class PipelineStage;
}  // namespace korvane

namespace korvane::mapping {

// The units that a device may use, by their ids.
struct IpuResources {
  std::vector<int32_t> stencil_processors;
  std::vector<int32_t> line_buffer_pools;
  std::vector<int32_t> dma_channels;       // From and to memory.
  std::vector<int32_t> mipi_dma_channels;  // From and to cameras.
};

// The image processor as those who map pipelines see it: nodes for its stencil
// processors, line-buffer pools and DMA unit, and how far they are apart. A
// device has one as long as it lives, and maps its pipelines one by one.
class IpuTarget {
 public:
  // The resources must be units of that image processor.
  static std::unique_ptr<IpuTarget> Create(
      const common::hardware::IpuDescription& ipu,
      const IpuResources& resources);

  IpuTarget(const IpuTarget&) = delete;
  IpuTarget& operator=(const IpuTarget&) = delete;

  const common::hardware::IpuDescription& description() const { return ipu_; }

  // In the order of the resources.
  const std::vector<std::unique_ptr<ComputeNode>>& compute_nodes() const {
    return compute_nodes_;
  }
  const std::vector<std::unique_ptr<StorageNode>>& storage_nodes() const {
    return storage_nodes_;
  }
  DmaNode* dma_node() const { return dma_node_.get(); }
  // All of them: the DMA node comes last.
  std::vector<TargetNode*> nodes() const;
  // Pools are connected with every other node, both ways.
  const std::vector<std::unique_ptr<IpuConnection>>& connections() const {
    return connections_;
  }

  // Null if the device has no such unit.
  ComputeNode* FindComputeNode(int32_t stp_id) const;
  StorageNode* FindStorageNode(int32_t lbp_id) const;

  // The pool next to a node that isn't one, or to the node of a mapped stage.
  // Null if the device does not have that pool.
  StorageNode* GetPairedStorageNode(const IpuNode& node) const;
  StorageNode* GetPairedStorageNode(const PipelineStage& stage) const;

  // 0 only from a node to itself.
  int32_t Distance(const IpuNode& a, const IpuNode& b) const;

  void ClearMapping();
  // Fails if more was given out than the nodes have.
  util::Status VerifyAllocation() const;

  std::string ToString() const;
  std::string AllocationToString() const;

 private:
  explicit IpuTarget(const common::hardware::IpuDescription& ipu) : ipu_(ipu) {}

  void Connect(TargetNode* producer, TargetNode* consumer, int32_t distance);

  const common::hardware::IpuDescription ipu_;
  std::vector<std::unique_ptr<ComputeNode>> compute_nodes_;
  std::vector<std::unique_ptr<StorageNode>> storage_nodes_;
  std::unique_ptr<DmaNode> dma_node_;
  std::vector<std::unique_ptr<IpuConnection>> connections_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_IPU_TARGET_H_
