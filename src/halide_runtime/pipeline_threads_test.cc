#include "halide_runtime/pipeline_threads.h"

#include <HalideRuntime.h>

#include <optional>

#include "gtest/gtest.h"

namespace halide_runtime {
namespace {

int CurrentNumber() {
  const int number = halide_set_num_threads(0);
  halide_set_num_threads(number);
  return number;
}

TEST(PipelineThreadsTest, LeaveTheNumberAsItWasHoweverTheyOverlap) {
  const int previous = halide_set_num_threads(5);
  std::optional<PipelineThreads> first(2), second(3);
  EXPECT_EQ(CurrentNumber(), 3);
  first->Use(4);
  EXPECT_EQ(CurrentNumber(), 4);
  first.reset();
  EXPECT_EQ(CurrentNumber(), 4);
  second.reset();
  EXPECT_EQ(CurrentNumber(), 5);
  halide_set_num_threads(previous);
}

}  // namespace
}  // namespace halide_runtime
