#ifndef KORVANE_COMPILER_MAPPING_TARGET_NODE_H_
#define KORVANE_COMPILER_MAPPING_TARGET_NODE_H_

#include <cstdint>
#include <ostream>
#include <string>
#include <vector>

#include "korvane/compiler/representation/ipu_node.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane {
class PipelineBuffer;
class PipelineStage;
}  // namespace korvane

namespace korvane::mapping {

class TargetNode;

// A way for pixels through the network.
struct IpuConnection {
  TargetNode* producer;
  TargetNode* consumer;
  int32_t distance;
};

// The part of a buffer that lies in one line-buffer pool.
struct BufferSlice {
  PipelineBuffer* buffer;
  int32_t slice_id;
};

// A part of an IpuTarget that pipelines are mapped to. It remembers what is
// mapped there, in that order. Whoever maps something tells both sides:
//
//   stage->SetMappedIpuNode(node);
//   node->AddMappedStage(stage);
//
// Stages and buffers must live until the mapping is cleared.
class TargetNode : public IpuNode {
 public:
  using IpuNode::IpuNode;

  // Connections that end and start here.
  const std::vector<const IpuConnection*>& inputs() const { return inputs_; }
  const std::vector<const IpuConnection*>& outputs() const { return outputs_; }
  void AddInput(const IpuConnection* connection) {
    inputs_.push_back(connection);
  }
  void AddOutput(const IpuConnection* connection) {
    outputs_.push_back(connection);
  }

  const std::vector<PipelineStage*>& mapped_stages() const {
    return mapped_stages_;
  }
  const std::vector<BufferSlice>& mapped_slices() const {
    return mapped_slices_;
  }
  void AddMappedStage(PipelineStage* stage) { mapped_stages_.push_back(stage); }
  void AddMappedSlice(PipelineBuffer* buffer, int32_t slice_id);
  // On both sides.
  virtual void ClearMapping();

  // Whether it can work on a buffer that is spread over several pools.
  virtual bool IsLbpSpanningSupported() const { return false; }

  // Fails if more was given out than the node has.
  virtual util::Status VerifyAllocation() const { return util::OkStatus(); }

  // For logs: what is mapped there, and what it has got.
  virtual std::string ToString() const;
  virtual std::string AllocationToString() const = 0;

 protected:
  std::vector<BufferSlice>& mutable_mapped_slices() { return mapped_slices_; }

 private:
  std::vector<const IpuConnection*> inputs_;
  std::vector<const IpuConnection*> outputs_;
  std::vector<PipelineStage*> mapped_stages_;
  std::vector<BufferSlice> mapped_slices_;
};

// "stp3"
std::ostream& operator<<(std::ostream& stream, const TargetNode& node);

// A stencil processor, which runs the programs of stages.
class ComputeNode final : public TargetNode {
 public:
  ComputeNode(int32_t stp_id,
              const common::hardware::StencilProcessorDescription& stp)
      : TargetNode(common::hardware::STP_NODE, stp_id, stp_id),
        is_lbp_spanning_supported_(stp.lbp_spanning_supported) {}

  bool IsLbpSpanningSupported() const override {
    return is_lbp_spanning_supported_;
  }
  std::string AllocationToString() const override;

 private:
  const bool is_lbp_spanning_supported_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_TARGET_NODE_H_
