/*
 * Models the part of an IPU that a pipeline may use as a graph of compute nodes, storage nodes and
 * one DMA node. Create() makes the nodes from the given resources and then links storage with the
 * others in both directions, each link with its distance. Later calls look up nodes, measure
 * distances, or pass a request on to all nodes in turn. The target owns nodes and links, so the
 * plain pointers it hands out are good for as long as it lives.
 */
#include "korvane/compiler/mapping/ipu_target.h"

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

template <typename Node>
Node* FindNode(const std::vector<std::unique_ptr<Node>>& nodes, int32_t id) {
  // A negative id is an error of the caller, whereas an unknown one gives null.
  CHECK_GE(id, 0);
  for (const std::unique_ptr<Node>& node : nodes) {
    if (node->id() == id) return node.get();
  }
  return nullptr;
}

}  // namespace

std::unique_ptr<IpuTarget> IpuTarget::Create(
    const common::hardware::IpuDescription& ipu,
    const IpuResources& resources) {
  std::unique_ptr<IpuTarget> target(new IpuTarget(ipu));
  for (const int32_t id : resources.stencil_processors) {
    target->compute_nodes_.push_back(
        std::make_unique<ComputeNode>(id, ipu.stp_desc));
  }
  for (const int32_t id : resources.line_buffer_pools) {
    target->storage_nodes_.push_back(
        std::make_unique<StorageNode>(id, ipu.lbp_desc));
  }
  target->dma_node_ = std::make_unique<DmaNode>(ipu.dma_desc, ipu.mipi_desc,
                                                resources.dma_channels,
                                                resources.mipi_dma_channels);

  // All nodes must exist by now. Compute nodes are not linked to each other or to the DMA node, so
  // data between them goes through storage. Two compute nodes and two pools make 2 * 2 * (2 + 1) =
  // 12 links.
  const common::hardware::NocDescription& noc = *ipu.noc_desc;
  for (const auto& pool : target->storage_nodes_) {
    for (const auto& stp : target->compute_nodes_) {
      target->Connect(stp.get(), pool.get(),
                      noc.GetStpToLbpDistance(stp->id(), pool->id()));
      target->Connect(pool.get(), stp.get(),
                      noc.GetLbpToStpDistance(pool->id(), stp->id()));
    }
    DmaNode* const dma = target->dma_node();
    target->Connect(dma, pool.get(),
                    noc.GetDmaToLbpDistance(dma->id(), pool->id()));
    target->Connect(pool.get(), dma,
                    noc.GetLbpToDmaDistance(pool->id(), dma->id()));
  }
  return target;
}

void IpuTarget::Connect(TargetNode* producer, TargetNode* consumer,
                        int32_t distance) {
  // Each link is allocated on its own, so the pointers kept by both nodes stay good when the list
  // grows.
  connections_.push_back(std::make_unique<IpuConnection>(
      IpuConnection{producer, consumer, distance}));
  producer->AddOutput(connections_.back().get());
  consumer->AddInput(connections_.back().get());
}

// Compute nodes first, then storage, then DMA. Verification and printing follow this order.
std::vector<TargetNode*> IpuTarget::nodes() const {
  std::vector<TargetNode*> nodes;
  for (const auto& node : compute_nodes_) nodes.push_back(node.get());
  for (const auto& node : storage_nodes_) nodes.push_back(node.get());
  nodes.push_back(dma_node());
  return nodes;
}

ComputeNode* IpuTarget::FindComputeNode(int32_t stp_id) const {
  return FindNode(compute_nodes_, stp_id);
}

StorageNode* IpuTarget::FindStorageNode(int32_t lbp_id) const {
  return FindNode(storage_nodes_, lbp_id);
}

// A pair shares its id: compute node 3 belongs to storage node 3. The result is null if the target
// was created without that pool.
StorageNode* IpuTarget::GetPairedStorageNode(const IpuNode& node) const {
  CHECK(node.type() != common::hardware::LBP_NODE)
      << "Only dma and compute nodes have a paired storage node.";
  return FindStorageNode(node.id());
}

StorageNode* IpuTarget::GetPairedStorageNode(const PipelineStage& stage) const {
  CHECK(stage.HasMappedIpuNode()) << stage;
  return GetPairedStorageNode(*stage.GetMappedIpuNode());
}

int32_t IpuTarget::Distance(const IpuNode& a, const IpuNode& b) const {
  // Nodes are compared by address. Two different ones are one step further apart than the network
  // says, so even a network distance of 0 differs from staying on the same node.
  if (&a == &b) return 0;
  return ipu_.noc_desc->GetNocDistance(a.hardware_number(),
                                       b.hardware_number()) +
         1;
}

void IpuTarget::ClearMapping() {
  for (TargetNode* const node : nodes()) node->ClearMapping();
}

util::Status IpuTarget::VerifyAllocation() const {
  for (const TargetNode* const node : nodes()) {
    // Stops at the first node that fails and returns its status, so later nodes go unchecked.
    RETURN_IF_ERROR(node->VerifyAllocation());
  }
  return util::OkStatus();
}

std::string IpuTarget::AllocationToString() const {
  std::string text;
  for (const TargetNode* const node : nodes()) {
    text += node->AllocationToString();
  }
  return text;
}

std::string IpuTarget::ToString() const {
  base::TextStream text;
  text << "## IPU Target\n** Compute Nodes\n";
  for (const auto& node : compute_nodes_) {
    // Compute and storage nodes with nothing mapped to them are left out to keep the text short;
    // the DMA node is printed in any case.
    if (!node->mapped_stages().empty()) text << node->ToString();
  }
  text << "\n** Storage Nodes \n";
  for (const auto& node : storage_nodes_) {
    if (!node->mapped_slices().empty()) text << node->ToString();
  }
  text << "\n** DMA Nodes\n" << dma_node_->ToString() << "\n";
  return text.str();
}

}  // namespace korvane::mapping
