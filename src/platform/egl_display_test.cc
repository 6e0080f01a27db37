/*
 * Opens the default display repeatedly and checks that a missing one is refused.
 */
#include "platform/egl_display.h"

#include "gtest/gtest.h"
#include "platform/egl_test_host.h"

namespace platform {
namespace {

TEST(EglDisplayTest, OpensAgainAfterTheHostTerminatedIt) {
  KeepEglDriverLoaded();
  const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
  // The second pass finds the display terminated by the first.
  for (int i = 0; i < 2; ++i) {
    EGLint major = 0, minor = 0;
    ASSERT_TRUE(OpenEglDisplay(display, &major, &minor));
    EXPECT_EQ(major, 1);
    // Null would mean that the display is not initialized.
    EXPECT_NE(eglQueryString(display, EGL_VERSION), nullptr);
    eglTerminate(display);
  }
}

TEST(EglDisplayTest, RefusesWhatIsNoDisplay) {
  EXPECT_FALSE(OpenEglDisplay(EGL_NO_DISPLAY));
}

}  // namespace
}  // namespace platform
