/*
 * Runs contexts and scopes against a real EGL driver, with a test host playing the application
 * whose context must survive. The first group covers the life of a context: repeated starts, use
 * after release, and its end beside other contexts or threads. The second starts from an
 * initialized context and checks what is current inside a scope and after it. Since a current
 * context belongs to a thread, it matters where and when each host is made.
 */
#include "wireless/android/camera/common/gl/egl_context.h"

#include <GLES3/gl31.h>

#include <optional>
#include <string>
#include <thread>

#include "absl/synchronization/notification.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/named_timers.h"

namespace wireless_android_camera {
namespace common {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class EglContextTest : public testing::Test {
 protected:
  EglContextTest() { platform::KeepEglDriverLoaded(); }
};

TEST_F(EglContextTest, IsInitializedOnce) {
  EglContext context;
  base::LogCapture log;
  ASSERT_TRUE(context.Initialize());
  const EGLContext handle = context.handle();
  EXPECT_NE(handle, EGL_NO_CONTEXT);
  EXPECT_TRUE(context.Initialize());
  EXPECT_EQ(context.handle(), handle);
  // Two calls and one line in the log: the second returned before creating anything.
  EXPECT_THAT(log.Infos(), ElementsAre(StartsWith("Initialize EglContext: ")));

  context.Release();
  EXPECT_EQ(context.handle(), EGL_NO_CONTEXT);
  // Release clears the display as well, so this call builds a new context instead of returning
  // early.
  EXPECT_TRUE(context.Initialize());
}

TEST_F(EglContextTest, RunsComputeShaders) {
  EglContext context;
  ASSERT_TRUE(context.Initialize());
  ASSERT_TRUE(context.SetCurrent());
  // If the driver gives a context without compute shaders, the query fails and leaves the zero in
  // place. The context asks for version 2 and relies on getting a newer one.
  GLint groups = 0;
  glGetIntegeri_v(GL_MAX_COMPUTE_WORK_GROUP_COUNT, 0, &groups);
  EXPECT_GT(groups, 0);
  EXPECT_TRUE(context.UnsetCurrent());
  EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
}

TEST_F(EglContextTest, EndLeavesOtherContextsAlone) {
  // Optional, so that this context can end while the second and the host are still alive.
  std::optional<EglContext> first(std::in_place);
  EglContext second;
  ASSERT_TRUE(first->Initialize());
  ASSERT_TRUE(second.Initialize());
  // Made last, so the host's context is the current one when the first context ends and Release
  // has to leave it there.
  const platform::EglTestHost host;
  first.reset();
  EXPECT_TRUE(host.Works());
  EXPECT_TRUE(second.SetCurrent());
}

TEST_F(EglContextTest, EndOfTheLastLeavesAHostOnAnotherThreadAlone) {
  EglContext context;
  ASSERT_TRUE(context.Initialize());
  // They fix the order: the host is current on its thread, then the context ends here, and then
  // the host is tried.
  absl::Notification host_draws, context_ended;
  std::thread host_thread([&] {
    // Made inside the thread, because a context is current only for the thread that made it so.
    const platform::EglTestHost host;
    host_draws.Notify();
    context_ended.WaitForNotification();
    EXPECT_TRUE(host.Works());
  });
  host_draws.WaitForNotification();
  context.Release();
  context_ended.Notify();
  host_thread.join();
}

TEST_F(EglContextTest, WithoutInitializationNothingWorks) {
  EglContext context;
  base::LogCapture log;
  EXPECT_FALSE(context.SetCurrent());
  // Even letting go fails, since the call needs a display and there is none yet.
  EXPECT_FALSE(context.UnsetCurrent());
  EXPECT_THAT(log.Errors(),
              ElementsAre(StartsWith("eglMakeCurrent failed at SetCurrent:"),
                          "eglMakeCurrent failed at UnsetCurrent"));
}

class EglContextScopeTest : public EglContextTest {
 protected:
  // Leaves the context initialized but not current, so each test decides what the scope finds.
  EglContextScopeTest() { EXPECT_TRUE(context_.Initialize()); }

  bool IsCurrent() { return eglGetCurrentContext() == context_.handle(); }

  EglContext context_;
};

TEST_F(EglContextScopeTest, RestoresTheCallersContextAndSurfaces) {
  // Made after the fixture's context and before the scope, so it is what the scope has to save.
  const platform::EglTestHost host;
  {
    const EglContextScope scope(&context_, /*timed=*/false);
    EXPECT_TRUE(IsCurrent());
  }
  EXPECT_TRUE(host.Works());
}

TEST_F(EglContextScopeTest, RestoresThatNothingWasCurrent) {
  {
    const EglContextScope scope(&context_, /*timed=*/false);
    EXPECT_TRUE(IsCurrent());
  }
  EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
}

TEST_F(EglContextScopeTest, InnerScopeChangesNothing) {
  const platform::EglTestHost host;
  {
    const EglContextScope outer(&context_, /*timed=*/false);
    { const EglContextScope inner(&context_, /*timed=*/false); }
    // The inner scope found this same context current, so its end left it in place for the outer
    // one.
    EXPECT_TRUE(IsCurrent());
  }
  EXPECT_TRUE(host.Works());
}

TEST_F(EglContextScopeTest, FailureNeverReachesTheCallersContext) {
  const platform::EglTestHost host;
  EglContext uninitialized;
  {
    const EglContextScope scope(&uninitialized, /*timed=*/false);
    // Not the host's context, although the switch failed: the scope unbinds it so that stray calls
    // cannot reach it.
    EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
  }
  // The saved context differs from the null handle, so the host is restored after a failed switch
  // too.
  EXPECT_TRUE(host.Works());
}

TEST_F(EglContextScopeTest, TimedScopeMeasuresBothSwitches) {
  { const EglContextScope scope(&context_, /*timed=*/false); }
  // The timers belong to the process, so an empty report relies on no timed scope having run
  // before.
  EXPECT_EQ(NamedTimers::Instance()->Report(), "");
  { const EglContextScope scope(&context_, /*timed=*/true); }
  const std::string report = NamedTimers::Instance()->Report();
  EXPECT_THAT(report, StartsWith("SetCurrent total: "));
  EXPECT_THAT(report, HasSubstr("\nUnsetCurrent total: "));
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
