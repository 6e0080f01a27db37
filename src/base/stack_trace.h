#ifndef BASE_STACK_TRACE_H_
#define BASE_STACK_TRACE_H_

#include <string>

// Writes call stacks line by line through a writer of the caller's choice:
//
//   DumpStackTrace(0, &WriteToStderr, nullptr);
//
// Lines are formatted on the stack, so with WriteToStderr a dump needs no heap.
// Any thread may dump; a writer serves one dump at a time.

// Receives one finished line, newline included, and the caller's argument.
using DebugWriter = void (*)(const char* line, void* argument);

void WriteToStderr(const char* line, void* unused);  // Keeps errno.
void AppendToString(const char* line, void* string);
void AppendToStream(const char* line, void* ostream);

constexpr int kMaxStackFrames = 32;

// Return addresses of the current stack, innermost first, without the `skip`
// innermost functions; 0 begins with the caller. Returns their number. May run
// in a signal handler.
int CaptureStack(void** frames, int max_depth, int skip);

// Whether lines name the functions. Addresses alone are written without it.
extern bool FLAGS_symbolize_stack_traces;

// Writes the current stack without its innermost `skip` functions; 0 begins
// with the caller.
void DumpStackTrace(int skip, DebugWriter writer, void* argument);

// Writes a stack that was taken before, headed by `pc` unless that is null.
void DumpPCAndStackTrace(void* pc, void* const* frames, int depth,
                         DebugWriter writer, void* argument);

// "Stack trace:\n" and the caller's stack.
std::string CurrentStackTrace();

// Called after each dump of the current stack with what was dumped.
using StackTraceHook = void (*)(void* const* frames, int depth,
                                DebugWriter writer, void* argument);
void SetStackTraceHook(StackTraceHook hook);

#endif  // BASE_STACK_TRACE_H_
