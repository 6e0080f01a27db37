#ifndef BASE_LOG_CAPTURE_H_
#define BASE_LOG_CAPTURE_H_

#include <string>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "base/log.h"

namespace base {

// Remembers what all threads log while it lives, for tests:
//
//   LogCapture log;
//   EXPECT_FALSE(Open("nowhere"));
//   EXPECT_THAT(log.Errors(), ElementsAre("Cannot open nowhere"));
class LogCapture : private base_logging::LogSink {
 public:
  LogCapture();
  ~LogCapture() override;

  // The texts in order, without their places.
  std::vector<std::string> Messages(int severity) const;
  std::vector<std::string> Infos() const;
  std::vector<std::string> Warnings() const;
  std::vector<std::string> Errors() const;

 private:
  struct Entry {
    int severity;
    std::string text;
  };

  void Send(const base_logging::LogMessageRecord& record) override;

  mutable absl::Mutex mutex_;
  std::vector<Entry> entries_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace base

#endif  // BASE_LOG_CAPTURE_H_
