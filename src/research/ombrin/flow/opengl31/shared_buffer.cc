/*
 * Collects constants in client memory at offsets where the driver lets shaders bind them. The
 * buffer name exists from construction, so parts can refer to it before Upload() fills it.
 */
#include "research/ombrin/flow/opengl31/shared_buffer.h"

#include <GLES3/gl31.h>

#include <utility>

namespace research::ombrin::flow::opengl {
namespace {

GLuint GenerateBuffer() {
  GLuint id = 0;
  glGenBuffers(1, &id);
  return id;
}

size_t OffsetAlignment() {
  GLint alignment = 256;  // No driver may ask for more.
  glGetIntegerv(GL_SHADER_STORAGE_BUFFER_OFFSET_ALIGNMENT, &alignment);
  return alignment;
}

}  // namespace

SharedBuffer::SharedBuffer()
    : alignment_(OffsetAlignment()), buffer_(GenerateBuffer()) {}

GlBuffer SharedBuffer::Append(absl::Span<const uint8_t> data) {
  // Rounds up to the next multiple: with an alignment of 256, a part after 12 bytes starts at 256.
  const size_t offset =
      (data_.size() + alignment_ - 1) / alignment_ * alignment_;
  data_.resize(offset);
  data_.insert(data_.end(), data.begin(), data.end());
  return GlBuffer(buffer_.get(), offset, data.size());
}

util::Status SharedBuffer::Upload(GlBuffer* buffer) {
  return CreateConstantStorageBuffer(std::move(buffer_), data_, buffer);
}

}  // namespace research::ombrin::flow::opengl
