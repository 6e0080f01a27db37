#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_INFERENCE_CONTEXT_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_INFERENCE_CONTEXT_H_

#include <functional>
#include <memory>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "research/ombrin/flow/opengl31/runtime.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// A compiled model with the buffers that it works in, see CompiledModel. The GL
// context that was current when it was made must be current for Execute() and
// at the end.
class InferenceContext {
 public:
  explicit InferenceContext(std::unique_ptr<Runtime> runtime);

  // Computes the outputs from the inputs. Tells which part is done, up to 1.
  // Every run, even one that failed, wants a Reset() before the next.
  util::Status Execute(const std::function<void(float)>& progress);
  util::Status Reset();

 private:
  absl::Mutex mutex_;
  const std::unique_ptr<Runtime> runtime_ ABSL_PT_GUARDED_BY(mutex_);
  bool is_executed_ ABSL_GUARDED_BY(mutex_) = false;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_INFERENCE_CONTEXT_H_
