/*
 * Makes or borrows a shader storage buffer and connects it to numbered binding points. Create and
 * Wrap both let go of the previous buffer first, and one flag decides whether Release deletes the
 * name or just forgets it.
 */
#include "wireless/android/camera/common/gl/gl_buffer.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace common {
namespace gl {
namespace {

int32_t SizeInGl(GLuint buffer) {
  // Stays 0 if the query fails, as it does for the name 0.
  GLint size = 0;
  glBindBuffer(GL_SHADER_STORAGE_BUFFER, buffer);
  glGetBufferParameteriv(GL_SHADER_STORAGE_BUFFER, GL_BUFFER_SIZE, &size);
  glBindBuffer(GL_SHADER_STORAGE_BUFFER, 0);
  return size;
}

}  // namespace

bool ShaderStorageBuffer::Create(int32_t size, GLenum usage, const void* data) {
  Release();
  glGenBuffers(1, &buffer_);
  // Set before the check below, so that Release deletes the name after a failed allocation.
  owned_ = true;
  size_ = size;
  if (buffer_ != 0) {
    glBindBuffer(GL_SHADER_STORAGE_BUFFER, buffer_);
    glBufferData(GL_SHADER_STORAGE_BUFFER, size, data, usage);
    glBindBuffer(GL_SHADER_STORAGE_BUFFER, 0);
  }
  // glBufferData returns nothing, so the size that GL reports is the test: for -1 it stays 0.
  if (buffer_ == 0 || SizeInGl(buffer_) != size) {
    LOG(ERROR) << "Unable to allocate buffer.";
    Release();
    return false;
  }
  return true;
}

bool ShaderStorageBuffer::Wrap(GLuint buffer) {
  Release();
  // Release has cleared the ownership flag, so this name will not be deleted here.
  buffer_ = buffer;
  size_ = SizeInGl(buffer);
  return true;
}

void ShaderStorageBuffer::Release() {
  if (owned_ && buffer_ != 0) glDeleteBuffers(1, &buffer_);
  buffer_ = 0;
  size_ = 0;
  owned_ = false;
}

void ShaderStorageBuffer::BindBase(GLuint index) const {
  glBindBufferBase(GL_SHADER_STORAGE_BUFFER, index, buffer_);
}

void ShaderStorageBuffer::UnbindBase(GLuint index) const {
  glBindBufferBase(GL_SHADER_STORAGE_BUFFER, index, 0);
}

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
