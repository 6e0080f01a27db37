/*
 * Answers -1 for any buffer and slice unless a derived node overrides it.
 */
#include "korvane/compiler/representation/ipu_node.h"

namespace korvane {

int32_t IpuNode::LineBufferOf(const PipelineBuffer&, int32_t) const {
  return -1;
}

}  // namespace korvane
