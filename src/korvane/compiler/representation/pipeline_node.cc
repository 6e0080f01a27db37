/*
 * Gives checked access to the places of a node's slices: an id outside 0 to num_mapped_slices() -
 * 1 ends the process, so slices must be resized before they are placed.
 */
#include "korvane/compiler/representation/pipeline_node.h"

#include "base/check.h"

namespace korvane {

IpuNode* PipelineNode::GetMappedIpuNode(int32_t slice_id) const {
  CHECK(slice_id >= 0 && slice_id < num_mapped_slices()) << name_;
  return ipu_nodes_[static_cast<size_t>(slice_id)];
}

void PipelineNode::SetMappedIpuNode(IpuNode* ipu_node, int32_t slice_id) {
  CHECK(slice_id >= 0 && slice_id < num_mapped_slices()) << name_;
  ipu_nodes_[static_cast<size_t>(slice_id)] = ipu_node;
}

std::ostream& operator<<(std::ostream& stream, const PipelineNode& node) {
  return stream << node.ToString();
}

}  // namespace korvane
