/*
 * Keeps a node's lists of mapped stages and buffer slices, and writes them out for logs. Adding a
 * slice changes only the node's list, while clearing also resets the stages and buffers, which it
 * finds through these lists.
 */
#include "korvane/compiler/mapping/target_node.h"

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/base/ipu_memory.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {

void TargetNode::AddMappedSlice(PipelineBuffer* buffer, int32_t slice_id) {
  // Slice ids count from 0, so a buffer needs its number of slices before it is mapped.
  CHECK_LT(slice_id, buffer->num_slices());
  mapped_slices_.push_back({buffer, slice_id});
}

// The lists are emptied last, since nothing else here tells which stages and buffers to reset. A
// buffer is reset slice by slice, as its other slices may lie elsewhere.
void TargetNode::ClearMapping() {
  for (PipelineStage* const stage : mapped_stages_) {
    stage->SetMappedIpuNode(nullptr);
  }
  for (const BufferSlice& slice : mapped_slices_) {
    slice.buffer->SetMappedIpuNode(nullptr, slice.slice_id);
  }
  mapped_stages_.clear();
  mapped_slices_.clear();
}

std::string TargetNode::ToString() const {
  base::TextStream text;
  text << *this << "\n";
  if (type() == common::hardware::LBP_NODE) {
    text << "  Mapped Buffers: ( " << mapped_slices_.size() << " entries)\n";
    for (const BufferSlice& slice : mapped_slices_) {
      text << "    " << *slice.buffer << "[" << slice.slice_id << "]\n";
    }
  } else {
    text << "  Mapped Stages: ( " << mapped_stages_.size() << " entries)\n";
    for (const PipelineStage* const stage : mapped_stages_) {
      text << "    " << *stage << "\n";
    }
  }
  text << "\n";
  return text.str();
}

std::string ComputeNode::AllocationToString() const {
  return "Compute node " + std::to_string(id()) + ":\n";
}

std::ostream& operator<<(std::ostream& stream, const TargetNode& node) {
  return stream << common::hardware::IpuNodeIdentifier{node.type(), node.id()};
}

}  // namespace korvane::mapping
