/*
 * Plays a host with its own EGL context and a small offscreen surface, and shows by drawing
 * whether both still work. The constructor notes whether the display was in use before, and the
 * destructor terminates it only if it was not. Beforehand, loaded libraries with _dri.so in their
 * names are pinned in memory.
 */
#include "platform/egl_test_host.h"

#include <GLES3/gl3.h>
#include <dlfcn.h>
#include <link.h>

#include <cstring>

#include "absl/base/internal/raw_logging.h"

namespace platform {
namespace {

int PinIfDriver(dl_phdr_info* library, size_t, void*) {
  if (strstr(library->dlpi_name, "_dri.so") != nullptr) {
    // RTLD_NOLOAD loads nothing new; for a library already there, RTLD_NODELETE takes effect and
    // keeps it past its last dlclose.
    dlopen(library->dlpi_name, RTLD_NOW | RTLD_NOLOAD | RTLD_NODELETE);
  }
  // Zero lets dl_iterate_phdr go on to the next library.
  return 0;
}

bool IsInitialized(EGLDisplay display) {
  // EGL gives no version for a display that is not initialized.
  return eglQueryString(display, EGL_VERSION) != nullptr;
}

}  // namespace

void KeepEglDriverLoaded() {
  const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
  const bool first = !IsInitialized(display);
  eglInitialize(display, nullptr, nullptr);
  // Must come before eglTerminate, which may unload the driver.
  dl_iterate_phdr(&PinIfDriver, nullptr);
  if (first) eglTerminate(display);
}

EglTestHost::EglTestHost() : display_(eglGetDisplay(EGL_DEFAULT_DISPLAY)) {
  KeepEglDriverLoaded();
  // Asked before the next line initializes the display. KeepEglDriverLoaded() has left that state
  // as it was.
  first_ = !IsInitialized(display_);
  eglInitialize(display_, nullptr, nullptr);
  const EGLint wanted[] = {EGL_SURFACE_TYPE,
                           EGL_PBUFFER_BIT,
                           EGL_RENDERABLE_TYPE,
                           EGL_OPENGL_ES3_BIT,
                           EGL_RED_SIZE,
                           8,
                           EGL_NONE};
  EGLConfig config = nullptr;
  EGLint count = 0;
  eglChooseConfig(display_, wanted, &config, 1, &count);
  const EGLint size[] = {EGL_WIDTH, 16, EGL_HEIGHT, 16, EGL_NONE};
  surface_ = eglCreatePbufferSurface(display_, config, size);
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
  context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, version);
  ABSL_RAW_CHECK(eglMakeCurrent(display_, surface_, surface_, context_),
                 "No OpenGL ES here. Is EGL_PLATFORM=surfaceless set?");
}

EglTestHost::~EglTestHost() {
  // A context that is current would only be marked for destruction, so it is released first.
  eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  eglDestroyContext(display_, context_);
  eglDestroySurface(display_, surface_);
  if (first_) eglTerminate(display_);
}

bool EglTestHost::Works() const {
  if (eglGetCurrentContext() != context_ ||
      eglGetCurrentSurface(EGL_DRAW) != surface_ ||
      eglGetCurrentSurface(EGL_READ) != surface_) {
    return false;
  }
  // A context whose display was terminated still counts as current, but cannot
  // be made current again.
  eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  if (!eglMakeCurrent(display_, surface_, surface_, context_)) return false;
  glClearColor(1, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  // Zeros at first, so a failed read cannot pass for red.
  unsigned char pixel[4] = {};
  glReadPixels(0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
  return pixel[0] == 255;
}

}  // namespace platform
