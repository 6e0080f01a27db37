// Stands in for TensorFlow Lite on processors that it has no build for: no
// model can be loaded, so that callers take their fallback. Without a model,
// the other functions have nothing that they could work on.

#include "tensorflow/lite/c/c_api.h"
#include "tensorflow/lite/c/common.h"

extern "C" {

// Null stands for a model that could not be read, whatever the buffer holds, so a caller that
// checks it stops before it needs options or an interpreter.
TfLiteModel* TfLiteModelCreate(const void*, size_t) { return nullptr; }
void TfLiteModelDelete(TfLiteModel*) {}

TfLiteInterpreterOptions* TfLiteInterpreterOptionsCreate() { return nullptr; }
void TfLiteInterpreterOptionsDelete(TfLiteInterpreterOptions*) {}
// The callback is dropped and never called, so a caller learns of a failure only from null
// pointers and status values.
void TfLiteInterpreterOptionsSetErrorReporter(
    TfLiteInterpreterOptions*, void (*)(void*, const char*, va_list), void*) {}
void TfLiteInterpreterOptionsSetUseNNAPI(TfLiteInterpreterOptions*, bool) {}
void TfLiteInterpreterOptionsAddCustomOp(TfLiteInterpreterOptions*, const char*,
                                         const TfLiteRegistration*, int32_t,
                                         int32_t) {}

TfLiteInterpreter* TfLiteInterpreterCreate(const TfLiteModel*,
                                           const TfLiteInterpreterOptions*) {
  return nullptr;
}
void TfLiteInterpreterDelete(TfLiteInterpreter*) {}
// An error, not success, so that the caller does not count on the delegate, which is left
// untouched.
TfLiteStatus TfLiteInterpreterModifyGraphWithDelegate(const TfLiteInterpreter*,
                                                      TfLiteDelegate*) {
  return kTfLiteError;
}
TfLiteStatus TfLiteInterpreterResizeInputTensor(TfLiteInterpreter*, int32_t,
                                                const int*, int32_t) {
  return kTfLiteError;
}
TfLiteStatus TfLiteInterpreterAllocateTensors(TfLiteInterpreter*) {
  return kTfLiteError;
}
TfLiteStatus TfLiteInterpreterInvoke(TfLiteInterpreter*) {
  return kTfLiteError;
}
// With a count of 0, a loop over the inputs ends before it asks for a tensor, which would be null.
int32_t TfLiteInterpreterGetInputTensorCount(const TfLiteInterpreter*) {
  return 0;
}
int32_t TfLiteInterpreterGetOutputTensorCount(const TfLiteInterpreter*) {
  return 0;
}
TfLiteTensor* TfLiteInterpreterGetInputTensor(const TfLiteInterpreter*,
                                              int32_t) {
  return nullptr;
}
const TfLiteTensor* TfLiteInterpreterGetOutputTensor(const TfLiteInterpreter*,
                                                     int32_t) {
  return nullptr;
}

TfLiteType TfLiteTensorType(const TfLiteTensor*) { return kTfLiteNoType; }
int32_t TfLiteTensorNumDims(const TfLiteTensor*) { return 0; }
int32_t TfLiteTensorDim(const TfLiteTensor*, int32_t) { return 0; }
// Agrees with the null data below: whoever copies as many bytes as this says copies none.
size_t TfLiteTensorByteSize(const TfLiteTensor*) { return 0; }
void* TfLiteTensorData(const TfLiteTensor*) { return nullptr; }
const char* TfLiteTensorName(const TfLiteTensor*) { return nullptr; }
TfLiteStatus TfLiteTensorCopyFromBuffer(TfLiteTensor*, const void*, size_t) {
  return kTfLiteError;
}
// Nothing is written to the buffer, so its old content must not be taken for a result.
TfLiteStatus TfLiteTensorCopyToBuffer(const TfLiteTensor*, void*, size_t) {
  return kTfLiteError;
}

TfLiteIntArray* TfLiteIntArrayCreate(int) { return nullptr; }
void TfLiteIntArrayFree(TfLiteIntArray*) {}
// A delegate is returned by value and cannot be null; the braces clear its fields instead,
// callbacks included.
TfLiteDelegate TfLiteDelegateCreate() { return {}; }

}  // extern "C"
