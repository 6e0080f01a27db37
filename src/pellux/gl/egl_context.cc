/*
 * Creates an OpenGL ES 3 context on the default display and binds it to the calling thread on
 * request. The constructor opens the display, picks a configuration unless told not to, and
 * creates the context. If a step fails, context_ stays EGL_NO_CONTEXT, which the other methods
 * check first. Attach only records a surface, and MakeCurrent passes it on to EGL.
 */
#include "pellux/gl/egl_context.h"

#include <EGL/eglext.h>

#include "base/log.h"
#include "platform/egl_display.h"

namespace pellux {
namespace {

void LogEgl(EGLDisplay display, EGLint major, EGLint minor) {
  LOG(INFO) << "EGL initialized. Major: " << major << " Minor: " << minor;
  LOG(INFO) << "Vendor: " << eglQueryString(display, EGL_VENDOR);
  LOG(INFO) << "Client APIs: " << eglQueryString(display, EGL_CLIENT_APIS);
  LOG(INFO) << "Extensions: " << eglQueryString(display, EGL_EXTENSIONS);
}

// Null after an error, which is logged.
EGLContext CreateContext(EGLDisplay display, const EglContextOptions& options) {
  EGLConfig config = EGL_NO_CONFIG_KHR;
  if (!options.no_config) {
    std::vector<EGLint> wanted = options.config_attributes;
    // If the list has its own end, EGL stops there and does not see this one.
    wanted.push_back(EGL_NONE);  // Should the list lack its end.
    EGLint count = 0;
    // eglChooseConfig also succeeds when nothing matches, so the count must be checked too.
    if (!eglChooseConfig(display, wanted.data(), &config, 1, &count) ||
        count == 0) {
      LOG(ERROR) << "Unable to find compatible framebuffer configuration.";
      return EGL_NO_CONTEXT;
    }
  }
  std::vector<EGLint> attributes = {EGL_CONTEXT_CLIENT_VERSION, 3};
  if (options.debug) {
    attributes.push_back(EGL_CONTEXT_FLAGS_KHR);
    attributes.push_back(EGL_CONTEXT_OPENGL_DEBUG_BIT_KHR);
  }
  attributes.push_back(EGL_NONE);
  // If creation of the other context failed, its handle is EGL_NO_CONTEXT and the new context
  // shares nothing.
  const EGLContext shared = options.share_context != nullptr
                                ? options.share_context->handle()
                                : EGL_NO_CONTEXT;
  const EGLContext context =
      eglCreateContext(display, config, shared, attributes.data());
  if (context == EGL_NO_CONTEXT) {
    LOG(ERROR) << "Unable to create EGL context.";
  }
  return context;
}

}  // namespace

EglContext::EglContext(const EglContextOptions& options) {
  const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
  if (display == EGL_NO_DISPLAY) {
    LOG(ERROR) << "Unable to get EGL_DEFAULT_DISPLAY.";
    return;
  }
  EGLint major = 0, minor = 0;
  if (!platform::OpenEglDisplay(display, &major, &minor)) {
    LOG(ERROR) << "Unable to initialize EGL.";
    return;
  }
  if (options.debug) LogEgl(display, major, minor);
  context_ = CreateContext(display, options);
  if (context_ != EGL_NO_CONTEXT && options.make_current) MakeCurrent();
}

// Detaching first unbinds the surface if this context is current. The thread is released only in
// that case, so another current context stays. EGL puts off destroying a context while it is
// current, hence the release before the destruction.
EglContext::~EglContext() {
  if (context_ == EGL_NO_CONTEXT) return;
  Detach();
  if (IsCurrent()) eglReleaseThread();
  eglDestroyContext(eglGetDisplay(EGL_DEFAULT_DISPLAY), context_);
}

bool EglContext::MakeCurrent() {
  if (context_ == EGL_NO_CONTEXT) {
    LOG(ERROR) << "Tried to call MakeCurrent() on an invalid context";
    return false;
  }
  const EGLSurface surface =
      surface_ != nullptr ? surface_->surface : EGL_NO_SURFACE;
  return eglMakeCurrent(eglGetDisplay(EGL_DEFAULT_DISPLAY), surface, surface,
                        context_);
}

bool EglContext::IsCurrent() const {
  // Without the first check, a failed context would count as current on a thread that has none, as
  // both handles are EGL_NO_CONTEXT.
  return context_ != EGL_NO_CONTEXT && context_ == eglGetCurrentContext();
}

bool EglContext::Attach(const EglSurface* surface) {
  if (context_ == EGL_NO_CONTEXT) {
    LOG(ERROR) << "Tried to call Attach() on an invalid context";
    return false;
  }
  surface_ = surface;
  // While the context is not current, this is true without asking EGL, so an unusable surface
  // shows only in MakeCurrent.
  return !IsCurrent() || MakeCurrent();
}

}  // namespace pellux
