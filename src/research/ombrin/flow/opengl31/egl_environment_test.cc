/*
 * Runs EglEnvironment and EglEnvironmentScope on one software driver that is made to look like
 * several devices. The program defines eglQueryString, eglChooseConfig and glGetString itself;
 * they alter the question or the answer as the global `device` says and leave the rest to the
 * driver. A test therefore has to set `device` before it calls Create and put it back afterwards,
 * since the whole program shares it. Elsewhere an EglTestHost plays the camera host, whose context
 * must survive what the engine does.
 */
#include "research/ombrin/flow/opengl31/egl_environment.h"

#include <EGL/eglext.h>
#include <GLES3/gl31.h>
#include <dlfcn.h>

#include <string>
#include <thread>
#include <vector>

#include "absl/strings/str_replace.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace {

// What the driver of this program's device lacks, and what it is called.
struct Device {
  // Every occurrence of this text in the list of extensions is replaced, so a prefix hides a whole
  // family: with "EGL_KHR_", "EGL_KHR_no_config_context" becomes "EGL_noneno_config_context".
  std::string missing_extension = "none";
  std::string renderer = "llvmpipe";
  bool has_pbuffers = true;
};
Device device;

// Looks for the next definition of `name` after this program's own, which is the driver's. A plain
// call by name would end up in the replacement again and never return.
template <typename Function>
Function* Original(const char* name) {
  return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

// These take the place of the driver's functions in this program.
extern "C" {

const char* EGLAPIENTRY eglQueryString(EGLDisplay display, EGLint name) {
  const char* const text =
      Original<decltype(eglQueryString)>("eglQueryString")(display, name);
  if (name != EGL_EXTENSIONS || text == nullptr) return text;
  // The caller gets a bare pointer, so the text has to outlive the call. It holds until the next
  // query for extensions.
  static std::string extensions;
  extensions =
      absl::StrReplaceAll(text, {{device.missing_extension, "EGL_none"}});
  return extensions.c_str();
}

// The software driver has no windows, for which a configuration is meant unless
// it says otherwise.
EGLBoolean EGLAPIENTRY eglChooseConfig(EGLDisplay display,
                                       const EGLint* attributes,
                                       EGLConfig* configs, EGLint size,
                                       EGLint* count) {
  std::vector<EGLint> wanted;
  bool wants_pbuffer = false;
  // Attributes come in pairs of name and value. The closing EGL_NONE is not copied, because more
  // pairs follow.
  for (; *attributes != EGL_NONE; attributes += 2) {
    if (attributes[0] == EGL_SURFACE_TYPE) wants_pbuffer = true;
    wanted.insert(wanted.end(), attributes, attributes + 2);
  }
  // No configuration has 99 bits of red, so the driver finds none. A request that names no surface
  // type still succeeds on such a device.
  if (wants_pbuffer && !device.has_pbuffers) {
    wanted.insert(wanted.end(), {EGL_RED_SIZE, 99});
  }
  wanted.insert(wanted.end(), {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_NONE});
  return Original<decltype(eglChooseConfig)>("eglChooseConfig")(
      display, wanted.data(), configs, size, count);
}

const GLubyte* GL_APIENTRY glGetString(GLenum name) {
  if (name == GL_RENDERER) {
    return reinterpret_cast<const GLubyte*>(device.renderer.c_str());
  }
  return Original<decltype(glGetString)>("glGetString")(name);
}

}  // extern "C"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;

// A context that was made without a configuration reports 0. If the query fails, the -1 cannot be
// mistaken for that.
EGLint CurrentConfig() {
  EGLint id = -1;
  eglQueryContext(eglGetCurrentDisplay(), eglGetCurrentContext(), EGL_CONFIG_ID,
                  &id);
  return id;
}

// The two flags tell the ways of Create apart: neither is set for a context without configuration,
// only the first for one without surface, and both for a pbuffer.
struct DeviceCase {
  const char* name;
  Device device;
  bool has_config;
  bool has_surface;
};

class EglEnvironmentDeviceTest : public testing::TestWithParam<DeviceCase> {
 protected:
  EglEnvironmentDeviceTest() {
    platform::KeepEglDriverLoaded();
    device = GetParam().device;
  }
  ~EglEnvironmentDeviceTest() override { device = {}; }
};

TEST_P(EglEnvironmentDeviceTest, FindsAWayToItsOwnContext) {
  std::unique_ptr<EglEnvironment> environment;
  const util::Status status = EglEnvironment::Create(&environment);
  ASSERT_TRUE(status.ok()) << status;
  EXPECT_TRUE(environment->IsCurrent());
  EXPECT_EQ(environment->gpu_info().renderer_name, device.renderer);
  EXPECT_EQ(CurrentConfig() != 0, GetParam().has_config);
  EXPECT_EQ(eglGetCurrentSurface(EGL_DRAW) != EGL_NO_SURFACE,
            GetParam().has_surface);
  // Without a surface there is no complete default framebuffer, so this holds only if the
  // environment has bound one of its own.
  EXPECT_EQ(glCheckFramebufferStatus(GL_FRAMEBUFFER), GL_FRAMEBUFFER_COMPLETE);
  EXPECT_THAT(ContentsOf(MakeBuffer({1, 2})), ElementsAre(1, 2));

  environment.reset();
  EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
}

// Nothing hides the surfaceless extension from the third device. Only its renderer name sets it
// apart from the second.
INSTANTIATE_TEST_SUITE_P(
    EglEnvironment, EglEnvironmentDeviceTest,
    testing::Values(
        DeviceCase{"Configless", {}, false, false},
        DeviceCase{"Surfaceless", {"EGL_KHR_no_config_context"}, true, false},
        DeviceCase{"Pbuffer",
                   {"EGL_KHR_no_config_context", "PowerVR Rogue"},
                   true,
                   true}),
    [](const auto& info) { return std::string(info.param.name); });

// Closes all three ways: the prefix hides the extensions that the first two need, and
// eglChooseConfig finds nothing for the pbuffer.
TEST(EglEnvironmentTest, FailureIsThatOfTheLastWay) {
  platform::KeepEglDriverLoaded();
  device = {"EGL_KHR_", "llvmpipe", /*has_pbuffers=*/false};
  std::unique_ptr<EglEnvironment> environment;
  EXPECT_EQ(EglEnvironment::Create(&environment).message(),
            "No EGL error, but eglChooseConfig failed.");
  device = {};
  EXPECT_EQ(environment, nullptr);
  EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
}

// The host's context is current first, so Create takes it over instead of making one. The
// environment must not bind its framebuffer there, nor end the context along with itself.
TEST(EglEnvironmentTest, AdoptsTheCurrentContext) {
  const platform::EglTestHost host;
  std::unique_ptr<EglEnvironment> environment;
  ASSERT_TRUE(EglEnvironment::Create(&environment).ok());
  EXPECT_EQ(eglGetCurrentContext(), host.context());
  EXPECT_TRUE(environment->IsCurrent());
  GLint framebuffer = -1;
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &framebuffer);
  EXPECT_EQ(framebuffer, 0);  // The host's surface.
  environment.reset();
  EXPECT_TRUE(host.Works());
}

