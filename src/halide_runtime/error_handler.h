#ifndef HALIDE_RUNTIME_ERROR_HANDLER_H_
#define HALIDE_RUNTIME_ERROR_HANDLER_H_

namespace halide_runtime {

// Handles the errors of every Halide pipeline and of the Halide runtime in this
// process, from its load on: it logs the message and returns, whereupon the
// pipeline returns its error code. Nobody needs to call or install it; whatever
// links a pipeline gets it. The user context belongs to the pipeline's caller
// and stays unread.
void LogHalideError(void* user_context, const char* message);

}  // namespace halide_runtime

#endif  // HALIDE_RUNTIME_ERROR_HANDLER_H_
