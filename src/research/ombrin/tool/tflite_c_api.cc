#include "research/ombrin/tool/tflite_c_api.h"

#include <cstdio>
#include <new>

#include "base/log.h"

namespace research::ombrin {

TfLiteStatus TryToAllocate(const std::function<TfLiteStatus()>& function) {
  try {
    return function();
  } catch (const std::bad_alloc&) {
    LOG(ERROR) << "There is not enough memory for the model's tensors.";
    return kTfLiteError;
  }
}

void LogTfLiteMessage(void*, const char* format, va_list arguments) {
  char message[1024];
  vsnprintf(message, sizeof(message), format, arguments);
  LOG(WARNING) << "TensorFlow Lite: " << message;
}

}  // namespace research::ombrin
