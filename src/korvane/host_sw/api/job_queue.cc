/*
 * Hands work from callers to one worker thread through a deque, with a single mutex over the
 * queue's state. Callers append and, if no worker runs, start one; the worker takes the front
 * item, runs it with the mutex free and pops it afterwards. Because of that late pop, an empty
 * deque also means that nothing is running. Waiters watch the count of finished items, and the
 * first error is kept for good.
 */
#include "korvane/host_sw/api/job_queue.h"

#include <pthread.h>
#include <sched.h>

#include <utility>

#include "base/log.h"
#include "korvane/host_sw/profile/profiler.h"

namespace imx_internal {
namespace {

// The image processor must not wait for other threads of the host.
void UseRealTimePriority() {
  sched_param parameters = {};
  parameters.sched_priority = sched_get_priority_max(SCHED_RR);
  if (pthread_setschedparam(pthread_self(), SCHED_RR, &parameters) != 0) {
    LOG(ERROR) << "Failed to set Thread scheduling : ";
  }
}

// For the profile.
void RecordWait(const char* log_info, const char* description,
                int64_t start_us) {
  korvane::Profiler::GetInstance().Record(
      {profiler::KorvaneTimeslice::ASYNC_TASK, log_info, description,
       /*skip_parsing=*/true, korvane::Profiler::NowUs() - start_us});
}

}  // namespace

void JobQueue::Stop() {
  // Run needs the mutex to end, so the join happens with it free. The swap leaves thread_ empty,
  // and stops_ goes back to false so that a later Enqueue can start a worker again.
  std::thread thread;
  {
    absl::MutexLock lock(&mutex_);
    stops_ = true;
    thread.swap(thread_);
  }
  if (thread.joinable()) thread.join();
  absl::MutexLock lock(&mutex_);
  stops_ = false;
}

void JobQueue::Enqueue(Item item) {
  absl::MutexLock lock(&mutex_);
  items_.push_back(std::move(item));
  if (is_running_) return;
  if (thread_.joinable()) thread_.join();  // It has ended.
  thread_ = std::thread(&JobQueue::Run, this);
  LOG(INFO) << "Job queue thread id: " << thread_.get_id();
  is_running_ = true;
}

ImxError JobQueue::WaitForQueueEmpty() {
  const int64_t start_us = korvane::Profiler::NowUs();
  absl::MutexLock lock(&mutex_);
  // Counts the running item, too. With 5 finished and 2 in the deque, end is 7: the loop waits
  // until more than 5, then more than 6 have finished, each time for up to timeout_.
  const int64_t end = num_finished_ + static_cast<int64_t>(items_.size());
  for (int64_t item = num_finished_; item < end; ++item) {
    const int64_t item_start_us = korvane::Profiler::NowUs();
    const auto has_finished = [this, item] {
      mutex_.AssertReaderHeld();
      return num_finished_ > item;
    };
    if (!mutex_.AwaitWithTimeout(absl::Condition(&has_finished), timeout_)) {
      LOG(ERROR) << "Timeout in thread wait for a completed job!";
      return IMX_TIMEOUT;
    }
    RecordWait("One job queue item async wait completed",
               "JobQueue: ", item_start_us);
  }
  if (first_error_ != IMX_SUCCESS) {
    LOG(ERROR) << "JobQueue::WaitForQueueEmpty: A previous job was not "
                  " successful! Imx error code: "
               << first_error_;
    return first_error_;
  }
  if (!items_.empty()) {
    LOG(ERROR) << "IMX Validation failed: (IsQueueEmpty()) A JobQueueItem was "
                  "enqueued while waiting for JobQueueEmpty! Please ensure "
                  "Enqueue is not called during this wait";
    return IMX_FAILURE;
  }
  RecordWait("Async wait completed", "JobQueue", start_us);
  return IMX_SUCCESS;
}

void JobQueue::WaitUntilIdle() {
  const auto is_idle = [this] {
    mutex_.AssertReaderHeld();
    return items_.empty();
  };
  absl::MutexLock lock(&mutex_);
  mutex_.Await(absl::Condition(&is_idle));
}

void JobQueue::Run() {
  LOG(INFO) << "IPU Runtime: job queue thread started";
  UseRealTimePriority();
  const auto has_news = [this] {
    mutex_.AssertReaderHeld();
    return !items_.empty() || stops_;
  };
  absl::MutexLock lock(&mutex_);
  while (true) {
    if (!mutex_.AwaitWithTimeout(absl::Condition(&has_news), timeout_)) {
      LOG(ERROR) << "Timeout in thread wait for a pending job!";
      break;
    }
    // Woken with nothing to do, so stops_ is set. A stop with items left still goes through them
    // for the clean-ups.
    if (items_.empty()) break;
    const Item item = std::move(items_.front());
    // A skipped job is still popped and counted below, or waiters would time out on it.
    if (!item.is_job || (first_error_ == IMX_SUCCESS && !stops_)) {
      mutex_.Unlock();
      const ImxError error = item.work();
      mutex_.Lock();
      if (first_error_ == IMX_SUCCESS) first_error_ = error;
    }
    items_.pop_front();
    ++num_finished_;
  }
  is_running_ = false;
  LOG(INFO) << "IPU Runtime: job queue thread stopped";
}

}  // namespace imx_internal
