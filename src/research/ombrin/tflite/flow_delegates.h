#ifndef RESEARCH_OMBRIN_TFLITE_FLOW_DELEGATES_H_
#define RESEARCH_OMBRIN_TFLITE_FLOW_DELEGATES_H_

#include "research/ombrin/flow/opengl31/shader_code.h"
#include "research/ombrin/tool/tflite_c_api.h"

// Lets TensorFlow Lite run a model on the GPU, up to the first operator that
// the engine does not know:
//
//   FlowDelegateOptions options;
//   options.allow_precision_loss = true;
//   TfLiteDelegate* const delegate = NewFlowDelegate(options);
//   if (TfLiteInterpreterModifyGraphWithDelegate(interpreter, delegate) !=
//       kTfLiteOk) {
//     LOG(WARNING) << "The model runs on the CPU.";
//   }
//   ...
//   TfLiteInterpreterDelete(interpreter);
//   DeleteFlowDelegate(delegate);
//
// It works in the OpenGL ES context that is current when the delegate is
// applied, which must outlive the interpreter, or else in one of its own.
// Whatever is current at later calls comes back at their end.
namespace research::ombrin {

struct FlowDelegateOptions {
  // A finished buffer of workgroup_table.fbs, which must outlive the delegate,
  // or null.
  const void* workgroups = nullptr;
  // Intermediate tensors and constants are stored as 16-bit floats.
  bool allow_precision_loss = false;
  // With kTexture, constants become textures where they fit.
  flow::opengl::ObjectType preferred_obj_type =
      flow::opengl::ObjectType::kBuffer;
};

// The caller owns it. It must outlive the interpreters that it is applied to.
TfLiteDelegate* NewFlowDelegate(const FlowDelegateOptions& options);

// Null is allowed.
void DeleteFlowDelegate(TfLiteDelegate* delegate);

}  // namespace research::ombrin

#endif  // RESEARCH_OMBRIN_TFLITE_FLOW_DELEGATES_H_
