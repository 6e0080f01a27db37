/*
 * Checks that the flag parsing initialisers stop a process that requires them without setting
 * their marks, and that they pass once the marks are set.
 */
#include "base/init_zenvo.h"

#include "base/vlog.h"
#include "base/zenvoinit.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

class InitZenvoDeathTest : public testing::Test {
 protected:
  InitZenvoDeathTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

TEST_F(InitZenvoDeathTest, FlagParsingIsNotRequiredByHand) {
  EXPECT_DEATH(REQUIRE_MODULE_INITIALIZED(command_line_flags_parsing),
               "Check failed: doing_command_line_flags_parsing Can't call "
               "REQUIRE_MODULE_INITIALIZED\\(command_line_flags_parsing\\): "
               "InitZenvo does it for you.\n");
  EXPECT_DEATH(REQUIRE_MODULE_INITIALIZED(command_line_flags_parsed),
               "Check failed: after_command_line_flags_parsing Can't call "
               "REQUIRE_MODULE_INITIALIZED\\(command_line_flags_parsed\\): "
               "InitZenvo does it for you.\n");
}

TEST(InitZenvoTest, StartRoutineRunsTheInitialisers) {
  EXPECT_FALSE(ZenvoInitializer::HasAnyRun("module"));
  // Each mark has to be set before its initialiser is required, or the CHECK inside ends the
  // process.
  doing_command_line_flags_parsing = true;
  REQUIRE_MODULE_INITIALIZED(command_line_flags_parsing);
  after_command_line_flags_parsing = true;
  REQUIRE_MODULE_INITIALIZED(command_line_flags_parsed);

  EXPECT_FALSE(VLOG_IS_ON(2));
  // The pattern names this very file, as VLOG_IS_ON goes by the file it stands in. The text takes
  // effect when the "logging" initialiser applies it.
  base_logging::FLAGS_vmodule = "init_zenvo_test=2";
  REQUIRE_MODULE_INITIALIZED(logging);
  EXPECT_TRUE(VLOG_IS_ON(2));
}

}  // namespace
