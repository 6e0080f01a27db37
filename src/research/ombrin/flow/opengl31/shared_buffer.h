#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_SHARED_BUFFER_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_SHARED_BUFFER_H_

#include <cstddef>
#include <cstdint>
#include <vector>

#include "absl/types/span.h"
#include "research/ombrin/flow/opengl31/gl_buffer.h"
#include "research/ombrin/flow/opengl31/gl_name.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Packs constants into one GL buffer:
//
//   SharedBuffer shared;
//   GlBuffer weights = shared.Append(weight_bytes);
//   GlBuffer bias = shared.Append(bias_bytes);
//   GlBuffer all;  // Owns what the others look into.
//   RETURN_IF_ERROR(shared.Upload(&all));
//
// The parts hold nothing until the upload. Everything happens in one context.
class SharedBuffer {
 public:
  SharedBuffer();

  // Returns the part of the buffer that will hold `data`.
  GlBuffer Append(absl::Span<const uint8_t> data);

  bool IsEmpty() const { return data_.empty(); }

  // Ends this object's work, even if it fails. Then the parts never hold
  // anything.
  util::Status Upload(GlBuffer* buffer);

 private:
  size_t alignment_;  // Of the parts, in bytes.
  GlBufferName buffer_;
  std::vector<uint8_t> data_;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_SHARED_BUFFER_H_
