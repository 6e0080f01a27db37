#ifndef KORVANE_COMPILER_MAPPING_STORAGE_NODE_H_
#define KORVANE_COMPILER_MAPPING_STORAGE_NODE_H_

#include <cstdint>
#include <map>
#include <string>
#include <utility>

#include "korvane/compiler/mapping/target_node.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::mapping {

// A line-buffer pool, in which slices of buffers lie. A mapper asks first, and
// gives out line buffers at the end:
//
//   if (pool->CanMapSlice(*buffer, 0)) pool->AddMappedSlice(buffer, 0);
//   ...
//   pool->AllocateLineBuffers();
//   pool->GetBaseAddress(*buffer, 0);
//
// A buffer with more readers than a line buffer serves takes two of them: one
// with an even number and the next.
class StorageNode final : public TargetNode {
 public:
  StorageNode(int32_t lbp_id,
              const common::hardware::LineBufferPoolDescription& lbp)
      : TargetNode(common::hardware::LBP_NODE, lbp_id, lbp_id), lbp_(lbp) {}

  const common::hardware::LineBufferPoolDescription& description() const {
    return lbp_;
  }
  int64_t size_in_bytes() const { return int64_t{lbp_.size_kbytes} * 1024; }

  // How many the buffer takes.
  int32_t CountLineBuffers(const PipelineBuffer& buffer) const;
  // Whether there is a line buffer and memory left.
  bool CanMapSlice(const PipelineBuffer& buffer, int32_t slice_id) const;
  void RemoveMappedSlice(const PipelineBuffer& buffer, int32_t slice_id);
  void ClearMapping() override;

  // Gives all mapped slices their line buffers and places, and tells the
  // buffers. Either all of them have been given a pool by hand or none. Fails
  // if there are too few line buffers, or two want the same one.
  util::Status AllocateLineBuffers();
  int32_t LineBufferOf(const PipelineBuffer& buffer,
                       int32_t slice_id) const override;
  int32_t GetBaseAddress(const PipelineBuffer& buffer, int32_t slice_id) const;

  util::Status VerifyAllocation() const override;

  std::string ToString() const override;
  std::string AllocationToString() const override;

 private:
  struct LineBuffer {
    int32_t id;
    int32_t base_address;
  };
  using SliceKey = std::pair<const PipelineBuffer*, int32_t>;

  util::Status AssignLineBufferIds();
  int64_t UsedBytes() const;

  const common::hardware::LineBufferPoolDescription lbp_;
  std::map<SliceKey, LineBuffer> line_buffers_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_STORAGE_NODE_H_
