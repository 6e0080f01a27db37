#ifndef WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_BUFFER_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_BUFFER_H_

#include <GLES3/gl31.h>

#include <cstdint>

namespace wireless_android_camera {
namespace common {
namespace gl {

// A buffer that compute shaders read and write. It lives in the context that
// was current when it was made, which must be current for every call and at the
// end.
class ShaderStorageBuffer {
 public:
  ShaderStorageBuffer() = default;
  ~ShaderStorageBuffer() { Release(); }
  ShaderStorageBuffer(const ShaderStorageBuffer&) = delete;
  ShaderStorageBuffer& operator=(const ShaderStorageBuffer&) = delete;

  // Makes a buffer of `size` bytes, copied from `data` unless that is null. The
  // usage is a hint such as GL_STREAM_COPY.
  [[nodiscard]] bool Create(int32_t size, GLenum usage, const void* data);
  // Uses somebody else's buffer, who goes on owning it. Always true.
  bool Wrap(GLuint buffer);
  void Release();

  // Connects it with the binding point of that number in the shaders.
  void BindBase(GLuint index) const;
  void UnbindBase(GLuint index) const;

  GLuint buffer() const { return buffer_; }  // 0 when there is none.
  int32_t size() const { return size_; }     // In bytes.

 private:
  GLuint buffer_ = 0;
  int32_t size_ = 0;
  bool owned_ = false;
};

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_BUFFER_H_
