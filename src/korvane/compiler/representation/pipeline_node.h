#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_NODE_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_NODE_H_

#include <cstddef>
#include <cstdint>
#include <ostream>
#include <string>
#include <utility>
#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/compiler/representation/ipu_node.h"

namespace korvane {

// What the stages and buffers of a pipeline have in common: a part of the image
// and a place on the image processor. Whoever takes a node out of its pipeline
// disconnects it first.
class PipelineNode {
 public:
  PipelineNode(const PipelineNode&) = delete;
  PipelineNode& operator=(const PipelineNode&) = delete;
  virtual ~PipelineNode() = default;

  const std::string& name() const { return name_; }  // "stage7", "buffer2"
  // For logs, in one line.
  virtual std::string ToString() const = 0;

  const base::ImageRegion& image_region() const { return image_region_; }
  void set_image_region(const base::ImageRegion& region) {
    image_region_ = region;
  }

  // Whether there are several nodes for parts of what was one.
  bool is_cloned() const { return is_cloned_; }
  void set_is_cloned(bool is_cloned) { is_cloned_ = is_cloned; }

  // A buffer has a node for each of its slices, a stage just one.
  int32_t num_mapped_slices() const {
    return static_cast<int32_t>(ipu_nodes_.size());
  }
  IpuNode* GetMappedIpuNode(int32_t slice_id = 0) const;
  bool HasMappedIpuNode(int32_t slice_id = 0) const {
    return GetMappedIpuNode(slice_id) != nullptr;
  }
  // Null takes it away.
  void SetMappedIpuNode(IpuNode* ipu_node, int32_t slice_id = 0);

 protected:
  explicit PipelineNode(std::string name) : name_(std::move(name)) {}

  void ResizeMappedIpuNodes(int32_t num_slices) {
    ipu_nodes_.resize(static_cast<size_t>(num_slices));
  }

 private:
  const std::string name_;
  base::ImageRegion image_region_;
  bool is_cloned_ = false;
  std::vector<IpuNode*> ipu_nodes_ = {nullptr};
};

std::ostream& operator<<(std::ostream& stream, const PipelineNode& node);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_NODE_H_
