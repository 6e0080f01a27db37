#ifndef BASE_LOG_H_
#define BASE_LOG_H_

#include <atomic>
#include <cstdint>
#include <ctime>
#include <memory>
#include <ostream>
#include <stdexcept>
#include <streambuf>
#include <string>
#include <vector>

#include "absl/strings/string_view.h"
#include "absl/time/time.h"

// The process's log:
//
//   LOG(INFO) << "Opened " << path;
//   PLOG(ERROR) << "Cannot open " << path;  // Adds the text of errno.
//   LOG(FATAL) << "No way on.";             // Ends the process.
//   LOG_FIRST_N(WARNING, 1) << "Said once per process.";
//
// A message is written when its statement ends: to the Android log under the
// tag "native", to standard error and to every registered LogSink. Any thread
// may log. errno survives.

#define LOG(severity) BASE_LOG_##severity
#define PLOG(severity) LOG(severity).AppendErrno()

// Logs the first n times, or the 1st, 2nd, 4th, 8th ... time that this
// statement is reached.
#define LOG_FIRST_N(severity, n)  \
  BASE_LOG_OCCASIONALLY(severity, \
                        ::base_logging::LogFirstN(BASE_LOG_STATIC_COUNTER, n))
#define LOG_EVERY_POW_2(severity) \
  BASE_LOG_OCCASIONALLY(severity, \
                        ::base_logging::LogEveryPow2(BASE_LOG_STATIC_COUNTER))

#define BASE_LOG_INFO ::base_logging::LogMessage(__FILE__, __LINE__)
#define BASE_LOG_WARNING \
  ::base_logging::LogMessage(__FILE__, __LINE__, ::base_logging::WARNING)
#define BASE_LOG_ERROR \
  ::base_logging::LogMessage(__FILE__, __LINE__, ::base_logging::ERROR)
#define BASE_LOG_FATAL ::base_logging::LogMessageFatal(__FILE__, __LINE__)

#define BASE_LOG_STATIC_COUNTER                 \
  []() -> std::atomic<uint32_t>* {              \
    static std::atomic<uint32_t> counter = {0}; \
    return &counter;                            \
  }()
#define BASE_LOG_OCCASIONALLY(severity, condition) \
  !(condition) ? static_cast<void>(0)              \
               : ::base_logging::LogMessageVoidify() & LOG(severity)

namespace base {

// The text of an error number. Keeps errno.
std::string StrError(int error);

}  // namespace base

namespace base_logging {

enum Severity { INFO = 0, WARNING = 1, ERROR = 2, FATAL = 3 };

// What a LogSink learns about a message. The pointers are valid during the
// call.
struct LogMessageRecord {
  const char* full_path;
  const char* base_name;  // Points into full_path.
  int32_t line;
  int32_t severity;
  absl::Time time;
  struct tm local_time;
  absl::string_view message;  // Without location and final newline.
  int32_t verbosity = -1;     // The level of a VLOG, -1 for others.
};

// Receives every message. Calls of Send never overlap. What a sink logs itself
// reaches no sink.
class LogSink {
 public:
  virtual ~LogSink() = default;
  virtual void Send(const LogMessageRecord& record) = 0;
  // Called after Send, while other threads may send.
  virtual void WaitUntilSent() {}
};

// The caller keeps the sink, and removes it before it ends. Not to be called
// from inside a sink. RemoveLogSink returns once no thread uses the sink any
// more.
void AddLogSink(LogSink* sink);
void RemoveLogSink(LogSink* sink);

// The body of a log statement. Use the macros above, except to report on behalf
// of another place or to capture the text.
class LogMessage {
 public:
  LogMessage(const char* file, int line) : LogMessage(file, line, INFO) {}
  // A negative severity means INFO, one above FATAL means ERROR.
  LogMessage(const char* file, int line, int severity);
  LogMessage(const LogMessage&) = delete;
  LogMessage& operator=(const LogMessage&) = delete;
  ~LogMessage();

  std::ostream& stream() { return stream_; }

  template <typename T>
  LogMessage& operator<<(const T& value) {
    stream_ << value;
    return *this;
  }
  LogMessage& operator<<(const char* text);  // Null prints "(null)".
  LogMessage& operator<<(char* text) {
    return *this << static_cast<const char*>(text);
  }
  LogMessage& operator<<(std::ostream& (*manipulator)(std::ostream&)) {
    stream_ << manipulator;
    return *this;
  }
  LogMessage& operator<<(std::ios_base& (*manipulator)(std::ios_base&)) {
    stream_ << manipulator;
    return *this;
  }

  // Marks the message as a verbose one of the given level.
  LogMessage& WithVerbosity(int level);
  // Ends the text with the error that errno named when the statement began.
  LogMessage& AppendErrno();
  LogMessage& AppendCheckFailed(const char* condition);
  LogMessage& SetFileAndLine(const char* file, int line);

  // Appends the text to a list instead of logging it.
  LogMessage& CaptureInto(std::vector<std::string>* list);
  // Copies the text besides logging it.
  LogMessage& CopyInto(std::string* text);

 protected:
  void Flush();
  [[noreturn]] void Throw();

 private:
  class MessageStreamBuffer : public std::streambuf {
   public:
    explicit MessageStreamBuffer(std::string* text) : text_(text) {}

   protected:
    int_type overflow(int_type character) override;
    std::streamsize xsputn(const char* text, std::streamsize size) override;

   private:
    std::string* const text_;
  };

  void SendToAndroidLog(const std::string& line) const;
  void SendToSinks() const;

  const int32_t saved_errno_;
  std::unique_ptr<LogMessageRecord> record_;  // Null once it was thrown.
  std::string text_;
  MessageStreamBuffer buffer_{&text_};
  std::ostream stream_{&buffer_};
  bool append_errno_ = false;
  std::vector<std::string>* capture_list_ = nullptr;
  std::string* capture_text_ = nullptr;
};

// Tells the compiler, too, that nothing runs after a fatal message.
class LogMessageFatal : public LogMessage {
 public:
  LogMessageFatal(const char* file, int line) : LogMessage(file, line, FATAL) {}
  [[noreturn]] ~LogMessageFatal() noexcept(false);
};

// A fatal message that did not end the process.
struct FatalError : std::runtime_error {
  using std::runtime_error::runtime_error;
  std::string place;  // "file.cc:12"
};

// While one lives, failed checks and fatal messages of its thread throw a
// FatalError with their text instead of logging it and ending the process:
//
//   try {
//     const ThrowingFatalMessages throwing;
//     Translate(&program);
//   } catch (const FatalError& error) {
//     return util::InternalError(error.what());
//   }
//
// Only for work on data that nobody needs once it has failed.
class ThrowingFatalMessages {
 public:
  ThrowingFatalMessages();
  ThrowingFatalMessages(const ThrowingFatalMessages&) = delete;
  ThrowingFatalMessages& operator=(const ThrowingFatalMessages&) = delete;
  ~ThrowingFatalMessages();
};

// Gives a log statement the type void, so that it can stand behind a ?:.
struct LogMessageVoidify {
  void operator&(const LogMessage&) const {}
};

// Counters behind LOG_FIRST_N and LOG_EVERY_POW_2. Racing threads may lose a
// count, which only changes who logs.
bool LogFirstN(std::atomic<uint32_t>* counter, uint32_t n);
bool LogEveryPow2(std::atomic<uint32_t>* counter);

// Abseil's raw log lines show their time in this zone, and in seconds since
// 1970 without one. The zone must live as long as the process.
void SetRawLogTimeZone(const absl::TimeZone* zone);

}  // namespace base_logging

#endif  // BASE_LOG_H_
