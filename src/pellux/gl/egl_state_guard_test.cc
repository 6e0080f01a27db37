/*
 * Changes or destroys what is current while a guard is alive, then checks the state and the log
 * after the guard's scope ends.
 */
#include "pellux/gl/egl_state_guard.h"

#include <memory>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "pellux/gl/egl_context.h"
#include "platform/egl_test_host.h"

namespace pellux {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

EglContextOptions CurrentAtOnce() {
  EglContextOptions options;
  options.no_config = true;
  options.make_current = true;
  return options;
}

TEST(EglStateGuardTest, RestoresContextAndSurfaces) {
  const platform::EglTestHost host;
  {
    const EglStateGuard guard;
    // Declared after the guard, so it ends first and the guard has the last word.
    const EglContext context(CurrentAtOnce());
    EXPECT_TRUE(context.IsCurrent());
  }
  EXPECT_TRUE(host.Works());
}

TEST(EglStateGuardTest, RestoresThatNothingWasCurrent) {
  platform::KeepEglDriverLoaded();
  std::unique_ptr<EglContext> context;
  base::LogCapture log;
  {
    const EglStateGuard guard;
    // The context outlives this guard, so only the guard can have unbound it.
    context = std::make_unique<EglContext>(CurrentAtOnce());
    EXPECT_TRUE(context->IsCurrent());
  }
  EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
  {
    const EglStateGuard guard;
    context = nullptr;  // And with it the display.
  }
  EXPECT_THAT(log.Errors(), IsEmpty());
}

TEST(EglStateGuardTest, ReportsAStateThatIsGone) {
  auto host = std::make_unique<platform::EglTestHost>();
  base::LogCapture log;
  {
    const EglStateGuard guard;
    // The guard still holds the host's handles, so restoring them fails, which the destructor can
    // only log.
    host = nullptr;
  }
  EXPECT_THAT(log.Errors(),
              ElementsAre(testing::StartsWith(
                  "Unable to restore EGL state with error code: ")));
}

}  // namespace
}  // namespace pellux
