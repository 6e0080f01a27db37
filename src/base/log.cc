/*
 * Gathers the text of a log statement in a LogMessage and delivers it when that object is
 * destroyed: to Android's log and standard error, then to the registered sinks. Fatal messages
 * then abort, or throw instead of being delivered while the thread has a ThrowingFatalMessages.
 * Captured messages go to a list only. Abseil's raw logging is tied in through hooks that are
 * installed during static initialisation.
 */
#include "base/log.h"

#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <locale>

#include "absl/base/internal/raw_logging.h"
#include "absl/strings/str_cat.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/clock.h"
#include "base/stack_trace.h"
#include "platform/android_log.h"

namespace base {
namespace {

// strerror_r comes in two forms. This one returns the text.
const char* ErrorText(const char* result, const char* /*buffer*/) {
  return result;
}
// This one fills the buffer and returns an error number.
[[maybe_unused]] const char* ErrorText(int result, const char* buffer) {
  return result == 0 ? buffer : "";
}

}  // namespace

std::string StrError(int error) {
  const int saved_errno = errno;
  char buffer[100] = "";
  // The return type of strerror_r picks the matching ErrorText.
  std::string text =
      ErrorText(strerror_r(error, buffer, sizeof(buffer)), buffer);
  if (text.empty()) text = absl::StrCat("Unknown error ", error);
  errno = saved_errno;
  return text;
}

}  // namespace base

