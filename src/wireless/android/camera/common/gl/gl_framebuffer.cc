/*
 * Owns a framebuffer object and attaches textures to it for drawing. Attaching binds it and
 * detaching unbinds it, so the two calls belong in pairs around the drawing.
 */
#include "wireless/android/camera/common/gl/gl_framebuffer.h"

namespace wireless_android_camera {
namespace common {
namespace gl {

Framebuffer::~Framebuffer() {
  if (framebuffer_ != 0) glDeleteFramebuffers(1, &framebuffer_);
}

bool Framebuffer::Create() {
  // A second call keeps the existing object and its attachments.
  if (framebuffer_ == 0) glGenFramebuffers(1, &framebuffer_);
  return framebuffer_ != 0;
}

void Framebuffer::AttachTexture(GLenum attachment, GLuint texture) const {
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
  glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, attachment, GL_TEXTURE_2D,
                         texture, 0);
}

void Framebuffer::DetachTexture(GLenum attachment) const {
  // Has to come before the unbinding, since it acts on whatever is bound for drawing.
  glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, attachment, GL_TEXTURE_2D, 0, 0);
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
}

}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
