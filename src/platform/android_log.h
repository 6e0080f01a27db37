#ifndef PLATFORM_ANDROID_LOG_H_
#define PLATFORM_ANDROID_LOG_H_

// The system log of an Android phone. On a machine without one, lines vanish
// unless a sink takes them:
//
//   platform::SetAndroidLogSink([](int priority, const char* tag,
//                                  const char* text) { ... });
//
// Any thread may log; the sink must bear calls from several at once.
namespace platform {

enum AndroidLogPriority {
  kAndroidLogVerbose = 2,
  kAndroidLogDebug = 3,
  kAndroidLogInfo = 4,
  kAndroidLogWarn = 5,
  kAndroidLogError = 6,
  kAndroidLogFatal = 7,
};

using AndroidLogSink = void (*)(int priority, const char* tag,
                                const char* text);

void AndroidLogWrite(int priority, const char* tag, const char* text);

// Lines longer than 1023 characters are cut there, as the phone's log does.
void AndroidLogPrint(int priority, const char* tag, const char* format, ...)
    __attribute__((format(printf, 3, 4)));

// Takes all lines in place of the system's log; null gives them back to it.
// Returns the sink that was in force.
AndroidLogSink SetAndroidLogSink(AndroidLogSink sink);

}  // namespace platform

#endif  // PLATFORM_ANDROID_LOG_H_
