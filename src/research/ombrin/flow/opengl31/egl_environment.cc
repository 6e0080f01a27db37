/*
 * Provides a current OpenGL ES context, either the one the thread already has or a new one, along
 * with a small framebuffer to draw on. Create() hands out an environment only after Initialize()
 * has succeeded. A new context is tried in three ways, from the one with the fewest needs to one
 * with a surface. The flag is_own_ records whether the context was made here, and the destructor
 * destroys it only then. EglEnvironmentScope makes the context current where another one may be.
 */
#include "research/ombrin/flow/opengl31/egl_environment.h"

#include <EGL/eglext.h>
#include <GLES3/gl31.h>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "platform/egl_display.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// To be asked right after a call of EGL. Some drivers report success and note
// an error, or the other way round. Some of the texts end with a dot.
util::Status GetEglStatus(bool succeeded, const char* function,
                          const char* end = "") {
  // Reading the error also resets it, so a second call could not see it again.
  const EGLint error = eglGetError();
  if (error != EGL_SUCCESS) {
    return util::InternalError(
        absl::StrCat("EGL error: 0x", absl::Hex(error), " in ", function));
  }
  if (!succeeded) {
    return util::InternalError(
        absl::StrCat("No EGL error, but ", function, " failed", end));
  }
  return util::OkStatus();
}

util::Status RequireExtension(EGLDisplay display, const char* name) {
  // The result is null if the query fails, which counts as not supported.
  const char* const extensions = eglQueryString(display, EGL_EXTENSIONS);
  if (extensions != nullptr && absl::StrContains(extensions, name)) {
    return util::OkStatus();
  }
  return util::UnavailableError(absl::StrCat(name, " not supported"));
}

util::Status ChooseConfig(EGLDisplay display, const EGLint* attributes,
                          EGLConfig* config) {
  EGLint count = 0;
  // eglChooseConfig() also succeeds when no config matches, and then just sets the count to 0.
  const bool chosen =
      eglChooseConfig(display, attributes, config, 1, &count) && count > 0;
  return GetEglStatus(chosen, "eglChooseConfig", ".");
}

}  // namespace

util::Status EglEnvironment::Create(
    std::unique_ptr<EglEnvironment>* environment) {
  std::unique_ptr<EglEnvironment> result(new EglEnvironment);
  // On failure the caller's pointer stays as it was, and the destructor of `result` releases what
  // had been made.
  RETURN_IF_ERROR(result->Initialize());
  *environment = std::move(result);
  return util::OkStatus();
}

util::Status EglEnvironment::Initialize() {
  RETURN_IF_ERROR(GetEglStatus(eglBindAPI(EGL_OPENGL_ES_API), "eglBindAPI"));
  if (eglGetCurrentContext() != EGL_NO_CONTEXT) {
    AdoptCurrentContext();
  } else {
    RETURN_IF_ERROR(CreateContext());
  }
  // Both this and BindFramebuffer() call OpenGL, so they have to wait until a context is current.
  RETURN_IF_ERROR(ReadGpuInfo(&gpu_info_));
  BindFramebuffer();
  return util::OkStatus();
}

// Takes over the handles but not their ownership: is_own_ is not set here, so the destructor
// leaves context and surfaces to whoever made them.
void EglEnvironment::AdoptCurrentContext() {
  display_ = eglGetCurrentDisplay();
  context_ = eglGetCurrentContext();
  draw_surface_ = eglGetCurrentSurface(EGL_DRAW);
  read_surface_ = eglGetCurrentSurface(EGL_READ);
}

util::Status EglEnvironment::CreateContext() {
  const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
  if (display == EGL_NO_DISPLAY) {
    return util::UnavailableError("eglGetDisplay returned nullptr");
  }
  if (!platform::OpenEglDisplay(display)) {
    return GetEglStatus(false, "eglInitialize");
  }
  // Set only once the display is open. From here on the destructor cleans up, even if all attempts
  // fail.
  display_ = display;
  is_own_ = true;
  // An attempt can fail after its context was created, so DestroyContext() clears the handles
  // before the next one overwrites them. What the last attempt leaves behind is up to the
  // destructor.
  if (CreateConfiglessContext().ok()) return util::OkStatus();
  DestroyContext();
  if (CreateSurfacelessContext().ok()) return util::OkStatus();
  DestroyContext();
  return CreatePbufferContext();
}

util::Status EglEnvironment::CreateConfiglessContext() {
  RETURN_IF_ERROR(RequireExtension(display_, "EGL_KHR_no_config_context"));
  RETURN_IF_ERROR(CreateContext(EGL_NO_CONFIG_KHR));
  return MakeCurrent();
}

