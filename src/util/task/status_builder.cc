/*
 * Joins the text streamed into a builder to its status and logs the result, both when the builder
 * is converted to a Status. Until then the setters and the stream operator only record what is
 * wanted in Details, which is made on first need and not for an OK status. A failed RET_CHECK
 * takes the same path with an INTERNAL status and logging switched on beforehand.
 */
#include "util/task/status_builder.h"

#include <cstdint>
#include <locale>
#include <string>
#include <unordered_map>
#include <utility>

#include "absl/strings/str_cat.h"
#include "absl/synchronization/mutex.h"
#include "base/log.h"
#include "base/stack_trace.h"
#include "base/vlog.h"

std::atomic<bool> FLAGS_ret_check_is_fatal{false};

namespace util {
namespace {

// Builders have no static word for the level of their file, as VLOG has.
std::atomic<uint32_t>* VLogSiteOfFile(const char* file) {
  static absl::Mutex* const mutex = new absl::Mutex;
  static auto* const sites =
      new std::unordered_map<const char*, std::atomic<uint32_t>>;
  absl::MutexLock lock(mutex);
  // The key is the address of the name, not its text. The map never moves its elements, so the
  // pointer stays good after the lock is released and other files are added.
  return &sites->try_emplace(file, base_logging::kStaleVLogSite).first->second;
}

}  // namespace

StatusBuilder::Details& StatusBuilder::GetDetails() {
  if (details_ == nullptr) {
    details_ = std::make_unique<Details>();
    // Keeps numbers free of the global locale, which might group the digits of 1920.
    details_->text.imbue(std::locale::classic());
  }
  return *details_;
}

StatusBuilder& StatusBuilder::Log(int severity) {
  if (status_.ok()) return *this;
  Details& details = GetDetails();
  details.logging_mode = kLog;
  details.severity = severity;
  details.with_stack_trace = true;
  return *this;
}

StatusBuilder& StatusBuilder::LogVerbose(int level) {
  if (status_.ok()) return *this;
  Details& details = GetDetails();
  details.logging_mode = kLogVerbose;
  details.verbose_level = level;
  return *this;
}

StatusBuilder& StatusBuilder::SetJoinStyle(JoinStyle style) {
  if (!status_.ok()) GetDetails().join_style = style;
  return *this;
}

StatusBuilder::operator Status() {
  // The text is joined before logging so that the log shows the whole message. Dropping the
  // details keeps a second conversion from logging or adding the text again.
  Status result = std::move(status_);
  if (details_ != nullptr) {
    result = JoinText(result);
    LogStatus(result);
    details_.reset();
  }
  status_ = Status(error::UNKNOWN, "");
  return result;
}

Status StatusBuilder::JoinText(const Status& status) const {
  const std::string text = details_->text.str();
  // Without this, "a" would become "a; ".
  if (text.empty()) return status;
  std::string message;
  switch (details_->join_style) {
    case kAnnotate:
      message = status.message().empty()
                    ? text
                    : absl::StrCat(status.message(), "; ", text);
      break;
    case kAppend:
      message = status.message() + text;
      break;
    case kPrepend:
      message = text + status.message();
      break;
  }
  // The new status starts with the canonical code its space gives, so one set by hand has to be
  // carried over.
  Status joined(status.error_space(), status.error_code(), message);
  joined.SetCanonicalCode(status.CanonicalCode());
  return joined;
}

void StatusBuilder::LogStatus(const Status& status) const {
  if (details_->logging_mode == kNoLogging) return;
  const bool verbose = details_->logging_mode == kLogVerbose;
  const int level = details_->verbose_level;
  if (verbose && !base_logging::VLogIsOn(VLogSiteOfFile(file_), level, file_)) {
    return;
  }
  base_logging::LogMessage message(
      file_, line_, verbose ? base_logging::INFO : details_->severity);
  if (verbose) message.WithVerbosity(level);
  message << status;
  if (details_->with_stack_trace) message << "\n" << CurrentStackTrace();
}

StatusBuilder MakeInvalidArgumentStatus(const char* file, int line) {
  return StatusBuilder(error::INVALID_ARGUMENT, file, line);
}

StatusBuilder RetCheckFailSlowPath(const char* file, int line) {
  StatusBuilder builder(error::INTERNAL, file, line);
  // Only recorded here. Even FATAL takes effect at the conversion, after the caller's own text has
  // been streamed in.
  builder.Log(FLAGS_ret_check_is_fatal ? base_logging::FATAL
                                       : base_logging::ERROR);
  builder << "RET_CHECK failure (" << file << ":" << line << ") ";
  return builder;
}

StatusBuilder RetCheckFailSlowPath(const char* file, int line,
                                   const char* condition) {
  StatusBuilder builder = RetCheckFailSlowPath(file, line);
  builder << condition << " ";
  return builder;
}

}  // namespace util
