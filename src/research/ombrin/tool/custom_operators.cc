/*
 * Registers three custom operators so that an interpreter accepts models that name them. The
 * registered invoke function only reports an error, so running such an operator on the CPU fails.
 */
#include "research/ombrin/tool/custom_operators.h"

#include "research/ombrin/tool/tflite_operators.h"

namespace research::ombrin {
namespace {

// The name is a template argument because `invoke` is a plain function pointer and can't capture
// it.
template <const char* name>
TfLiteStatus FailOnCpu(TfLiteContext* context, TfLiteNode*) {
  context->ReportError(context, "%s is only available on the GPU.", name);
  return kTfLiteError;
}

template <const char* name>
void AddCustomOperator(TfLiteInterpreterOptions* options) {
  TfLiteRegistration registration = {};
  registration.builtin_code = kTfLiteCustom;
  registration.invoke = FailOnCpu<name>;
  TfLiteInterpreterOptionsAddCustomOp(options, name, &registration,
                                      /*min_version=*/1, /*max_version=*/1);
}

}  // namespace

void AddCustomOperators(TfLiteInterpreterOptions* options) {
  AddCustomOperator<kMaxPoolingWithArgmax2D>(options);
  AddCustomOperator<kMaxUnpooling2D>(options);
  AddCustomOperator<kConvolution2DTransposeBias>(options);
}

}  // namespace research::ombrin
