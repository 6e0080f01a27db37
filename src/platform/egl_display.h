#ifndef PLATFORM_EGL_DISPLAY_H_
#define PLATFORM_EGL_DISPLAY_H_

#include <EGL/egl.h>

// The default EGL display, which all of this process shares: the camera host
// draws on it, too, on threads that nobody here knows. Terminating a display
// ends every context on it, so this library never does. It stays loaded until
// the process ends, and so does its use of the display. Each context of the
// library begins with
//
//   const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
//   if (!platform::OpenEglDisplay(display)) return false;
//
// and only destroys itself in the end. Any thread may call.
namespace platform {

// Readies the display, also after the host has terminated it. False if EGL
// cannot. Wants both parts of the version or neither.
[[nodiscard]] bool OpenEglDisplay(EGLDisplay display, EGLint* major = nullptr,
                                  EGLint* minor = nullptr);

}  // namespace platform

#endif  // PLATFORM_EGL_DISPLAY_H_
