#ifndef WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_FRAMEBUFFER_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_FRAMEBUFFER_H_

#include <GLES3/gl31.h>

namespace wireless_android_camera {
namespace common {
namespace gl {

// Lets shaders draw into textures:
//
//   framebuffer.AttachTexture(GL_COLOR_ATTACHMENT0, texture.texture());
//   ...  // Draw.
//   framebuffer.DetachTexture(GL_COLOR_ATTACHMENT0);
//
// It lives in the context that was current when it was made, which must be
// current for every call and at the end.
class Framebuffer {
 public:
  Framebuffer() = default;
  ~Framebuffer();
  Framebuffer(const Framebuffer&) = delete;
  Framebuffer& operator=(const Framebuffer&) = delete;

  [[nodiscard]] bool Create();

  // This framebuffer stays bound until a texture is detached.
  void AttachTexture(GLenum attachment, GLuint texture) const;
  // From the framebuffer that is bound.
  void DetachTexture(GLenum attachment) const;

  GLuint framebuffer() const { return framebuffer_; }  // 0 when there is none.

 private:
  GLuint framebuffer_ = 0;
};

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_GL_GL_FRAMEBUFFER_H_
