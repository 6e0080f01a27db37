/*
 * Lets a runtime execute once per Reset(), by means of a flag that both methods touch only under
 * the mutex.
 */
#include "research/ombrin/flow/opengl31/inference_context.h"

#include <utility>

namespace research::ombrin::flow::opengl {

InferenceContext::InferenceContext(std::unique_ptr<Runtime> runtime)
    : runtime_(std::move(runtime)) {}

util::Status InferenceContext::Execute(
    const std::function<void(float)>& progress) {
  // Held for the whole run, so a Reset() from another thread waits until it is over.
  const absl::MutexLock lock(&mutex_);
  if (is_executed_) {
    return util::FailedPreconditionError("InferenceContext is not reset");
  }
  is_executed_ = true;
  return runtime_->Execute(progress);
}

util::Status InferenceContext::Reset() {
  const absl::MutexLock lock(&mutex_);
  is_executed_ = false;
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
