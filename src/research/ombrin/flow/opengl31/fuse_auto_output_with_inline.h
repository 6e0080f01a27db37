#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_FUSE_AUTO_OUTPUT_WITH_INLINE_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_FUSE_AUTO_OUTPUT_WITH_INLINE_H_

#include <cstddef>
#include <cstdint>
#include <vector>

#include "research/ombrin/flow/graph_transformer.h"

namespace research::ombrin::flow::opengl {

// Lets one shader do the work of two nodes if the second one changes each
// element on its own: the result stays in value_0 instead of going through
// memory. The nodes' attributes are CompiledNodeAttributes.
class FuseAutoOutputWithInline : public SequenceTransformation {
 public:
  // No shader gets more than `max_objects` buffers and textures by this.
  explicit FuseAutoOutputWithInline(size_t max_objects = SIZE_MAX)
      : max_objects_(max_objects) {}

  int32_t SequenceLength() const override { return 2; }
  TransformResult ApplyToNodesSequence(const std::vector<Node*>& sequence,
                                       Model* graph) override;

 private:
  const size_t max_objects_;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_FUSE_AUTO_OUTPUT_WITH_INLINE_H_
