#ifndef WIRELESS_ANDROID_CAMERA_COMMON_GL_EGL_CONTEXT_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_GL_EGL_CONTEXT_H_

#include <EGL/egl.h>

namespace wireless_android_camera {
namespace common {

// An OpenGL ES context of the library's own, on the default display and without
// a surface. It shares no objects with other contexts. Work in it happens
// inside an EglContextScope, since the calling thread is the host's:
//
//   EglContext context;
//   if (!context.Initialize()) return false;
//   {
//     EglContextScope scope(&context, /*timed=*/false);
//     ...  // OpenGL ES calls.
//   }    // The host's context is current again.
//
// One thread at a time has the context current, and only it may use this
// object. Inference engines have pellux::EglContext, which takes options.
class EglContext {
 public:
  EglContext() = default;
  ~EglContext() { Release(); }
  EglContext(const EglContext&) = delete;
  EglContext& operator=(const EglContext&) = delete;

  // Creates the context, once. After a failure it may be tried again.
  bool Initialize();
  // Destroys the context, and with it the GL objects that were made in it.
  void Release();

  bool SetCurrent() const;
  // Leaves the thread without a current context.
  bool UnsetCurrent() const;

  EGLContext handle() const { return context_; }  // Null before Initialize.

 private:
  bool CreateContext();

  EGLDisplay display_ = EGL_NO_DISPLAY;
  EGLConfig config_ = nullptr;
  EGLContext context_ = EGL_NO_CONTEXT;
};

// Makes a context current on this thread, and at the end what was current
// before. Scopes nest.
class EglContextScope {
 public:
  // A timed scope adds its two switches to the process's timers "SetCurrent"
  // and "UnsetCurrent".
  EglContextScope(const EglContext* context, bool timed);
  ~EglContextScope();
  EglContextScope(const EglContextScope&) = delete;
  EglContextScope& operator=(const EglContextScope&) = delete;

 private:
  void Restore() const;

  const EglContext* const context_;
  const bool timed_;
  EGLDisplay saved_display_;
  EGLSurface saved_draw_surface_;
  EGLSurface saved_read_surface_;
  EGLContext saved_context_;
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_GL_EGL_CONTEXT_H_
