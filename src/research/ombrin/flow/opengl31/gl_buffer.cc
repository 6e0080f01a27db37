/*
 * Creates, fills and reads shader storage buffers through GL_CALL, so that GL errors come back as
 * a status. Creation generates a name, hands it to Allocate and ends in a GlBuffer that owns it.
 * Write and ReadMapped bind the buffer to the storage target for their own duration, while
 * BindRange leaves it at a numbered binding point for the shaders. Sizes are checked against the
 * range, which may be smaller than the buffer.
 */
#include "research/ombrin/flow/opengl31/gl_buffer.h"

#include <algorithm>
#include <limits>

#include "research/ombrin/flow/opengl31/gl_call.h"
#include "research/ombrin/flow/shape.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

constexpr GLenum kTarget = GL_SHADER_STORAGE_BUFFER;

// Binds a buffer for the calls of one function.
class ScopedTarget {
 public:
  explicit ScopedTarget(GLuint buffer)
      : status_(GL_CALL(glBindBuffer)(kTarget, buffer)) {}
  // Leaves the target empty, whatever was bound before. The numbered binding points that BindRange
  // sets are separate and keep their buffers.
  ~ScopedTarget() { glBindBuffer(kTarget, 0); }
  ScopedTarget(const ScopedTarget&) = delete;
  ScopedTarget& operator=(const ScopedTarget&) = delete;

  const util::Status& status() const { return status_; }

 private:
  const util::Status status_;
};

util::Status GenerateName(GlBufferName* name) {
  GLuint id = 0;
  RETURN_IF_ERROR(GL_CALL(glGenBuffers)(1, &id));
  *name = GlBufferName(id);
  return util::OkStatus();
}

// Takes over the name: if a call fails, the buffer goes with it and `*buffer` stays as it was.
// With null `data`, the contents are undefined.
util::Status Allocate(GlBufferName name, size_t bytes_size, const void* data,
                      GLenum usage, GlBuffer* buffer) {
  const ScopedTarget target(name.get());
  RETURN_IF_ERROR(target.status());
  RETURN_IF_ERROR(GL_CALL(glBufferData)(kTarget, bytes_size, data, usage));
  *buffer = GlBuffer(std::move(name), bytes_size);
  return util::OkStatus();
}

}  // namespace

// GL wants the offset to be a multiple of the device's alignment for storage buffers, so a range
// that can be written and read may still be refused here.
util::Status GlBuffer::BindRange(uint32_t index) const {
  return GL_CALL(glBindBufferRange)(kTarget, index, id_, offset_, bytes_size_);
}

util::Status GlBuffer::Write(absl::Span<const float> data) const {
  const size_t size = data.size() * sizeof(float);
  // GL knows only the end of the buffer, not that of the range. Three floats for a range of 8
  // bytes at offset 4 would fit a buffer of 16 bytes and overwrite what follows the range.
  if (size > bytes_size_) {
    return util::InvalidArgumentError(
        "Write to buffer failed. Source data is larger than buffer.");
  }
  const ScopedTarget target(id_);
  RETURN_IF_ERROR(target.status());
  return GL_CALL(glBufferSubData)(kTarget, offset_, size, data.data());
}

util::Status GlBuffer::Read(absl::Span<float> data) const {
  if (data.size() * sizeof(float) < bytes_size_) {
    return util::InvalidArgumentError(
        "Read from buffer failed. Destination data is shorter than buffer.");
  }
  return ReadMapped([&data](absl::Span<const float> contents) {
    std::copy(contents.begin(), contents.end(), data.begin());
    return util::OkStatus();
  });
}

// The span is valid only until the reader returns. The reader must not call this class's functions
// that bind the target: glUnmapBuffer acts on whatever is bound there.
util::Status GlBuffer::ReadMapped(
    const std::function<util::Status(absl::Span<const float>)>& reader) const {
  if (bytes_size_ % sizeof(float) != 0) {
    return util::InvalidArgumentError("Buffer is not aligned");
  }
  const ScopedTarget target(id_);
  RETURN_IF_ERROR(target.status());
  void* contents = nullptr;
  RETURN_IF_ERROR(GL_CALL(glMapBufferRange)(&contents, kTarget, offset_,
                                            bytes_size_, GL_MAP_READ_BIT));
  // Without a context there is no error, either.
  if (contents == nullptr) {
    return util::InternalError("Buffer cannot be mapped");
  }
  // Kept until the buffer is unmapped, so that a reader's failure does not leave it mapped.
  const util::Status status = reader(absl::MakeConstSpan(
      static_cast<const float*>(contents), bytes_size_ / sizeof(float)));
  glUnmapBuffer(kTarget);
  return status;
}

util::Status CreateStorageBuffer(int64_t float_count, GlBuffer* buffer) {
  // Keeps the size in bytes within GL's signed type. With 32 bits, that is 2147483647 / 4 =
  // 536870911 floats.
  constexpr int64_t kMaxCount =
      std::numeric_limits<GLsizeiptr>::max() / sizeof(float);
  if (float_count < 0 || float_count > kMaxCount) {
    return util::InvalidArgumentError("Buffer size is out of range");
  }
  GlBufferName name;
  RETURN_IF_ERROR(GenerateName(&name));
  return Allocate(std::move(name), float_count * sizeof(float), nullptr,
                  GL_STREAM_COPY, buffer);
}

util::Status CreatePHWC4BufferFromTensorRef(const TensorRef& tensor,
                                            GlBuffer* buffer) {
  // Channels are padded to whole slices of four: a shape of 1, 3, 2, 5 takes 3 * 2 * 8 = 48
  // floats.
  return CreateStorageBuffer(Phwc4ElementCount(tensor.shape), buffer);
}

util::Status CreateConstantStorageBuffer(absl::Span<const uint8_t> data,
                                         GlBuffer* buffer) {
  GlBufferName name;
  RETURN_IF_ERROR(GenerateName(&name));
  return CreateConstantStorageBuffer(std::move(name), data, buffer);
}

// Any number of bytes is accepted, but ReadMapped refuses one that is not a multiple of four.
util::Status CreateConstantStorageBuffer(GlBufferName name,
                                         absl::Span<const uint8_t> data,
                                         GlBuffer* buffer) {
  return Allocate(std::move(name), data.size(), data.data(), GL_STATIC_READ,
                  buffer);
}

}  // namespace research::ombrin::flow::opengl
