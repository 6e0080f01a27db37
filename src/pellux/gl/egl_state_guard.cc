/*
 * Reads the thread's current EGL state on construction and binds it again on destruction.
 */
#include "pellux/gl/egl_state_guard.h"

#include "base/log.h"

namespace pellux {

EglStateGuard::EglStateGuard()
    : display_(eglGetCurrentDisplay()),
      draw_surface_(eglGetCurrentSurface(EGL_DRAW)),
      read_surface_(eglGetCurrentSurface(EGL_READ)),
      context_(eglGetCurrentContext()) {}

EglStateGuard::~EglStateGuard() {
  // Without a current context there is no current display either, but eglMakeCurrent needs one
  // even to release, so the default display steps in.
  const bool restored =
      display_ != EGL_NO_DISPLAY
          ? eglMakeCurrent(display_, draw_surface_, read_surface_, context_)
          : eglMakeCurrent(eglGetDisplay(EGL_DEFAULT_DISPLAY), EGL_NO_SURFACE,
                           EGL_NO_SURFACE, EGL_NO_CONTEXT);
  if (!restored) {
    LOG(ERROR) << "Unable to restore EGL state with error code: "
               << eglGetError();
  }
}

}  // namespace pellux
