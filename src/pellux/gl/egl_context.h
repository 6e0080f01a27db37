#ifndef PELLUX_GL_EGL_CONTEXT_H_
#define PELLUX_GL_EGL_CONTEXT_H_

#include <EGL/egl.h>

#include <vector>

namespace pellux {

// Something to draw on. Whoever created the EGL surface destroys it.
struct EglSurface {
  EGLSurface surface = EGL_NO_SURFACE;
};

class EglContext;

struct EglContextOptions {
  bool make_current = false;
  // Log what EGL can do, and ask for a debug context.
  bool debug = false;
  // No framebuffer configuration: the context draws into its own framebuffers.
  bool no_config = false;
  // What the configuration must offer: pairs, then EGL_NONE.
  std::vector<EGLint> config_attributes;
  // The new context shares the objects of this one.
  const EglContext* share_context = nullptr;
};

// An OpenGL ES 3 context on the default display:
//
//   EglStateGuard guard;  // The caller's context comes back at the end.
//   EglContextOptions options;
//   options.no_config = true;
//   EglContext context(options);
//   if (!context.MakeCurrent()) return false;
//
// If creation fails, the error is logged and every operation returns false. One
// thread at a time has the context current, and only it may use this object.
class EglContext {
 public:
  explicit EglContext(const EglContextOptions& options);
  ~EglContext();
  EglContext(const EglContext&) = delete;
  EglContext& operator=(const EglContext&) = delete;

  bool MakeCurrent();
  bool IsCurrent() const;

  // The surface to draw on and read from, which must stay until it is detached.
  // It counts from the next MakeCurrent on, or at once if this context is
  // current.
  bool Attach(const EglSurface* surface);
  bool Detach() { return Attach(nullptr); }

  EGLContext handle() const { return context_; }  // Null if creation failed.

 private:
  EGLContext context_ = EGL_NO_CONTEXT;
  const EglSurface* surface_ = nullptr;
};

}  // namespace pellux

#endif  // PELLUX_GL_EGL_CONTEXT_H_
