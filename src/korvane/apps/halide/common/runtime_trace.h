#ifndef KORVANE_APPS_HALIDE_COMMON_RUNTIME_TRACE_H_
#define KORVANE_APPS_HALIDE_COMMON_RUNTIME_TRACE_H_

namespace korvane::halide {

// From now on, all that Halide's runtime prints goes to standard error with the
// time before it. Pipelines that were compiled with tracing tell there when
// they begin and end, and the same of their three outermost functions.
void InstallRuntimeTraceHandlers();

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_COMMON_RUNTIME_TRACE_H_
