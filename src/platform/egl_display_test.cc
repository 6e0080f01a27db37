#include "platform/egl_display.h"

#include "gtest/gtest.h"
#include "platform/egl_test_host.h"

namespace platform {
namespace {

class EglDisplayTest : public testing::Test {
 protected:
  EglDisplayTest() { KeepEglDriverLoaded(); }
  ~EglDisplayTest() override { eglTerminate(display_); }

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
  const EglTestHost host;
  ASSERT_TRUE(OpenEglDisplay(display_));
  CloseEglDisplay(display_);
  EXPECT_TRUE(host.Works());
}

TEST_F(EglDisplayTest, HostThatCameLaterKeepsItsContext) {
  ASSERT_TRUE(OpenEglDisplay(display_));
  const EglTestHost host;
  CloseEglDisplay(display_);
  EXPECT_TRUE(host.Works());
}

TEST_F(EglDisplayTest, RefusesWhatIsNoDisplay) {
  EXPECT_FALSE(OpenEglDisplay(EGL_NO_DISPLAY));
}

}  // namespace
}  // namespace platform
