/*
 * Checks that a clear answer in the variable beats the default, and that the default holds
 * otherwise.
 */
#include "korvane/base/environment.h"

#include <cstdlib>

#include "gtest/gtest.h"

namespace base {
namespace {

constexpr char kName[] = "QUILL_ENVIRONMENT_TEST";

TEST(EnvironmentTest, ReadsYesAndNo) {
  ASSERT_EQ(setenv(kName, "yes", 1), 0);
  // The default is the opposite of the answer, so the result must come from the variable.
  EXPECT_TRUE(GetEnv(kName, false));
  ASSERT_EQ(setenv(kName, "0", 1), 0);
  EXPECT_FALSE(GetEnv(kName, true));
}

TEST(EnvironmentTest, DefaultHoldsWithoutAnAnswer) {
  ASSERT_EQ(unsetenv(kName), 0);
  EXPECT_TRUE(GetEnv(kName, true));
  ASSERT_EQ(setenv(kName, "perhaps", 1), 0);
  EXPECT_TRUE(GetEnv(kName, true));
  EXPECT_FALSE(GetEnv(kName, false));
}

}  // namespace
}  // namespace base
