#include "korvane/apps/halide/common/runtime_trace.h"

#include <HalideRuntime.h>

#include <atomic>
#include <cinttypes>
#include <cstdint>
#include <cstdio>

#include "absl/time/clock.h"
#include "absl/time/time.h"

namespace korvane::halide {
namespace {

constexpr int32_t kMaxPrintedDepth = 3;

void PrintWithTimestamp(void* /*user_context*/, const char* message) {
  std::fprintf(stderr, "%" PRId64 " us %s", absl::ToUnixMicros(absl::Now()),
               message);
}

// Null for events that are not printed.
const char* GetEventName(halide_trace_event_code_t code) {
  switch (code) {
    case halide_trace_produce:
      return "Produce";
    case halide_trace_end_produce:
      return "End produce";
    case halide_trace_begin_pipeline:
      return "Begin pipeline";
    case halide_trace_end_pipeline:
      return "End pipeline";
    default:
      return nullptr;
  }
}

int32_t TraceProduceEvents(void* user_context,
                           const halide_trace_event_t* event) {
  static std::atomic<int32_t> produce_depth = {0};
  // A function's end is as deep as its beginning.
  const int32_t depth = event->event == halide_trace_produce ? ++produce_depth
                        : event->event == halide_trace_end_produce
                            ? produce_depth--
                            : produce_depth.load();
  const char* const name = GetEventName(event->event);
  if (name != nullptr && depth <= kMaxPrintedDepth) {
    char line[4096];
    std::snprintf(line, sizeof(line), "%s %s\n", name, event->func);
    halide_print(user_context, line);
  }
  return 0;
}

}  // namespace

void InstallRuntimeTraceHandlers() {
  halide_set_custom_print(&PrintWithTimestamp);
  halide_set_custom_trace(&TraceProduceEvents);
}

}  // namespace korvane::halide
