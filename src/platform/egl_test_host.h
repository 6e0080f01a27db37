#ifndef PLATFORM_EGL_TEST_HOST_H_
#define PLATFORM_EGL_TEST_HOST_H_

#include <EGL/egl.h>

// The camera host's side of EGL, for tests.
namespace platform {

// A context of the host, current on the thread that makes it. It ends with this
// object, and so does the display if the host was the first to use it.
class EglTestHost {
 public:
  EglTestHost();
  ~EglTestHost();
  EglTestHost(const EglTestHost&) = delete;
  EglTestHost& operator=(const EglTestHost&) = delete;

  EGLDisplay display() const { return display_; }
  EGLContext context() const { return context_; }
  EGLSurface surface() const { return surface_; }  // For drawing and reading.

  // True if the host's context and surface are current here and can be used.
  bool Works() const;

 private:
  EGLDisplay display_;
  bool first_;
  EGLSurface surface_;
  EGLContext context_;
};

// Keeps the driver in memory when the last display is terminated. The leak
// checker knows what belongs to the driver only while it is there. Tests
// without an EglTestHost call this first.
void KeepEglDriverLoaded();

}  // namespace platform

#endif  // PLATFORM_EGL_TEST_HOST_H_
