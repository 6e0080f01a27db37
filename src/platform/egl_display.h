#ifndef PLATFORM_EGL_DISPLAY_H_
#define PLATFORM_EGL_DISPLAY_H_

#include <EGL/egl.h>

// The default EGL display, which all of this process shares: the camera host
// draws on it, too. Terminating a display ends every context on it, so nobody
// here calls eglInitialize or eglTerminate; each context of this library holds
// the display open from before its creation until after its destruction:
//
//   const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
//   if (!platform::OpenEglDisplay(display, &major, &minor)) return false;
//   ...
//   platform::CloseEglDisplay(display);
//
// Any thread may call.
namespace platform {

// False if EGL cannot be initialised; then there is nothing to close. Wants
// both parts of the version or neither.
[[nodiscard]] bool OpenEglDisplay(EGLDisplay display, EGLint* major = nullptr,
                                  EGLint* minor = nullptr);

// The last one terminates the display, provided that this library initialised
// it and the calling thread has nobody else's context current.
void CloseEglDisplay(EGLDisplay display);

}  // namespace platform

#endif  // PLATFORM_EGL_DISPLAY_H_