// A host that starts to draw after the engine has made its own context.
class EglEnvironmentScopeTest : public testing::Test {
 protected:
  // Leaves the new context current on the test's thread until a host takes over.
  EglEnvironmentScopeTest() {
    platform::KeepEglDriverLoaded();
    EXPECT_TRUE(EglEnvironment::Create(&environment_).ok());
  }

  std::unique_ptr<EglEnvironment> environment_;
};

TEST_F(EglEnvironmentScopeTest, SwitchesBetweenEngineAndHost) {
  const GlBuffer buffer = MakeBuffer({1, 2});
  const platform::EglTestHost host;
  EXPECT_FALSE(environment_->IsCurrent());
  {
    const EglEnvironmentScope scope(*environment_);
    EXPECT_TRUE(scope.status().ok());
    EXPECT_TRUE(environment_->IsCurrent());
    EXPECT_THAT(ContentsOf(buffer), ElementsAre(1, 2));
  }
  EXPECT_TRUE(host.Works());
}

TEST_F(EglEnvironmentScopeTest, EnvironmentEndsWithoutTouchingTheHost) {
  const platform::EglTestHost host;
  GLuint texture = 0;  // Has the same name as one of the engine's.
  glGenTextures(1, &texture);
  // A name counts as a texture only once it has been bound. Names belong to a context, so if the
  // environment deleted its texture while the host's context is current, this one would go.
  glBindTexture(GL_TEXTURE_2D, texture);
  environment_.reset();
  EXPECT_TRUE(glIsTexture(texture));
  EXPECT_TRUE(host.Works());
}

TEST_F(EglEnvironmentScopeTest, TouchesNobodyIfTheContextIsBusyElsewhere) {
  // The fixture's thread still has the environment's context current, and a context can be current
  // on only one thread at a time. So the switch fails here.
  std::thread([this] {
    const platform::EglTestHost host;
    {
      const EglEnvironmentScope scope(*environment_);
      EXPECT_EQ(scope.status().message(),
                "EGL error: 0x3002 in eglMakeCurrent");
      EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
    }
    EXPECT_TRUE(host.Works());
  }).join();
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
