/*
 * Runs EglContext against the real EGL driver and asks EGL and OpenGL ES directly what is current.
 * Covered are creation with and without a configuration, sharing, debug output, failure, surfaces,
 * and the end of one context beside others. Several tests depend on which context is current on
 * the test's thread, so the order of their steps matters.
 */
#include "pellux/gl/egl_context.h"

#include <GLES3/gl3.h>

#include <memory>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"

namespace pellux {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

EglContextOptions NoConfig() {
  EglContextOptions options;
  options.no_config = true;
  // No configuration is expected to offer 999 bits of red, so creation would fail if this list
  // were used.
  options.config_attributes = {EGL_RED_SIZE, 999, EGL_NONE};  // Ignored.
  return options;
}

class EglContextTest : public testing::Test {
 protected:
  EglContextTest() { platform::KeepEglDriverLoaded(); }
};

TEST_F(EglContextTest, RunsOpenGlEs3WithoutConfiguration) {
  EglContext context(NoConfig());
  EXPECT_FALSE(context.IsCurrent());
  ASSERT_TRUE(context.MakeCurrent());
  EXPECT_TRUE(context.IsCurrent());
  GLint major = 0;
  glGetIntegerv(GL_MAJOR_VERSION, &major);
  EXPECT_EQ(major, 3);
}

TEST_F(EglContextTest, IsCurrentAtOnceOnRequest) {
  EglContextOptions options;
  options.config_attributes = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_NONE};
  options.make_current = true;
  // The temporary ends with this statement, so the next line already checks that its destructor
  // left no context current.
  EXPECT_TRUE(EglContext(options).IsCurrent());
  EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
}

TEST_F(EglContextTest, SharesObjects) {
  EglContextOptions options = NoConfig();
  options.make_current = true;
  const EglContext first(options);
  GLuint buffer = 0;
  glGenBuffers(1, &buffer);
  // The name becomes a buffer object only when bound, and glIsBuffer below needs the object.
  glBindBuffer(GL_ARRAY_BUFFER, buffer);
  options.share_context = &first;
  // make_current is still set, so the second context takes over from the first and glIsBuffer asks
  // the second.
  const EglContext second(options);
  EXPECT_TRUE(second.IsCurrent());
  EXPECT_TRUE(glIsBuffer(buffer));
}

TEST_F(EglContextTest, DebugDescribesEgl) {
  EglContextOptions options = NoConfig();
  options.debug = true;
  base::LogCapture log;
  EglContext context(options);
  EXPECT_THAT(
      log.Infos(),
      ElementsAre("EGL initialized. Major: 1 Minor: 5", StartsWith("Vendor: "),
                  StartsWith("Client APIs: "), StartsWith("Extensions: ")));
  ASSERT_TRUE(context.MakeCurrent());
  GLint flags = 0;
  glGetIntegerv(0x821E /* GL_CONTEXT_FLAGS */, &flags);
  EXPECT_EQ(flags & 2, 2);
}

TEST_F(EglContextTest, InvalidContextOnlyReportsErrors) {
  EglContextOptions options;
  options.config_attributes = {EGL_RED_SIZE, 999, EGL_NONE};
  options.make_current = true;
  base::LogCapture log;
  EglContext context(options);
  // The constructor logs only the missing configuration: it skips MakeCurrent without a context.
  // IsCurrent logs nothing, and Detach reports as Attach, which makes three errors in all.
  EXPECT_EQ(context.handle(), EGL_NO_CONTEXT);
  EXPECT_FALSE(context.IsCurrent());
  EXPECT_FALSE(context.MakeCurrent());
  EXPECT_FALSE(context.Detach());
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Unable to find compatible framebuffer configuration.",
                  "Tried to call MakeCurrent() on an invalid context",
                  "Tried to call Attach() on an invalid context"));
}

TEST_F(EglContextTest, SurfaceCountsAtOnceWhileCurrent) {
  const platform::EglTestHost host;
  // Releases the host's context, so that the check after Attach can tell that attaching alone
  // makes nothing current.
  eglMakeCurrent(host.display(), EGL_NO_SURFACE, EGL_NO_SURFACE,
                 EGL_NO_CONTEXT);
  const EglSurface surface = {host.surface()};
  EglContext context(NoConfig());
  EXPECT_TRUE(context.Attach(&surface));
  EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
  EXPECT_TRUE(context.MakeCurrent());
  EXPECT_EQ(eglGetCurrentSurface(EGL_DRAW), host.surface());
  EXPECT_EQ(eglGetCurrentSurface(EGL_READ), host.surface());
  // The context is current now, so detaching binds it again at once without a surface, and it
  // stays current.
  EXPECT_TRUE(context.Detach());
  EXPECT_EQ(eglGetCurrentSurface(EGL_DRAW), EGL_NO_SURFACE);
  EXPECT_TRUE(context.IsCurrent());
}

TEST_F(EglContextTest, EndLeavesOtherContextsAlone) {
  auto first = std::make_unique<EglContext>(NoConfig());
  EglContext second(NoConfig());
  const platform::EglTestHost host;
  // The first context is not current here, so its end must neither release the thread from the
  // host's context nor make the second unusable on the display they share.
  first = nullptr;
  EXPECT_TRUE(host.Works());
  EXPECT_TRUE(second.MakeCurrent());
}

}  // namespace
}  // namespace pellux
