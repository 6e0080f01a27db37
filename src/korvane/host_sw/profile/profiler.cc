/*
 * Turns events into length-prefixed messages and appends them to one output file that all threads
 * share. SetOutput has to come first: until then, and after Close, events are dropped. The
 * recording methods build their message without the output lock and pass it to Write, which takes
 * the lock and looks at the output again. A ScopedProfileRecord calls Record either at its end, by
 * the host's clock, or from a queue's completion callback, by the image processor's clock, which
 * StartIpuProfiling relates to the host's.
 */
#include "korvane/host_sw/profile/profiler.h"

#include <fcntl.h>

#include <chrono>
#include <cstdlib>
#include <utility>

#include "base/check.h"
#include "base/log.h"
#include "google/protobuf/util/delimited_message_util.h"
#include "korvane/host_sw/profile/ipu_clock_offset.h"

namespace korvane {
namespace {

using google::protobuf::io::FileOutputStream;
using profiler::KorvaneTimeslice;
using profiler::ProfilerTimeslice;

using Clock = std::chrono::steady_clock;

const Clock::time_point load_time = Clock::now();

}  // namespace

Profiler& Profiler::GetInstance() {
  // Threads may record until the very end.
  static Profiler* const profiler = [] {
    // The instance is never deleted, so this is what flushes and closes the file at exit; a thread
    // that records later finds no output.
    std::atexit([] { GetInstance().Close(); });
    return new Profiler;
  }();
  return *profiler;
}

int64_t Profiler::NowUs() {
  return std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() -
                                                               load_time)
      .count();
}

bool Profiler::SetOutput(const std::string& path) {
  absl::MutexLock lock(&output_mutex_);
  // After Close the output is null, so the same path is opened anew and truncated.
  if (output_ != nullptr && path == output_path_) return true;
  const int fd =
      open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (fd < 0) {
    PLOG(ERROR) << "Cannot write a profile to " << path;
    return false;
  }
  // Deletes the former stream, which flushes and closes its file. The new file is open by now, so
  // a failed open above leaves the old output in use.
  output_ = std::make_unique<FileOutputStream>(fd);
  output_->SetCloseOnDelete(true);
  output_path_ = path;
  is_enabled_ = true;
  return true;
}

void Profiler::Close() {
  absl::MutexLock lock(&output_mutex_);
  is_enabled_ = false;
  output_.reset();
}

void Profiler::SetPhaseName(const std::string& name) {
  absl::MutexLock lock(&phase_mutex_);
  phase_name_ = name;
}

std::string Profiler::GetPhaseName() const {
  absl::MutexLock lock(&phase_mutex_);
  return phase_name_;
}

void Profiler::Record(const Event& event) {
  if (!IsEnabled()) return;
  ProfilerTimeslice message;
  message.set_end_time(event.end_us.has_value() ? *event.end_us : NowUs());
  message.set_elapsed_time(event.elapsed_us);
  message.set_description(event.description.has_value() ? *event.description
                                                        : GetPhaseName());
  message.set_skip_parsing(event.skip_parsing);
  KorvaneTimeslice* const details =
      message.MutableExtension(KorvaneTimeslice::korvane);
  details->set_type(event.type);
  details->set_log_info(event.log_info);
  Write(message);
}

void Profiler::RecordBuffer(EventType type, uint64_t size_bytes,
                            int64_t difference, const std::string& log_info) {
  if (!IsEnabled()) return;
  ProfilerTimeslice message;
  message.set_end_time(NowUs());
  message.set_description(GetPhaseName());
  message.set_skip_parsing(false);
  KorvaneTimeslice* const details =
      message.MutableExtension(KorvaneTimeslice::korvane);
  details->set_type(type);
  details->set_log_info(log_info);
  details->mutable_device_buffer()->set_size_bytes(size_bytes);
  details->mutable_device_buffer()->set_difference(difference);
  Write(message);
}

void Profiler::RecordPerformanceMonitors(
    proto::PerformanceMonitorConfigs* configs) {
  if (!IsEnabled()) return;
  ProfilerTimeslice message;
  message.set_end_time(NowUs());
  KorvaneTimeslice* const details =
      message.MutableExtension(KorvaneTimeslice::korvane);
  details->set_type(KorvaneTimeslice::PMON_CONFIGS);
  details->unsafe_arena_set_allocated_performance_monitors(configs);
  Write(message);
  // Takes the pointer back before the message is destroyed, which would otherwise delete the
  // caller's configs.
  details->unsafe_arena_release_performance_monitors();
}

void Profiler::Write(const ProfilerTimeslice& event) {
  absl::MutexLock lock(&output_mutex_);
  // Close may have run since the caller checked IsEnabled.
  if (output_ == nullptr) return;
  google::protobuf::util::SerializeDelimitedToZeroCopyStream(event,
                                                             output_.get());
}

void Profiler::StartIpuProfiling(ipu::CommandQueue* queue,
                                 absl::Duration timeout) {
  CHECK(IsEnabled());
  const std::optional<int64_t> offset_us =
      MeasureIpuClockOffset(queue, timeout, &NowUs);
  if (offset_us.has_value()) {
    ipu_time_offset_us_ = *offset_us;
  } else {
    // The former offset stays in force, which is 0 at first.
    LOG(WARNING) << "The IPU does not tell its time";
  }
}

ScopedProfileRecord::ScopedProfileRecord(Profiler::Event event,
                                         ipu::CommandQueue* queue)
    : event_(std::move(event)), queue_(queue) {
  if (!Profiler::GetInstance().IsEnabled()) return;
  // With a queue, this value merely marks the record as active; the times come from the queue.
  start_us_ = Profiler::NowUs();
  if (queue == nullptr) return;
  ipu_times_ = std::make_shared<IpuTimes>();
  const auto start = queue->CreateCtrlGetTimestamp(&ipu_times_->start_ns);
  start->SetCompletionCallback([times = ipu_times_] {});  // Keeps them.
  start->Send();
}

ScopedProfileRecord::~ScopedProfileRecord() {
  if (start_us_ < 0) return;
  if (ipu_times_ == nullptr) {
    event_.end_us = Profiler::NowUs();
    event_.elapsed_us = *event_.end_us - start_us_;
    Profiler::GetInstance().Record(event_);
    return;
  }
  const auto end = queue_->CreateCtrlGetTimestamp(&ipu_times_->end_ns);
  // The callback owns the event and shares the times, since this object may be gone when the queue
  // answers.
  end->SetCompletionCallback([times = ipu_times_,
                              event = std::move(event_)]() mutable {
    // It may have failed, and clocks of others may run backwards.
    if (times->start_ns == 0 || times->end_ns < times->start_ns) return;
    // A failed end command leaves end_ns at 0, which the check above rejects as earlier than the
    // start.
    Profiler& profiler = Profiler::GetInstance();
    event.end_us = profiler.FromIpuTime(times->end_ns);
    // The same offset is added to both times and cancels out: 5000000 and 8000000 ns give 3000 us.
    event.elapsed_us = *event.end_us - profiler.FromIpuTime(times->start_ns);
    profiler.Record(event);
  });
  end->Send();
}

}  // namespace korvane
