#ifndef LLV_PIPELINES_ERROR_HANDLER_H_
#define LLV_PIPELINES_ERROR_HANDLER_H_

namespace llv_pipelines {

// Handles the errors of every Halide pipeline and of the Halide runtime in this
// process, from its load on: it logs the message and returns, whereupon the
// pipeline returns its error code. Nobody needs to call or install it; whatever
// links a pipeline gets it. The user context belongs to the pipeline's caller
// and stays unread.
void LogHalideError(void* user_context, const char* message);

}  // namespace llv_pipelines

#endif  // LLV_PIPELINES_ERROR_HANDLER_H_
