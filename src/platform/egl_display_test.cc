#include "platform/egl_display.h"

#include "gtest/gtest.h"

namespace platform {
namespace {

class EglDisplayTest : public testing::Test {
 protected:
  void TearDown() override {
    eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglTerminate(display_);
  }

  bool IsInitialized() {
    return eglQueryString(display_, EGL_VERSION) != nullptr;
  }

  const EGLDisplay display_ = eglGetDisplay(EGL_DEFAULT_DISPLAY);
};

TEST_F(EglDisplayTest, LastUserTerminatesWhatTheFirstInitialized) {
  EGLint major = 0, minor = 0;
  ASSERT_TRUE(OpenEglDisplay(display_, &major, &minor));
  EXPECT_EQ(major, 1);
  ASSERT_TRUE(OpenEglDisplay(display_));
  CloseEglDisplay(display_);
  EXPECT_TRUE(IsInitialized());
  CloseEglDisplay(display_);
  EXPECT_FALSE(IsInitialized());
}

TEST_F(EglDisplayTest, HostsDisplayStaysOpen) {
  ASSERT_TRUE(eglInitialize(display_, nullptr, nullptr));
  ASSERT_TRUE(OpenEglDisplay(display_));
  CloseEglDisplay(display_);
  EXPECT_TRUE(IsInitialized());
}

TEST_F(EglDisplayTest, HostThatCameLaterKeepsItsContext) {
  ASSERT_TRUE(OpenEglDisplay(display_));
  const EGLint attributes[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
  const EGLContext host =
      eglCreateContext(display_, nullptr, EGL_NO_CONTEXT, attributes);
  ASSERT_TRUE(eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, host));
  CloseEglDisplay(display_);
  EXPECT_TRUE(IsInitialized());
  EXPECT_EQ(eglGetCurrentContext(), host);
}

TEST_F(EglDisplayTest, RefusesWhatIsNoDisplay) {
  EXPECT_FALSE(OpenEglDisplay(EGL_NO_DISPLAY));
}

}  // namespace
}  // namespace platform
