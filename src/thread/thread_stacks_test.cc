/*
 * Checks that stacks of sleeping, blocked, vanished and calling threads are captured and printed
 * as promised. The fixture sets up the signal handler once for the suite, and Dump gathers the
 * output by thread name. Sleeper supplies a second registered thread that is known to be inside
 * SleepUntilDone.
 */
#include "thread/thread_stacks.h"

#include <pthread.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <map>
#include <string>
#include <thread>

#include "absl/base/attributes.h"
#include "base/log_capture.h"
#include "base/signal_policy.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::AllOf;
using testing::Contains;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
using testing::Pair;
using testing::UnorderedElementsAre;

// Not inlined, so that its name appears in the stack. It reports being asleep from within, so
// whoever sees the flag knows that the thread has got here.
ABSL_ATTRIBUTE_NOINLINE void SleepUntilDone(std::atomic<bool>* asleep,
                                            const std::atomic<bool>& done) {
  *asleep = true;
  while (!done) usleep(1000);
}

// A registered thread that sleeps in SleepUntilDone.
class Sleeper {
 public:
  // Returns only when the thread is registered and inside SleepUntilDone. With `blocks_signals`
  // the thread never runs the handler, as its mask holds the signal back.
  explicit Sleeper(bool blocks_signals = false) {
    thread_ = std::thread([this, blocks_signals] {
      if (blocks_signals) {
        sigset_t all;
        sigfillset(&all);
        pthread_sigmask(SIG_SETMASK, &all, nullptr);
      }
      // A made-up address that the test can look for in the creator line.
      void* creator = reinterpret_cast<void*>(0x10);
      RegisterLiveThread("sleeper", &creator, 1);
      SleepUntilDone(&asleep_, done_);
    });
    while (!asleep_) std::this_thread::yield();
  }
  ~Sleeper() {
    done_ = true;
    thread_.join();
  }

 private:
  std::atomic<bool> asleep_{false};
  std::atomic<bool> done_{false};
  std::thread thread_;
};

class ThreadStacksTest : public testing::Test {
 protected:
  // The policy is changed just for the set-up, the one moment it is asked about the handler. The
  // handler stays installed after the policy is back to its defaults.
  static void SetUpTestSuite() {
    CurrentSignalPolicy().list_decides = true;
    SetUpThreadStacks();
    CurrentSignalPolicy() = SignalPolicy();
  }
  // One test turns symbols off, and the flag would carry over to the next.
  void TearDown() override { FLAGS_symbolize_stack_traces = true; }

  // Prints all threads by the prefixes of their names.
  int Dump(absl::Duration wait) {
    return DumpThreadStacks(
        WhenBusy::kWait, wait,
        [this](const LiveThread& thread, const ThreadStack* stack) {
          PrintThreadStack(
              thread, stack, &AppendToString,
              &texts_[thread.name.substr(0, thread.name.find('/'))]);
        });
  }

  // Keyed by the name up to the slash, because the number behind it differs from run to run:
  // "sleeper/123" goes to "sleeper".
  std::map<std::string, std::string> texts_;
};

// A result of 0 means that both threads gave a stack. The two negative matches show that the
// capturing functions' own frames are skipped. Only the interrupted thread has a PC line, as the
// caller's `pc` is null.
TEST_F(ThreadStacksTest, EveryThreadShowsWhereItIs) {
  Sleeper sleeper;
  EXPECT_EQ(Dump(absl::Seconds(10)), 0);
  EXPECT_THAT(
      texts_,
      UnorderedElementsAre(
          Pair("main", AllOf(ContainsRegex("^--- Thread [0-9a-f]+ \\(name: "
                                           "main/[0-9]+\\) stack: ---\n"),
                             HasSubstr("EveryThreadShowsWhereItIs"),
                             Not(HasSubstr("DumpThreadStacks")))),
          Pair("sleeper",
               AllOf(HasSubstr("\nPC: @ "), HasSubstr("SleepUntilDone"),
                     Not(HasSubstr("RecordOwnStack")),
                     HasSubstr("\n      creator: 0x10\n")))));
}

TEST_F(ThreadStacksTest, ThreadThatBlocksTheSignalIsCountedAndNamed) {
  Sleeper sleeper(/*blocks_signals=*/true);
  // The signal stays pending, so the wait runs out after 50 ms and the thread is printed without
  // frames.
  EXPECT_EQ(Dump(absl::Milliseconds(50)), 1);
  EXPECT_THAT(texts_["sleeper"],
              AllOf(HasSubstr("(name: sleeper/"), Not(HasSubstr("@ "))));
}

TEST_F(ThreadStacksTest, ThreadThatVanishedEndsTheWaitAtOnce) {
  LiveThread vanished = {};
  // Once joined, the thread is gone and only its id remains. With an hour to wait, the test ends
  // soon only if the capture notices that.
  std::thread([&] { vanished.thread_id = gettid(); }).join();
  ThreadStack stack;
  EXPECT_FALSE(
      CaptureThreadStack(vanished, WhenBusy::kWait, absl::Hours(1), &stack));
}

// "  PC: 0x99" has 10 characters and each address adds 11 with its blank. Six make 76; the seventh
// would make 87 and moves to a new line. The zeroed LiveThread gives handle 0 and no creator line.
TEST_F(ThreadStacksTest, AddressesAloneStayBelowEightyCharacters) {
  FLAGS_symbolize_stack_traces = false;
  LiveThread thread = {};
  thread.name = "t/1";
  ThreadStack stack = {reinterpret_cast<void*>(0x99), {}, 7};
  for (int i = 0; i < stack.depth; ++i) {
    stack.frames[i] = reinterpret_cast<void*>(0x12345670 + i);
  }
  std::string text;
  PrintThreadStack(thread, &stack, &AppendToString, &text);
  EXPECT_EQ(text,
            "--- Thread 0 (name: t/1) stack: ---\n"
            "  PC: 0x99 0x12345670 0x12345671 0x12345672 0x12345673 "
            "0x12345674 0x12345675\n"
            "      0x12345676\n");
}

TEST_F(ThreadStacksTest, FailureHookLogsAllThreads) {
  Sleeper sleeper;
  base::LogCapture log;
  int argument;
  // The hook hands back the pointer it was given and does not look at what it points to.
  EXPECT_EQ(GetFailureHook()(&argument), &argument);
  EXPECT_THAT(log.Warnings(), Contains(HasSubstr("(name: main/")));
  EXPECT_THAT(log.Warnings(), Contains(HasSubstr("(name: sleeper/")));
  EXPECT_THAT(log.Warnings(), Contains("--- Memory map: ---\n"));
}

}  // namespace
