#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_GL_BUFFER_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_GL_BUFFER_H_

#include <GLES3/gl31.h>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <utility>

#include "absl/types/span.h"
#include "research/ombrin/flow/model.h"
#include "research/ombrin/flow/opengl31/gl_name.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// A range of a buffer that compute shaders read and write:
//
//   GlBuffer buffer;
//   RETURN_IF_ERROR(CreateStorageBuffer(pixels.size(), &buffer));
//   RETURN_IF_ERROR(buffer.Write(pixels));
//   RETURN_IF_ERROR(buffer.BindRange(0));
//
// Either owns the buffer or looks into somebody else's, which it must not
// outlive. The context that was current at the buffer's creation must be
// current for every call and at the end.
class GlBuffer {
 public:
  GlBuffer() = default;
  // All of a buffer, which it owns.
  GlBuffer(GlBufferName buffer, size_t bytes_size)
      : id_(buffer.get()), bytes_size_(bytes_size), owned_(std::move(buffer)) {}
  // A part of somebody else's.
  GlBuffer(GLuint id, size_t offset, size_t bytes_size)
      : id_(id), offset_(offset), bytes_size_(bytes_size) {}

  // Connects it with the binding point of that number in the shaders.
  util::Status BindRange(uint32_t index) const;

  // From the start of the range.
  util::Status Write(absl::Span<const float> data) const;
  // The whole range, into the front of `data`.
  util::Status Read(absl::Span<float> data) const;
  // Shows the whole range to `reader` and returns what it answers.
  util::Status ReadMapped(
      const std::function<util::Status(absl::Span<const float>)>& reader) const;

  GLuint id() const { return id_; }  // 0 if there is no buffer.
  size_t offset() const { return offset_; }
  size_t bytes_size() const { return bytes_size_; }

 private:
  GLuint id_ = 0;
  size_t offset_ = 0;
  size_t bytes_size_ = 0;
  GlBufferName owned_;
};

// Room for so many floats, without contents.
util::Status CreateStorageBuffer(int64_t float_count, GlBuffer* buffer);

// The same for a tensor of the graph in PHWC4 order.
util::Status CreatePHWC4BufferFromTensorRef(const TensorRef& tensor,
                                            GlBuffer* buffer);

// Holds `data` for shaders that only read. The second form is for a name that
// has no buffer yet.
util::Status CreateConstantStorageBuffer(absl::Span<const uint8_t> data,
                                         GlBuffer* buffer);
util::Status CreateConstantStorageBuffer(GlBufferName name,
                                         absl::Span<const uint8_t> data,
                                         GlBuffer* buffer);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_GL_BUFFER_H_
