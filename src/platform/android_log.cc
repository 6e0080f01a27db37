/*
 * Sends log lines to a sink if one is set, else to the phone's log if there is one. Formatted
 * lines take the same path once they are written to a buffer.
 */
#include "platform/android_log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

// Present on a phone, null elsewhere.
extern "C" __attribute__((weak)) int __android_log_write(int priority,
                                                         const char* tag,
                                                         const char* text);

namespace platform {
namespace {

std::atomic<AndroidLogSink> log_sink{nullptr};

}  // namespace

void AndroidLogWrite(int priority, const char* tag, const char* text) {
  // Loaded just once: a second load could return null after the check if another thread removed
  // the sink.
  if (const AndroidLogSink sink = log_sink.load(std::memory_order_acquire)) {
    sink(priority, tag, text);
  } else if (&__android_log_write != nullptr) {
    __android_log_write(priority, tag, text);
  }
}

void AndroidLogPrint(int priority, const char* tag, const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  // Cuts at 1023 characters and still ends the text with a null.
  vsnprintf(text, sizeof(text), format, arguments);
  va_end(arguments);
  AndroidLogWrite(priority, tag, text);
}

AndroidLogSink SetAndroidLogSink(AndroidLogSink sink) {
  return log_sink.exchange(sink, std::memory_order_acq_rel);
}

}  // namespace platform
