#include "korvane/apps/halide/common/runtime_trace.h"

#include <HalideRuntime.h>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::halide {
namespace {

using testing::MatchesRegex;

void Trace(halide_trace_event_code_t code, const char* function) {
  halide_trace_event_t event = {};
  event.event = code;
  event.func = function;
  EXPECT_EQ(halide_trace(nullptr, &event), 0);
}

TEST(RuntimeTraceTest, TellsOfPipelinesAndTheirOutermostFunctions) {
  InstallRuntimeTraceHandlers();
  const char* const functions[] = {"a", "b", "c", "d", "e"};
  // The depth returns to 0, so both times are alike.
  for (int i = 0; i < 2; ++i) {
    testing::internal::CaptureStderr();
    Trace(halide_trace_begin_pipeline, "p");
    for (int depth = 0; depth < 5; ++depth) {
      Trace(halide_trace_produce, functions[depth]);
    }
    Trace(halide_trace_consume, "e");
    for (int depth = 4; depth >= 0; --depth) {
      Trace(halide_trace_end_produce, functions[depth]);
    }
    Trace(halide_trace_end_pipeline, "p");
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                MatchesRegex("[0-9]+ us Begin pipeline p\n"
                             "[0-9]+ us Produce a\n"
                             "[0-9]+ us Produce b\n"
                             "[0-9]+ us Produce c\n"
                             "[0-9]+ us End produce c\n"
                             "[0-9]+ us End produce b\n"
                             "[0-9]+ us End produce a\n"
                             "[0-9]+ us End pipeline p\n"));
  }
}

}  // namespace
}  // namespace korvane::halide
