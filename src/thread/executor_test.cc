/*
 * Checks the default methods of Executor with a subclass that stores closures and their delays
 * instead of running them. Work reaches it through Add, TryAdd or AddAfter, and all three end in
 * the same list. A test then reads the delays or calls RunAll, so no test waits for real time to
 * pass.
 */
#include "thread/executor.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "absl/time/clock.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace thread {
namespace {

using testing::ElementsAre;

// Keeps what it is given until the test runs it.
class HoldingExecutor : public Executor {
 public:
  using Executor::Add;
  using Executor::TryAdd;

  void Add(Closure* closure) override { AddAfter(0, closure); }
  bool TryAdd(Closure* closure) override {
    if (full) return false;
    Add(closure);
    return true;
  }
  void AddAfter(int milliseconds, Closure* closure) override {
    delays_ms.push_back(milliseconds);
    held_.push_back(closure);
  }

  ~HoldingExecutor() override {
    // Deletes what never ran, such as the second step of a far deadline.
    for (Closure* closure : held_) delete closure;
  }
  void RunAll() {
    // A step of AddAt adds its successor to held_ while it runs, so the loop goes over a list of
    // its own.
    for (Closure* closure : std::exchange(held_, {})) closure->Run();
  }

  bool full = false;
  std::vector<int> delays_ms;

 private:
  std::vector<Closure*> held_;
};

TEST(ExecutorTest, AddManyKeepsArrayOrder) {
  HoldingExecutor executor;
  std::string order;
  Closure* const closures[] = {NewCallback([&] { order += "a"; }),
                               NewCallback([&] { order += "b"; })};
  const std::function<void()> functions[] = {[&] { order += "c"; },
                                             [&] { order += "d"; }};
  executor.AddMany(closures, 2);
  executor.AddMany(functions, 2);
  executor.RunAll();
  EXPECT_EQ(order, "abcd");
}

TEST(ExecutorTest, RefusedFunctionsAreDropped) {
  HoldingExecutor executor;
  const auto resource = std::make_shared<int>();
  const auto use = [resource] {};
  executor.full = true;
  EXPECT_FALSE(executor.TryAdd(use));
  // Refused whatever `full` says, as HoldingExecutor does not override TryAddIfIdle.
  EXPECT_FALSE(executor.TryAddIfIdle(use));
  EXPECT_EQ(resource.use_count(), 2);  // This function's and that of `use`.
  executor.full = false;
  EXPECT_TRUE(executor.TryAdd(use));
  // The held closure has a copy of `use`, and with it the third reference.
  EXPECT_EQ(resource.use_count(), 3);
  executor.RunAll();
}

TEST(ExecutorTest, PastDeadlineIsDueAtOnce) {
  HoldingExecutor executor;
  bool ran = false;
  executor.AddAt(absl::UnixEpoch(), [&] { ran = true; });
  executor.RunAll();
  EXPECT_TRUE(ran);
  EXPECT_THAT(executor.delays_ms, ElementsAre(0));
}

TEST(ExecutorTest, DeadlineIsRoundedUpToMilliseconds) {
  HoldingExecutor executor;
  executor.AddAt(absl::Now() + absl::Minutes(1), [] {});
  // Time passes between the two clock readings, so the delay may fall below 60000; the lower bound
  // allows ten seconds for that.
  EXPECT_GT(executor.delays_ms[0], 50000);
  EXPECT_LE(executor.delays_ms[0], 60000);
}

TEST(ExecutorTest, FarDeadlineIsReachedInSteps) {
  HoldingExecutor executor;
  bool ran = false;
  // 30 days are 2592000000 ms, more than an int32_t can hold.
  executor.AddAt(absl::Now() + absl::Hours(30 * 24), [&] { ran = true; });
  executor.RunAll();
  EXPECT_FALSE(ran);
  // No time has passed, so the second step is as long as the first.
  EXPECT_THAT(executor.delays_ms, ElementsAre(2147483647, 2147483647));
}

}  // namespace
}  // namespace thread
