#ifndef WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_TEXTURE_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_TEXTURE_H_

#include <GLES3/gl31.h>

#include <cstddef>
#include <cstdint>

namespace wireless_android_camera {
namespace common {
namespace gl {

// A two-dimensional texture, in GL's own memory or in an ION block. It lives in
// the context that was current when it was made, which must be current for
// every call and at the end.
class Texture2D {
 public:
  Texture2D() = default;
  ~Texture2D() { Release(); }
  Texture2D(const Texture2D&) = delete;
  Texture2D& operator=(const Texture2D&) = delete;

  // A texture of one level without contents. Like the next one, it leaves the
  // context with rows packed tightly, for reading and for writing.
  [[nodiscard]] bool Create(int32_t width, int32_t height,
                            GLenum internal_format, GLint filter);
  // The same, filled from tightly packed pixels.
  [[nodiscard]] bool Create(int32_t width, int32_t height,
                            GLenum internal_format, GLint filter,
                            GLenum pixel_format, GLenum pixel_type,
                            const void* pixels);
  // Shares a block of aion::Alloc or of the host, see aion::MapTexture2D.
  [[nodiscard]] bool CreateFromIon(void* buffer, int32_t width, int32_t height,
                                   int32_t stride, int32_t scanline,
                                   int32_t hal_format, size_t size,
                                   bool protected_content);
  void Release();

  void Bind(int32_t texture_unit) const;
  void Unbind(int32_t texture_unit) const;

  GLuint texture() const { return texture_; }  // 0 when there is none.
  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  GLenum internal_format() const { return internal_format_; }

 private:
  GLuint texture_ = 0;
  int32_t width_ = 0;
  int32_t height_ = 0;
  GLenum internal_format_ = 0;
  bool from_ion_ = false;
};

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_TEXTURE_H_
