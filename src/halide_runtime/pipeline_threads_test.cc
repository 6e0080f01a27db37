/*
 * Checks that overlapping PipelineThreads restore the number of threads, and that a forked process
 * can exit after a pipeline's threads have started.
 */
#include "halide_runtime/pipeline_threads.h"

#include <HalideRuntime.h>

#include <cstdint>
#include <cstdlib>
#include <optional>

#include "gtest/gtest.h"

namespace halide_runtime {
namespace {

int CurrentNumber() {
  // The runtime tells the number only when it is set, so this sets another and puts the old one
  // back.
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
  // One request still lives, so the latest number stays.
  EXPECT_EQ(CurrentNumber(), 4);
  second.reset();
  EXPECT_EQ(CurrentNumber(), 5);
  halide_set_num_threads(previous);
}

TEST(PipelineThreadsDeathTest, LetForkedProcessesExit) {
  const PipelineThreads threads(4);
  const auto run = [](void*, int, uint8_t*) { return 0; };
  // Starts the pool's threads, which the forked child below will lack.
  halide_do_par_for(nullptr, run, 0, 16, nullptr);
  EXPECT_EXIT(exit(0), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace halide_runtime
