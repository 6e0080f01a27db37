/*
 * Initializes the display; on one already initialized, EGL merely returns the version.
 */
#include "platform/egl_display.h"

namespace platform {

bool OpenEglDisplay(EGLDisplay display, EGLint* major, EGLint* minor) {
  return eglInitialize(display, major, minor);
}

}  // namespace platform
