#include "research/ombrin/tool/tflite_c_api.h"

#include <cstdio>

#include "base/log.h"

namespace research::ombrin {

void LogTfLiteMessage(void*, const char* format, va_list arguments) {
  char message[1024];
  vsnprintf(message, sizeof(message), format, arguments);
  LOG(WARNING) << "TensorFlow Lite: " << message;
}

}  // namespace research::ombrin