namespace base_logging {
namespace {

constexpr char kTag[] = "native";

// Threads may log while the process exits, so the sinks and their locks stay.
struct Sinks {
  // Taken in this order.
  absl::Mutex list_mutex;
  // Senders hold list_mutex only as readers, so this is what keeps two threads from calling Send
  // at once.
  absl::Mutex send_mutex;
  std::vector<LogSink*> list ABSL_GUARDED_BY(list_mutex);
};

Sinks& GetSinks() {
  static Sinks* const sinks = new Sinks;
  return *sinks;
}

// Set while the thread serves sinks. A sink that logs would otherwise call itself without end or
// wait for a lock its own thread holds.
thread_local bool inside_sinks = false;

// How many ThrowingFatalMessages the thread has.
thread_local int throwing_scopes = 0;

std::atomic<const absl::TimeZone*> raw_log_time_zone{nullptr};

int ClampSeverity(int severity) {
  if (severity < INFO) return INFO;
  // A number above FATAL becomes ERROR, so an unknown severity does not end the process.
  return severity > FATAL ? ERROR : severity;
}

const char* BaseName(const char* path) {
  const char* const slash = strrchr(path, '/');
  return slash == nullptr ? path : slash + 1;
}

int AndroidPriority(const LogMessageRecord& record) {
  switch (record.severity) {
    case WARNING:
      return platform::kAndroidLogWarn;
    case ERROR:
      return platform::kAndroidLogError;
    case FATAL:
      return platform::kAndroidLogFatal;
  }
  // Only INFO gets here, so the verbosity does not lower warnings or errors.
  if (record.verbosity >= 2) return platform::kAndroidLogVerbose;
  return record.verbosity == 1 ? platform::kAndroidLogDebug
                               : platform::kAndroidLogInfo;
}

char SeverityLetter(absl::LogSeverity severity) {
  const int value = static_cast<int>(severity);
  return value < INFO || value > FATAL ? 'U' : "IWEF"[value];
}

// Abseil reports its own troubles through these hooks.

void LogForAbseil(absl::LogSeverity severity, const char* file, int line,
                  const std::string& message) {
  LogMessage(file, line, static_cast<int>(severity)) << message;
}

// Runs in signal handlers, too: no locks, no heap.
bool WriteRawLogPrefix(absl::LogSeverity severity, const char* file, int line,
                       char** buffer, int* room) {
  struct timeval now;
  gettimeofday(&now, nullptr);
  int month = 0, day = 0, hour = 0, minute = 0;
  // Without a time zone the other fields stay 0 and this prints all seconds since 1970, as in
  // "I0000 00:00:1700000000".
  long long second = now.tv_sec;
  if (const absl::TimeZone* const zone = raw_log_time_zone.load()) {
    const absl::CivilSecond civil =
        absl::ToCivilSecond(absl::TimeFromTimeval(now), *zone);
    month = civil.month();
    day = civil.day();
    hour = civil.hour();
    minute = civil.minute();
    second = civil.second();
  }
  const char* const base_name = absl::raw_logging_internal::Basename(
      file, static_cast<int>(strlen(file)));
  const int size = snprintf(
      *buffer, *room, "%c%02d%02d %02d:%02d:%02lld.%06ld %7u %s:%d] RAW: ",
      SeverityLetter(severity), month, day, hour, minute, second,
      static_cast<long>(now.tv_usec),
      static_cast<unsigned>(syscall(SYS_gettid)), base_name, line);
  // snprintf returns the length it needed, even when it cut the text. Pointer and room move only
  // if everything fitted, so a cut prefix is overwritten by what follows.
  if (size >= 0 && size < *room) {
    *buffer += size;
    *room -= size;
  }
  // True lets the message itself be written.
  return true;
}

void AbortWithStackTrace(const char* /*file*/, int /*line*/,
                         const char* /*text*/, const char* /*prefix_end*/,
                         const char* /*text_end*/) {
  DumpStackTrace(/*skip=*/1, &WriteToStderr, nullptr);
  abort();
}

[[maybe_unused]] const bool hooks_installed = [] {
  absl::raw_logging_internal::RegisterInternalLogFunction(&LogForAbseil);
  absl::raw_logging_internal::RegisterLogFilterAndPrefixHook(
      &WriteRawLogPrefix);
  absl::raw_logging_internal::RegisterAbortHook(&AbortWithStackTrace);
  return true;
}();

}  // namespace

void AddLogSink(LogSink* sink) {
  Sinks& sinks = GetSinks();
  absl::MutexLock lock(&sinks.list_mutex);
  sinks.list.push_back(sink);
}

// Waits for deliveries under way, as they hold list_mutex until WaitUntilSent is through. Once
// this returns, the list no longer leads to the sink. A sink must not call this from its own Send,
// which would wait for itself.
void RemoveLogSink(LogSink* sink) {
  Sinks& sinks = GetSinks();
  absl::MutexLock lock(&sinks.list_mutex);
  sinks.list.erase(std::remove(sinks.list.begin(), sinks.list.end(), sink),
                   sinks.list.end());
}

LogMessage::LogMessage(const char* file, int line, int severity)
    : saved_errno_(errno), record_(std::make_unique<LogMessageRecord>()) {
  SetFileAndLine(file, line);
  record_->severity = ClampSeverity(severity);
  record_->time = absl::Now();
  const time_t seconds = absl::ToTimeT(record_->time);
  localtime_r(&seconds, &record_->local_time);
  stream_.imbue(std::locale::classic());  // Not that of the host's language.
  stream_.setf(std::ios_base::showbase);
}

LogMessage::~LogMessage() {
  // Throw clears the record. This destructor still runs while the exception leaves
  // ~LogMessageFatal, and without the test it would use the cleared record.
  if (record_ == nullptr) return;
  Flush();
  if (record_->severity == FATAL) abort();
  // Lets callers log between a failing call and their own look at errno.
  errno = saved_errno_;
}

// Destructors are noexcept unless told otherwise, and a throw from one would then terminate the
// process. The scope count affects only this class: a plain LogMessage of severity FATAL aborts
// regardless.
LogMessageFatal::~LogMessageFatal() noexcept(false) {
  if (throwing_scopes > 0) Throw();
  Flush();
  abort();
}

// A count rather than a mark, so that scopes can be nested; the inner one's end leaves the outer
// one in force.
ThrowingFatalMessages::ThrowingFatalMessages() { ++throwing_scopes; }

ThrowingFatalMessages::~ThrowingFatalMessages() { --throwing_scopes; }

LogMessage& LogMessage::operator<<(const char* text) {
  stream_ << (text == nullptr ? "(null)" : text);
  return *this;
}

LogMessage& LogMessage::WithVerbosity(int level) {
  record_->verbosity = std::max(level, 0);
  return *this;
}

// Only leaves a mark. Flush adds the text, so it follows everything streamed later and describes
// the errno saved at construction.
LogMessage& LogMessage::AppendErrno() {
  append_errno_ = true;
  return *this;
}

LogMessage& LogMessage::AppendCheckFailed(const char* condition) {
  return *this << "Check failed: " << condition << " ";
}

LogMessage& LogMessage::SetFileAndLine(const char* file, int line) {
  record_->full_path = file;
  record_->base_name = BaseName(file);
  record_->line = line;
  return *this;
}

LogMessage& LogMessage::CaptureInto(std::vector<std::string>* list) {
  capture_list_ = list;
  return *this;
}

LogMessage& LogMessage::CopyInto(std::string* text) {
  capture_text_ = text;
  return *this;
}

void LogMessage::Flush() {
  // Comes before any delivery so that all receivers get the same text, for example "open: No such
  // file or directory [2]".
  if (append_errno_) {
    absl::StrAppend(&text_, ": ", base::StrError(saved_errno_), " [",
                    saved_errno_, "]");
  }
  // A captured message reaches neither log nor sinks, but a FATAL one still aborts in the
  // destructor. CopyInto, in contrast, adds a copy to the normal delivery.
  if (capture_list_ != nullptr) {
    capture_list_->push_back(text_);
    return;
  }
  if (capture_text_ != nullptr) *capture_text_ = text_;
  record_->message = text_;
  SendToAndroidLog(
      absl::StrCat(record_->base_name, ":", record_->line, " ", text_, "\n"));
  SendToSinks();
}

void LogMessage::Throw() {
  FatalError error(text_);
  // Needs the record, so it has to precede the reset.
  error.place = absl::StrCat(record_->base_name, ":", record_->line);
  record_ = nullptr;
  throw error;
}

void LogMessage::SendToAndroidLog(const std::string& line) const {
  const int priority = AndroidPriority(*record_);
  platform::AndroidLogWrite(priority, kTag, line.c_str());
  fprintf(stderr, "%s : %s", kTag, line.c_str());
  if (record_->severity == FATAL) {
    platform::AndroidLogWrite(priority, kTag, "terminating.\n");
  }
}

void LogMessage::SendToSinks() const {
  if (inside_sinks) return;
  inside_sinks = true;
  Sinks& sinks = GetSinks();
  {
    absl::ReaderMutexLock list_lock(&sinks.list_mutex);
    if (!sinks.list.empty()) {
      {
        absl::MutexLock send_lock(&sinks.send_mutex);
        for (LogSink* const sink : sinks.list) sink->Send(*record_);
      }
      // Waits after send_mutex is released, so a slow sink does not hold up Send in other threads,
      // but still under list_mutex, so no sink can be removed meanwhile.
      for (LogSink* const sink : sinks.list) sink->WaitUntilSent();
    }
  }
  inside_sinks = false;
}

LogMessage::MessageStreamBuffer::int_type
LogMessage::MessageStreamBuffer::overflow(int_type character) {
  if (!traits_type::eq_int_type(character, traits_type::eof())) {
    text_->push_back(traits_type::to_char_type(character));
  }
  // Returning eof would tell the stream that writing failed, so an eof passed in is turned into
  // another value.
  return traits_type::not_eof(character);
}

std::streamsize LogMessage::MessageStreamBuffer::xsputn(const char* text,
                                                        std::streamsize size) {
  text_->append(text, size);
  return size;
}

bool LogFirstN(std::atomic<uint32_t>* counter, uint32_t n) {
  // Load and store are separate steps, so threads that meet here can get the same count and log a
  // few times more than n. The count stops at n and therefore cannot wrap around.
  const uint32_t count = counter->load(std::memory_order_relaxed);
  if (count >= n) return false;
  counter->store(count + 1, std::memory_order_relaxed);
  return true;
}

bool LogEveryPow2(std::atomic<uint32_t>* counter) {
  const uint32_t count = counter->load(std::memory_order_relaxed) + 1;
  counter->store(count, std::memory_order_relaxed);
  // A power of two shares no bit with its predecessor: 8 & 7 is 0, but 6 & 5 is 4. So calls 1, 2,
  // 4, 8 and so on log.
  return (count & (count - 1)) == 0;
}

// Only the pointer is kept, so the zone must outlive its use by raw logging. Null brings back
// plain seconds.
void SetRawLogTimeZone(const absl::TimeZone* zone) {
  raw_log_time_zone.store(zone);
}

}  // namespace base_logging
