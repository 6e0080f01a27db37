#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_JOB_QUEUE_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_JOB_QUEUE_H_

#include <atomic>
#include <functional>
#include <string>

#include "absl/strings/string_view.h"
#include "absl/time/time.h"
#include "thread/thread.h"

namespace ipu {

// One job queue of a Mirlox chip. Its own thread reads statuses, which may come
// in any pieces, and hands them on one by one.
//
// A queue that has sent nonsense, or does not take commands, is of no use any
// more: writing fails from then on, and nothing else comes.
class JobQueue : private Thread {
 public:
  using StatusFunction = std::function<void(absl::string_view record)>;

  // Takes over the descriptor. Says at the end of the thread if that has come
  // by itself.
  JobQueue(int fd, StatusFunction on_status, std::function<void()> on_break);
  ~JobQueue() override;

  // All of it, or a negative errno.
  int Write(absl::string_view records, absl::Duration timeout);
  bool IsBroken() const { return is_broken_; }

 private:
  void Run() override;
  void Break();
  // Hands on whole records and removes them. False if there is nonsense.
  bool TakeStatuses(std::string* bytes);

  const int fd_;
  const int empty_fd_;  // Takes its place at the end.
  const StatusFunction on_status_;
  const std::function<void()> on_break_;
  std::atomic<bool> is_broken_;
  std::atomic<bool> is_unwanted_ = false;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_JOB_QUEUE_H_
