/*
 * Walks the stack with the unwinder into an array of addresses and then writes them one line at a
 * time through the caller's writer. CurrentStackTrace() calls DumpStackTrace(), which calls
 * CaptureStack(); each accounts for its own frame in the skip count, which would go wrong if one
 * were inlined. After a dump of the current stack, the hook, if set, receives the same frames and
 * writer.
 */
#include "base/stack_trace.h"

#include <unistd.h>
#include <unwind.h>

#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <ostream>

#include "absl/base/attributes.h"
#include "absl/debugging/symbolize.h"

bool FLAGS_symbolize_stack_traces = true;

namespace {

constexpr int kAddressWidth = 10;

std::atomic<StackTraceHook> stack_trace_hook{nullptr};

struct Capture {
  void** frames;
  int max_depth;
  int skip;
  int depth;
};

// The unwinder calls this for each frame, innermost first. _URC_NO_REASON asks for the next one,
// and the other result ends the walk. The depth test comes before the write, so a max_depth of 0
// stores nothing.
_Unwind_Reason_Code AddFrame(_Unwind_Context* context, void* argument) {
  Capture* const capture = static_cast<Capture*>(argument);
  void* const pc = reinterpret_cast<void*>(_Unwind_GetIP(context));
  if (pc == nullptr || capture->depth == capture->max_depth) {
    return _URC_END_OF_STACK;
  }
  if (capture->skip > 0) {
    --capture->skip;
  } else {
    capture->frames[capture->depth++] = pc;
  }
  return _URC_NO_REASON;
}

// A return address can lie behind the end of a function that never returns, so
// the instruction before it names the caller.
bool Symbolize(void* pc, char* symbol, int size) {
  const void* const call =
      reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(pc) - 1);
  // Where the byte before has no symbol, pc itself is tried.
  return absl::Symbolize(call, symbol, size) ||
         absl::Symbolize(pc, symbol, size);
}

void DumpSymbolizedPC(void* pc, const char* prefix, DebugWriter writer,
                      void* argument) {
  char symbol[1024];
  const bool known = Symbolize(pc, symbol, sizeof(symbol));
  char line[1024];
  const int length = snprintf(line, sizeof(line), "%s@ %*p  %s\n", prefix,
                              kAddressWidth, pc, known ? symbol : "(unknown)");
  // snprintf returns the length it wanted. From 1024 on, the text was cut to 1023 characters, and
  // the last of them, at index 1022, becomes the newline that ends each line.
  if (length >= static_cast<int>(sizeof(line))) line[sizeof(line) - 2] = '\n';
  writer(line, argument);
}

void DumpPC(void* pc, const char* prefix, DebugWriter writer, void* argument) {
  if (FLAGS_symbolize_stack_traces) {
    DumpSymbolizedPC(pc, prefix, writer, argument);
    return;
  }
  char line[100];
  snprintf(line, sizeof(line), "%s@ %*p\n", prefix, kAddressWidth, pc);
  writer(line, argument);
}

}  // namespace

void WriteToStderr(const char* line, void*) {
  const int saved_errno = errno;
  size_t left = strlen(line);
  // write() may take only part of the line, or a signal may interrupt it; both cases go on with
  // what is left. Any other failure gives up the rest.
  while (left > 0) {
    const ssize_t written = write(STDERR_FILENO, line, left);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) break;
    line += written;
    left -= written;
  }
  errno = saved_errno;
}

void AppendToString(const char* line, void* string) {
  static_cast<std::string*>(string)->append(line);
}

void AppendToStream(const char* line, void* ostream) {
  *static_cast<std::ostream*>(ostream) << line;
}

// Unwind tables lead through optimised code; Abseil's stack traces would need
// frame pointers, which such code does not keep.
ABSL_ATTRIBUTE_NOINLINE int CaptureStack(void** frames, int max_depth,
                                         int skip) {
  // The unwinder reports this function first, hence the extra 1. For CurrentStackTrace() the count
  // becomes 3: itself, DumpStackTrace() and CaptureStack().
  Capture capture = {frames, max_depth, skip + 1, 0};
  _Unwind_Backtrace(&AddFrame, &capture);
  return capture.depth;
}

ABSL_ATTRIBUTE_NOINLINE void DumpStackTrace(int skip, DebugWriter writer,
                                            void* argument) {
  void* frames[kMaxStackFrames];
  const int depth = CaptureStack(frames, kMaxStackFrames, skip + 1);
  DumpPCAndStackTrace(nullptr, frames, depth, writer, argument);
  // Pairs with the release in SetStackTraceHook(), so the hook sees what its setter wrote before.
  const StackTraceHook hook = stack_trace_hook.load(std::memory_order_acquire);
  if (hook != nullptr) hook(frames, depth, writer, argument);
}

void DumpPCAndStackTrace(void* pc, void* const* frames, int depth,
                         DebugWriter writer, void* argument) {
  if (pc != nullptr) DumpPC(pc, "PC: ", writer, argument);
  for (int i = 0; i < depth; ++i) DumpPC(frames[i], "    ", writer, argument);
}

ABSL_ATTRIBUTE_NOINLINE std::string CurrentStackTrace() {
  std::string trace = "Stack trace:\n";
  DumpStackTrace(1, &AppendToString, &trace);
  return trace;
}

void SetStackTraceHook(StackTraceHook hook) {
  stack_trace_hook.store(hook, std::memory_order_release);
}
