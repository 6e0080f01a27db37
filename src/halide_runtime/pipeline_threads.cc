#include "halide_runtime/pipeline_threads.h"

#include <HalideRuntime.h>

#include "absl/base/attributes.h"
#include "absl/base/const_init.h"
#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"

// Takes the place of the runtime's own function, which ends the threads when
// the process exits. But another thread may be running a pipeline then, and
// where the host has forked, they are not there.
extern "C" void halide_thread_pool_cleanup() {}

namespace halide_runtime {
namespace {

ABSL_CONST_INIT absl::Mutex mutex(absl::kConstInit);
int living ABSL_GUARDED_BY(mutex) = 0;
int number_before ABSL_GUARDED_BY(mutex) = 0;

}  // namespace

PipelineThreads::PipelineThreads(int number) {
  const absl::MutexLock lock(&mutex);
  const int previous = halide_set_num_threads(number);
  if (living++ == 0) number_before = previous;
}

PipelineThreads::~PipelineThreads() {
  const absl::MutexLock lock(&mutex);
  if (--living == 0) halide_set_num_threads(number_before);
}

void PipelineThreads::Use(int number) {
  const absl::MutexLock lock(&mutex);
  halide_set_num_threads(number);
}

}  // namespace halide_runtime
