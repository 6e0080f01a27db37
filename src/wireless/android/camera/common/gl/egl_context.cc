/*
 * Creates an OpenGL ES context without a surface and lends it to a thread that may already be
 * using another one. Initialize opens the default display and makes the context, and Release
 * undoes a full or a partial start. A scope saves what is current, switches, and switches back at
 * its end, so the context has to outlive its scopes.
 */
#include "wireless/android/camera/common/gl/egl_context.h"

#include <optional>

#include "base/log.h"
#include "platform/egl_display.h"
#include "wireless/android/camera/common/named_timers.h"

namespace wireless_android_camera {
namespace common {

bool EglContext::Initialize() {
  // The display doubles as the mark that the context is ready, which makes repeated calls
  // harmless.
  if (display_ != EGL_NO_DISPLAY) return true;
  if (!CreateContext()) {
    LOG(ERROR) << "Error Initialization shared EGL context!";
    // CreateContext may fail with the display already stored. Unless it is cleared, the next call
    // would return true without a context.
    Release();
    return false;
  }
  LOG(INFO) << "Initialize EglContext: " << display_ << ":" << context_;
  return true;
}

bool EglContext::CreateContext() {
  const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
  if (display == EGL_NO_DISPLAY) {
    LOG(ERROR) << "Cannot get the native display";
    return false;
  }
  if (!platform::OpenEglDisplay(display)) {
    LOG(ERROR) << "Cannot initialize EGL";
    return false;
  }
  // Stored only once it is open, so that an earlier failure leaves nothing to release.
  display_ = display;

  const EGLint wanted[] = {EGL_SURFACE_TYPE,
                           EGL_PBUFFER_BIT,
                           EGL_RENDERABLE_TYPE,
                           EGL_OPENGL_ES2_BIT,
                           EGL_RED_SIZE,
                           8,
                           EGL_GREEN_SIZE,
                           8,
                           EGL_BLUE_SIZE,
                           8,
                           EGL_ALPHA_SIZE,
                           8,
                           EGL_NONE};
  // Without a match it stays null, which many drivers accept below.
  EGLint count = 0;
  eglChooseConfig(display_, wanted, &config_, 1, &count);
  // Drivers answer with the newest version that they have.
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
  context_ = eglCreateContext(display_, config_, EGL_NO_CONTEXT, version);
  if (context_ == EGL_NO_CONTEXT) LOG(ERROR) << "Cannot create the context";
  return context_ != EGL_NO_CONTEXT;
}

void EglContext::Release() {
  if (display_ == EGL_NO_DISPLAY) return;
  if (context_ != EGL_NO_CONTEXT) {
    // What else is current here is the caller's.
    if (eglGetCurrentContext() == context_) {
      UnsetCurrent();
      eglReleaseThread();
    }
    eglDestroyContext(display_, context_);
    context_ = EGL_NO_CONTEXT;
  }
  // The display is forgotten and not terminated. The default display is one handle for the whole
  // process, and ending it would take other contexts down too.
  display_ = EGL_NO_DISPLAY;
}

bool EglContext::SetCurrent() const {
  // Having a context current without surfaces depends on the driver's support for it. Drawing then
  // has to go to a framebuffer object.
  if (eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_)) {
    return true;
  }
  LOG(ERROR) << "eglMakeCurrent failed at SetCurrent:" << display_ << ":"
             << context_;
  return false;
}

bool EglContext::UnsetCurrent() const {
  if (eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE,
                     EGL_NO_CONTEXT)) {
    return true;
  }
  LOG(ERROR) << "eglMakeCurrent failed at UnsetCurrent";
  return false;
}

// Everything is saved before the switch, since afterwards EGL would answer with this context. The
// timer lives to the end of the body and so covers both.
EglContextScope::EglContextScope(const EglContext* context, bool timed)
    : context_(context), timed_(timed) {
  std::optional<ScopedTimer> timer;
  if (timed_) timer.emplace("SetCurrent");
  saved_display_ = eglGetCurrentDisplay();
  saved_draw_surface_ = eglGetCurrentSurface(EGL_DRAW);
  saved_read_surface_ = eglGetCurrentSurface(EGL_READ);
  saved_context_ = eglGetCurrentContext();
  // Without it, what follows must not reach the caller's context.
  if (!context_->SetCurrent() && saved_display_ != EGL_NO_DISPLAY) {
    eglMakeCurrent(saved_display_, EGL_NO_SURFACE, EGL_NO_SURFACE,
                   EGL_NO_CONTEXT);
  }
}

EglContextScope::~EglContextScope() {
  std::optional<ScopedTimer> timer;
  if (timed_) timer.emplace("UnsetCurrent");
  // A caller who was using this same context goes on with it.
  if (saved_context_ != context_->handle()) Restore();
}

void EglContextScope::Restore() const {
  // This context is let go on its own display first, since the caller's may be another. If nothing
  // was current before, this is the whole restoration.
  context_->UnsetCurrent();
  if (saved_display_ != EGL_NO_DISPLAY &&
      !eglMakeCurrent(saved_display_, saved_draw_surface_, saved_read_surface_,
                      saved_context_)) {
    LOG(ERROR) << "The caller's EGL context cannot be made current again";
  }
}

}  // namespace common
}  // namespace wireless_android_camera
