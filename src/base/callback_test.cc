/*
 * Runs closures of both kinds and looks at what they leave behind: the text of a Recorder, a
 * number or a sum. One-shot closures are run once and not touched again, while permanent ones are
 * held by a unique_ptr.
 */
#include "base/callback.h"

#include <memory>
#include <string>
#include <thread>

#include "gtest/gtest.h"

namespace {

class Recorder {
 public:
  void Record(const std::string& text, int number) {
    text_ += text + std::to_string(number);
  }
  void Take(std::unique_ptr<int> number) { text_ += std::to_string(*number); }
  const std::string& text() const { return text_; }

 private:
  std::string text_;
};

void Increment(int* number) { ++*number; }

TEST(CallbackTest, OneShotClosureBindsCopiesAndDeletesItself) {
  Recorder recorder;
  std::string text = "a";
  // The text is copied here, so changing the variable before Run() has no effect: "a" and 1 give
  // "a1".
  Closure* const closure = NewCallback(&recorder, &Recorder::Record, text, 1);
  text = "changed";
  EXPECT_FALSE(closure->IsRepeatable());
  closure->Run();  // The leak check notices a closure that stays.
  EXPECT_EQ(recorder.text(), "a1");
}

TEST(CallbackTest, BindsFunctionsAndWhatCanOnlyMove) {
  int number = 0;
  NewCallback(&Increment, &number)->Run();
  EXPECT_EQ(number, 1);
  Recorder recorder;
  // Take() wants the pointer by value. This works because the closure moves its bound arguments
  // into the call, which it can do as it runs only once.
  NewCallback(&recorder, &Recorder::Take, std::make_unique<int>(5))->Run();
  EXPECT_EQ(recorder.text(), "5");
}

TEST(CallbackTest, OneShotClosureRunsInItsCreatorsContext) {
  ThreadContext::Current().values[0] = 5;
  uintptr_t seen = 0;
  // The closure copies the context of this thread when it is made, with 5 in the first value.
  Closure* const closure =
      NewCallback([&seen] { seen = ThreadContext::Current().values[0]; });
  // Changed after the copy was taken, so 5 can only come from the closure's own context.
  ThreadContext::Current().values[0] = 0;
  // Joined at once, since the closure writes to a local variable of this test.
  std::thread([closure] { closure->Run(); }).join();
  EXPECT_EQ(seen, 5u);
}

TEST(CallbackTest, PermanentCallbacksRunRepeatedly) {
  int sum = 0;
  const std::unique_ptr<Closure> closure(NewPermanentCallback([&] { ++sum; }));
  const std::unique_ptr<Callback1<int>> callback(
      NewPermanentCallback1<int>([&](int number) { sum += number; }));
  closure->CheckIsRepeatable();
  callback->CheckIsRepeatable();
  // Each round adds 1 and 10, so two rounds give 22.
  for (int i = 0; i < 2; ++i) {
    closure->Run();
    callback->Run(10);
  }
  EXPECT_EQ(sum, 22);
}

TEST(CallbackDeathTest, OneShotClosureIsNotRepeatable) {
  testing::GTEST_FLAG(death_test_style) = "threadsafe";
  // CheckIsRepeatable() ends only the child process of the death test. Here the closure is never
  // run, so the unique_ptr has to delete it.
  const std::unique_ptr<Closure> closure(NewCallback([] {}));
  EXPECT_DEATH(
      closure->CheckIsRepeatable(),
      "A Closure made with NewCallback\\(\\) is not a repeatable callback!");
}

}  // namespace
