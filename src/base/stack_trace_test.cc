/*
 * Takes real stacks through small functions that are never inlined and looks for their names, then
 * feeds in made-up addresses to pin down the format. The named functions still have work to do
 * after the call, since a call in tail position could replace their frame. The flag and the hook
 * are global, so the fixture resets both after each test.
 */
#include "base/stack_trace.h"

#include <cerrno>
#include <sstream>
#include <vector>

#include "absl/base/attributes.h"
#include "absl/strings/str_split.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;

ABSL_ATTRIBUTE_NOINLINE std::string TraceOfInner() {
  std::string trace = CurrentStackTrace();
  trace += "end\n";  // Keeps this function on the stack during the call.
  return trace;
}

ABSL_ATTRIBUTE_NOINLINE std::string TraceOfOuter() {
  return "outer\n" + TraceOfInner();
}

ABSL_ATTRIBUTE_NOINLINE std::string DumpSkipping(int skip) {
  std::string trace;
  DumpStackTrace(skip, &AppendToString, &trace);
  return trace + "end\n";
}

std::vector<std::string> Lines(const std::string& text) {
  return absl::StrSplit(text, '\n');
}

class StackTraceTest : public testing::Test {
 protected:
  void TearDown() override {
    FLAGS_symbolize_stack_traces = true;
    SetStackTraceHook(nullptr);
  }
};

TEST_F(StackTraceTest, CurrentStackTraceBeginsWithItsCaller) {
  const std::vector<std::string> lines = Lines(TraceOfOuter());
  ASSERT_GT(lines.size(), 4u);
  EXPECT_EQ(lines[1], "Stack trace:");
  EXPECT_THAT(lines[2], ContainsRegex("^    @ +0x[0-9a-f]+  .*TraceOfInner"));
  EXPECT_THAT(lines[3], HasSubstr("TraceOfOuter"));
}

TEST_F(StackTraceTest, SkipLeavesOutInnermostFunctions) {
  EXPECT_THAT(Lines(DumpSkipping(0))[0], HasSubstr("DumpSkipping"));
  // Skipping one leaves out DumpSkipping itself. The next frame is the test body, whose class name
  // contains the test's name.
  EXPECT_THAT(Lines(DumpSkipping(1))[0], HasSubstr("SkipLeavesOut"));
}

// Log messages are written by destructors, which cannot throw.
struct Message {
  ABSL_ATTRIBUTE_NOINLINE ~Message() {
    void* frames[kMaxStackFrames];
    *depth = CaptureStack(frames, kMaxStackFrames, 0);
  }
  int* depth;
};

TEST_F(StackTraceTest, DestructorsHaveCallersToo) {
  void* frames[kMaxStackFrames];
  int depth;
  { Message message = {&depth}; }
  // Both captures start at the function that calls CaptureStack(), and the destructor is one call
  // deeper. The difference would vanish if kMaxStackFrames cut both stacks short.
  EXPECT_EQ(depth, CaptureStack(frames, kMaxStackFrames, 0) + 1);
}

TEST_F(StackTraceTest, AddressWithoutSymbolIsUnknown) {
  void* frame = reinterpret_cast<void*>(0x20);
  std::string text;
  DumpPCAndStackTrace(reinterpret_cast<void*>(0x10), &frame, 1, &AppendToString,
                      &text);
  // The width of 10 puts six spaces in front of "0x10", besides the one after the @.
  EXPECT_EQ(text,
            "PC: @       0x10  (unknown)\n"
            "    @       0x20  (unknown)\n");
}

TEST_F(StackTraceTest, WithoutSymbolsOnlyAddressesAreWritten) {
  FLAGS_symbolize_stack_traces = false;
  void* frame = reinterpret_cast<void*>(0x20);
  std::ostringstream text;
  DumpPCAndStackTrace(nullptr, &frame, 1, &AppendToStream, &text);
  EXPECT_EQ(text.str(), "    @       0x20\n");
}

TEST_F(StackTraceTest, HookReceivesTheDumpedFrames) {
  SetStackTraceHook(
      [](void* const* frames, int depth, DebugWriter writer, void* argument) {
        if (depth > 0 && frames[0] != nullptr) writer("hooked\n", argument);
      });
  // The hook runs after the last frame is written and before DumpSkipping adds its own "end".
  EXPECT_THAT(DumpSkipping(0), EndsWith("hooked\nend\n"));
}

TEST_F(StackTraceTest, StderrWriterKeepsErrno) {
  testing::internal::CaptureStderr();
  errno = 42;
  WriteToStderr("a line\n", nullptr);
  EXPECT_EQ(errno, 42);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "a line\n");
}

}  // namespace
