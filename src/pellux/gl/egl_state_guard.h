#ifndef PELLUX_GL_EGL_STATE_GUARD_H_
#define PELLUX_GL_EGL_STATE_GUARD_H_

#include <EGL/egl.h>

namespace pellux {

// Remembers which context and surfaces are current on this thread, be it none,
// and makes them current again when it ends, on the same thread.
class EglStateGuard {
 public:
  EglStateGuard();
  ~EglStateGuard();
  EglStateGuard(const EglStateGuard&) = delete;
  EglStateGuard& operator=(const EglStateGuard&) = delete;

 private:
  const EGLDisplay display_;
  const EGLSurface draw_surface_;
  const EGLSurface read_surface_;
  const EGLContext context_;
};

}  // namespace pellux

#endif  // PELLUX_GL_EGL_STATE_GUARD_H_
