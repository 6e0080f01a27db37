#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_EGL_ENVIRONMENT_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_EGL_ENVIRONMENT_H_

#include <EGL/egl.h>

#include <memory>
#include <optional>

#include "pellux/gl/egl_state_guard.h"
#include "research/ombrin/flow/opengl31/gl_name.h"
#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// The OpenGL ES context in which the engine works. It is the one that the
// calling thread has current, which must outlive the engine's objects, or else
// a new one, which becomes current and stays so:
//
//   std::unique_ptr<EglEnvironment> environment;
//   RETURN_IF_ERROR(EglEnvironment::Create(&environment));
//   ...  // Calls to GL.
//
// Later, the thread may have somebody else's context current. See
// EglEnvironmentScope. This library only runs the engine in contexts of its
// own, never in one of the camera host.
class EglEnvironment {
 public:
  static util::Status Create(std::unique_ptr<EglEnvironment>* environment);
  // Whatever context is current, it stays so; only the environment's own ends.
  ~EglEnvironment();
  EglEnvironment(const EglEnvironment&) = delete;
  EglEnvironment& operator=(const EglEnvironment&) = delete;

  const GpuInfo& gpu_info() const { return gpu_info_; }
  bool IsCurrent() const { return eglGetCurrentContext() == context_; }

 private:
  friend class EglEnvironmentScope;

  EglEnvironment() = default;

  util::Status Initialize();
  void AdoptCurrentContext();
  util::Status CreateContext();
  // Drivers lack one or the other of these three ways.
  util::Status CreateConfiglessContext();
  util::Status CreateSurfacelessContext();
  util::Status CreatePbufferContext();
  util::Status CreateContext(EGLConfig config);
  util::Status MakeCurrent() const;
  void DestroyContext();
  void BindFramebuffer();

  EGLDisplay display_ = EGL_NO_DISPLAY;
  EGLContext context_ = EGL_NO_CONTEXT;
  EGLSurface draw_surface_ = EGL_NO_SURFACE;
  EGLSurface read_surface_ = EGL_NO_SURFACE;
  bool is_own_ = false;  // All of these.
  GpuInfo gpu_info_;
  GlFramebufferName framebuffer_;
  GlTextureName texture_;
};

// Makes the environment's context current on this thread, and at the end what
// was current before. Where that fails, no context is current, so that nobody
// else's objects are touched.
class EglEnvironmentScope {
 public:
  explicit EglEnvironmentScope(const EglEnvironment& environment);
  EglEnvironmentScope(const EglEnvironmentScope&) = delete;
  EglEnvironmentScope& operator=(const EglEnvironmentScope&) = delete;

  const util::Status& status() const { return status_; }

 private:
  std::optional<pellux::EglStateGuard> guard_;
  util::Status status_;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_EGL_ENVIRONMENT_H_
