#ifndef RESEARCH_OMBRIN_TOOL_TFLITE_C_API_H_
#define RESEARCH_OMBRIN_TOOL_TFLITE_C_API_H_

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>

#include "tensorflow/lite/c/c_api.h"
#include "tensorflow/lite/c/common.h"

// TensorFlow Lite's C interface, with owners for its objects and the functions
// that its library has but its headers leave out:
//
//   const TfLiteModelPtr model = NewTfLiteModel(data, size);
//   if (model == nullptr) return false;
//   const TfLiteInterpreterOptionsPtr options(
//       TfLiteInterpreterOptionsCreate());
//   const TfLiteInterpreterPtr interpreter(
//       TfLiteInterpreterCreate(model.get(), options.get()));
//
// A model refers to the bytes that it was made from.

extern "C" {

// Null callbacks are allowed. Keeps `name`, copies the rest.
void TfLiteInterpreterOptionsAddCustomOp(TfLiteInterpreterOptions* options,
                                         const char* name,
                                         const TfLiteRegistration* registration,
                                         int32_t min_version,
                                         int32_t max_version);
void TfLiteInterpreterOptionsSetUseNNAPI(TfLiteInterpreterOptions* options,
                                         bool enable);
// A delegate that cannot be applied leaves an interpreter that runs on the CPU.
TfLiteStatus TfLiteInterpreterModifyGraphWithDelegate(
    const TfLiteInterpreter* interpreter, TfLiteDelegate* delegate);

}  // extern "C"

namespace research::ombrin {

struct TfLiteDeleter {
  void operator()(TfLiteModel* model) const { TfLiteModelDelete(model); }
  void operator()(TfLiteInterpreter* interpreter) const {
    TfLiteInterpreterDelete(interpreter);
  }
  void operator()(TfLiteInterpreterOptions* options) const {
    TfLiteInterpreterOptionsDelete(options);
  }
  void operator()(TfLiteIntArray* array) const { TfLiteIntArrayFree(array); }
};

using TfLiteModelPtr = std::unique_ptr<TfLiteModel, TfLiteDeleter>;
using TfLiteInterpreterPtr = std::unique_ptr<TfLiteInterpreter, TfLiteDeleter>;
using TfLiteInterpreterOptionsPtr =
    std::unique_ptr<TfLiteInterpreterOptions, TfLiteDeleter>;
using TfLiteIntArrayPtr = std::unique_ptr<TfLiteIntArray, TfLiteDeleter>;

// In place of TfLiteModelCreate, for models from files. Null if TensorFlow Lite
// cannot read the model or, damaged as it is, would crash later.
TfLiteModelPtr NewTfLiteModel(const void* data, size_t size);

// Calls something that may give tensors their memory. Models can ask for more
// than there is, which also is an error, in place of an exception.
TfLiteStatus TryToAllocate(const std::function<TfLiteStatus()>& function);

// An error reporter that writes warnings to this library's log:
//
//   TfLiteInterpreterOptionsSetErrorReporter(
//       options, LogTfLiteMessage, /*user_data=*/nullptr);
void LogTfLiteMessage(void* user_data, const char* format, va_list arguments);

}  // namespace research::ombrin

#endif  // RESEARCH_OMBRIN_TOOL_TFLITE_C_API_H_