util::Status EglEnvironment::CreateSurfacelessContext() {
  RETURN_IF_ERROR(RequireExtension(display_, "EGL_KHR_create_context"));
  RETURN_IF_ERROR(RequireExtension(display_, "EGL_KHR_surfaceless_context"));
  const EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT_KHR,
                           EGL_NONE};
  EGLConfig config = nullptr;
  RETURN_IF_ERROR(ChooseConfig(display_, wanted, &config));
  RETURN_IF_ERROR(CreateContext(config));
  RETURN_IF_ERROR(MakeCurrent());
  // The vendor can be read only with the context current, so this check comes after MakeCurrent().
  // The result is kept local; Initialize() fills gpu_info_ for the context that is finally used.
  GpuInfo gpu_info;
  RETURN_IF_ERROR(ReadGpuInfo(&gpu_info));
  if (gpu_info.vendor == GpuVendor::kPowerVR) {
    return util::UnavailableError(
        "Surface-less context is not properly supported on powervr.");
  }
  return util::OkStatus();
}

util::Status EglEnvironment::CreatePbufferContext() {
  const EGLint wanted[] = {EGL_SURFACE_TYPE,
                           EGL_PBUFFER_BIT,
                           EGL_BLUE_SIZE,
                           8,
                           EGL_GREEN_SIZE,
                           8,
                           EGL_RED_SIZE,
                           8,
                           EGL_RENDERABLE_TYPE,
                           EGL_OPENGL_ES3_BIT_KHR,
                           EGL_NONE};
  EGLConfig config = nullptr;
  RETURN_IF_ERROR(ChooseConfig(display_, wanted, &config));
  RETURN_IF_ERROR(CreateContext(config));
  // One pixel is enough, since BindFramebuffer() directs drawing to a texture of its own.
  const EGLint attributes[] = {EGL_WIDTH,
                               1,
                               EGL_HEIGHT,
                               1,
                               EGL_TEXTURE_FORMAT,
                               EGL_TEXTURE_RGB,
                               EGL_TEXTURE_TARGET,
                               EGL_TEXTURE_2D,
                               EGL_NONE};
  // One surface serves for drawing and reading, so DestroyContext() destroys it once, through
  // draw_surface_.
  draw_surface_ = read_surface_ =
      eglCreatePbufferSurface(display_, config, attributes);
  RETURN_IF_ERROR(
      GetEglStatus(draw_surface_ != EGL_NO_SURFACE, "eglCreatePbufferSurface"));
  return MakeCurrent();
}

util::Status EglEnvironment::CreateContext(EGLConfig config) {
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
  context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, version);
  return GetEglStatus(context_ != EGL_NO_CONTEXT, "eglCreateContext", ".");
}

util::Status EglEnvironment::MakeCurrent() const {
  return GetEglStatus(
      eglMakeCurrent(display_, draw_surface_, read_surface_, context_),
      "eglMakeCurrent", ".");
}

// Releases the context first if it is current, because EGL puts off destroying a current one.
// Handles are reset as they go, so calling this again or after a partial attempt does no harm.
void EglEnvironment::DestroyContext() {
  if (context_ != EGL_NO_CONTEXT) {
    if (IsCurrent()) {
      eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    }
    eglDestroyContext(display_, context_);
    context_ = EGL_NO_CONTEXT;
  }
  if (draw_surface_ != EGL_NO_SURFACE) {
    eglDestroySurface(display_, draw_surface_);
    draw_surface_ = read_surface_ = EGL_NO_SURFACE;
  }
}

// Contexts without a surface have nothing to draw on, which some drivers want.
void EglEnvironment::BindFramebuffer() {
  // Whoever draws on a surface of its own goes on doing so.
  if (!is_own_ && draw_surface_ != EGL_NO_SURFACE) return;
  // Makes a 4 by 4 texture the colour attachment and leaves the framebuffer bound, with the
  // viewport set to the same size.
  GLuint framebuffer = 0, texture = 0;
  glGenFramebuffers(1, &framebuffer);
  framebuffer_ = GlFramebufferName(framebuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
  glGenTextures(1, &texture);
  texture_ = GlTextureName(texture);
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, 4, 4);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                         texture, 0);
  const GLenum attachment = GL_COLOR_ATTACHMENT0;
  glDrawBuffers(1, &attachment);
  glViewport(0, 0, 4, 4);
  glClear(GL_COLOR_BUFFER_BIT);
}

EglEnvironment::~EglEnvironment() {
  if (framebuffer_.get() != 0) {
    // OpenGL names can be deleted only while their context is current. Replacing both members
    // inside this scope does that before DestroyContext() runs; left to the members' own
    // destructors, it would come too late.
    const EglEnvironmentScope scope(*this);
    framebuffer_ = GlFramebufferName();
    texture_ = GlTextureName();
  }
  if (is_own_) DestroyContext();
}

EglEnvironmentScope::EglEnvironmentScope(const EglEnvironment& environment) {
  if (environment.IsCurrent()) return;
  // Set up before the switch; it stays empty when the context is already current.
  guard_.emplace();
  status_ = environment.MakeCurrent();
  if (!status_.ok()) {
    // After a failed switch no context is left current, so later OpenGL calls cannot change the
    // objects of another one. The error stays in status_.
    eglMakeCurrent(environment.display_, EGL_NO_SURFACE, EGL_NO_SURFACE,
                   EGL_NO_CONTEXT);
  }
}

}  // namespace research::ombrin::flow::opengl
