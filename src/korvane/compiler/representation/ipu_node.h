#ifndef KORVANE_COMPILER_REPRESENTATION_IPU_NODE_H_
#define KORVANE_COMPILER_REPRESENTATION_IPU_NODE_H_

#include <cstdint>

#include "korvane/base/ipu_memory.h"

namespace korvane {

class PipelineBuffer;

// A part of the image processor that stages and buffers are mapped to: a
// stencil processor, a line-buffer pool or the DMA unit. This is all that
// pipelines know of it. The mapper derives nodes from it that have resources.
class IpuNode {
 public:
  // The number is the node's place on the processor's network.
  IpuNode(common::hardware::IpuNodeType type, int32_t id,
          int32_t hardware_number)
      : type_(type), id_(id), hardware_number_(hardware_number) {}
  IpuNode(const IpuNode&) = delete;
  IpuNode& operator=(const IpuNode&) = delete;
  virtual ~IpuNode() = default;

  common::hardware::IpuNodeType type() const { return type_; }
  int32_t id() const { return id_; }
  int32_t hardware_number() const { return hardware_number_; }

  // The line buffer that a pool gives to one slice of a buffer; -1 as long as
  // it has none.
  virtual int32_t LineBufferOf(const PipelineBuffer& buffer,
                               int32_t slice_id) const;

 private:
  const common::hardware::IpuNodeType type_;
  const int32_t id_;
  const int32_t hardware_number_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_IPU_NODE_H_
