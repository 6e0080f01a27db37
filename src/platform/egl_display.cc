#include "platform/egl_display.h"

#include "absl/base/const_init.h"
#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"

namespace platform {
namespace {

ABSL_CONST_INIT absl::Mutex mutex(absl::kConstInit);
int open_count ABSL_GUARDED_BY(mutex) = 0;
bool initialized_here ABSL_GUARDED_BY(mutex) = false;

bool IsInitialized(EGLDisplay display) {
  return eglQueryString(display, EGL_VERSION) != nullptr;
}

}  // namespace

bool OpenEglDisplay(EGLDisplay display, EGLint* major, EGLint* minor) {
  absl::MutexLock lock(&mutex);
  const bool was_initialized = IsInitialized(display);
  if (!eglInitialize(display, major, minor)) return false;
  if (!was_initialized) initialized_here = true;
  ++open_count;
  return true;
}

void CloseEglDisplay(EGLDisplay display) {
  absl::MutexLock lock(&mutex);
  if (--open_count > 0 || !initialized_here) return;
  initialized_here = false;
  // The host came to use the display as well: now it is the host's.
  if (eglGetCurrentContext() != EGL_NO_CONTEXT) return;
  eglTerminate(display);
}

}  // namespace platform
