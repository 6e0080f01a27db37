/*
 * Registers itself as a LogSink for as long as it lives and keeps the messages in memory. Send
 * appends under the mutex on the thread that logs, and Messages copies texts out under the same
 * mutex.
 */
#include "base/log_capture.h"

namespace base {

LogCapture::LogCapture() { base_logging::AddLogSink(this); }

LogCapture::~LogCapture() { base_logging::RemoveLogSink(this); }

std::vector<std::string> LogCapture::Messages(int severity) const {
  absl::MutexLock lock(&mutex_);
  std::vector<std::string> texts;
  for (const Entry& entry : entries_) {
    if (entry.severity == severity) texts.push_back(entry.text);
  }
  return texts;
}

std::vector<std::string> LogCapture::Infos() const {
  return Messages(base_logging::INFO);
}

std::vector<std::string> LogCapture::Warnings() const {
  return Messages(base_logging::WARNING);
}

std::vector<std::string> LogCapture::Errors() const {
  return Messages(base_logging::ERROR);
}

void LogCapture::Send(const base_logging::LogMessageRecord& record) {
  absl::MutexLock lock(&mutex_);
  // The record's text is valid only during this call, so the entry keeps a copy.
  entries_.push_back({record.severity, std::string(record.message)});
}

}  // namespace base
