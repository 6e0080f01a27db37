/*
 * Runs the handler decision over a table of policies, then checks it against handlers that are
 * really installed, and checks the defaults for alternate stacks. The policy and the handlers
 * belong to the whole process. Tests that change them therefore set them to their defaults at the
 * end.
 */
#include "base/signal_policy.h"

#include <csignal>

#include "base/allocator_extension.h"
#include "gtest/gtest.h"

namespace {

struct HandlerCase {
  const char* name;
  bool list_decides;
  const char* users;
  const char* user;
  bool allowed;
};

class SignalHandlerTest : public testing::TestWithParam<HandlerCase> {
 protected:
  void TearDown() override { CurrentSignalPolicy() = SignalPolicy(); }
};

TEST_P(SignalHandlerTest, FollowsThePolicy) {
  const HandlerCase& c = GetParam();
  CurrentSignalPolicy().list_decides = c.list_decides;
  CurrentSignalPolicy().users = c.users;
  // Signal 30 is just a number for the list to match; no handler is installed.
  EXPECT_EQ(ShouldInstallSignalHandler(c.user, 30), c.allowed);
}

// PipeForbidden shows that the list can take away even what is allowed without it. ListIgnored
// returns before the list is read.
INSTANTIATE_TEST_SUITE_P(
    SignalPolicy, SignalHandlerTest,
    testing::Values(
        HandlerCase{"PipeByDefault", false, "", "pipe", true},
        HandlerCase{"PipeForbidden", false, "a,-pipe", "pipe", false},
        HandlerCase{"ListIgnored", false, "failure", "failure", false},
        HandlerCase{"Listed", true, "failure", "failure", true},
        HandlerCase{"NotListed", true, "failure", "other", false},
        HandlerCase{"LaterItemWins", true, "-a,a", "a", true},
        HandlerCase{"SignalForbidden", true, "a,-30", "a", false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SignalPolicyTest, ForeignHandlersStay) {
  // "pipe" passes the default policy, so in this test only the present handler decides.
  ASSERT_TRUE(ShouldInstallSignalHandlerNow("pipe", SIGUSR2));
  signal(SIGUSR2, [](int) {});
  EXPECT_FALSE(ShouldInstallSignalHandlerNow("pipe", SIGUSR2));
  signal(SIGUSR2, SIG_IGN);
  EXPECT_TRUE(ShouldInstallSignalHandlerNow("pipe", SIGUSR2));
  signal(SIGUSR2, SIG_DFL);
}

TEST(SignalPolicyTest, AlternateStacksServeFailureSignalsOnly) {
  EXPECT_TRUE(UseAlternateSignalStack(SIGSEGV));
  EXPECT_FALSE(UseAlternateSignalStack(SIGPIPE));
  // False because list_decides is false by default, although alternate_stacks is true.
  EXPECT_FALSE(NeedsAlternateSignalStack());
  EXPECT_EQ(AlternateSignalStackSize(),
            65536 * allocator_extension::StackSizeMultiplier());
}

}  // namespace
