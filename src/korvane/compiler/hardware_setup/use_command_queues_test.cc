/*
 * Sets the flag by its text, as a command line would, and reads it back as an enumerator.
 */
#include "korvane/compiler/hardware_setup/use_command_queues.h"

#include "absl/flags/flag.h"
#include "base/flags.h"
#include "gtest/gtest.h"

namespace korvane {
namespace {

TEST(UseCommandQueuesTest, OptionsSetOneOfThreeValues) {
  EXPECT_EQ(absl::GetFlag(FLAGS_use_command_queues),
            UseCommandQueuesValue::kDefault);
  // The answer has the name in lower case because the value is printed anew.
  EXPECT_EQ(SetFlagFromText("use_command_queues", "FALSE", kSetFlag),
            "use_command_queues set to false\n");
  EXPECT_EQ(absl::GetFlag(FLAGS_use_command_queues),
            UseCommandQueuesValue::kFalse);
  // A refused text gives an empty answer and leaves the earlier value in place.
  EXPECT_EQ(SetFlagFromText("use_command_queues", "perhaps", kSetFlag), "");
  EXPECT_EQ(absl::GetFlag(FLAGS_use_command_queues),
            UseCommandQueuesValue::kFalse);
}

}  // namespace
}  // namespace korvane
