#ifndef IPU_RUNTIME_REPORT_H_
#define IPU_RUNTIME_REPORT_H_

#include <string>

#include "korvane/host_sw/api/imx.h"

// How this folder says that something failed: through Halide's error handler,
// as pipelines do. The texts are those that tools look for.
namespace ipu_runtime {

// Failures that Halide has no number for.
constexpr int kFailure = -1;

// Both return kFailure, for the caller to hand on.
int Report(const std::string& text, void* user_context = nullptr);
int ReportUnmet(const std::string& condition);

// Whether a call of the host API has worked. If not, reports it.
bool Succeeds(ImxError error, const char* call);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_REPORT_H_
