#ifndef KORVANE_HOST_SW_PROFILE_PROFILER_H_
#define KORVANE_HOST_SW_PROFILE_PROFILER_H_

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "google/protobuf/io/zero_copy_stream_impl.h"
#include "korvane/host_sw/command/queue/command_queue.h"
#include "korvane/proto/profiler/profiler.pb.h"

namespace korvane {

// Writes down what the host software and its image processor do, and how long
// that takes, for developers:
//
//   Profiler& profiler = Profiler::GetInstance();
//   if (!profiler.SetOutput(path)) LOG(ERROR) << "Could not enable profiling";
//   ...
//   const ScopedProfileRecord record({KorvaneTimeslice::AP_WRITE, ""});
//
// Until there is an output, recording does nothing. The file is complete when
// the process has ended, or another output was set. Times are microseconds
// since the library was loaded. Any thread may call.
class Profiler {
 public:
  using EventType = profiler::KorvaneTimeslice::EventType;

  struct Event {
    EventType type;
    std::string log_info;
    // Or else the phase's name.
    std::optional<std::string> description = std::nullopt;
    bool skip_parsing = false;
    int64_t elapsed_us = 0;
    std::optional<int64_t> end_us = std::nullopt;  // Or else now.
  };

  static Profiler& GetInstance();
  static int64_t NowUs();

  bool IsEnabled() const { return is_enabled_; }
  // Truncates the file, unless it is the one in use. False if that fails; then
  // the one before goes on.
  bool SetOutput(const std::string& path);
  void Close();

  // What the host is doing.
  void SetPhaseName(const std::string& name);
  std::string GetPhaseName() const;

  void Record(const Event& event);
  // The memory in use for buffers of one kind, and how it has changed.
  void RecordBuffer(EventType type, uint64_t size_bytes, int64_t difference,
                    const std::string& log_info);
  // Borrows the message.
  void RecordPerformanceMonitors(proto::PerformanceMonitorConfigs* configs);

  // Relates the clock of an image processor to ours.
  void StartIpuProfiling(ipu::CommandQueue* queue,
                         absl::Duration timeout = absl::Seconds(1));
  int64_t FromIpuTime(int64_t timestamp_ns) const {
    return ipu_time_offset_us_ + timestamp_ns / 1000;
  }

 private:
  void Write(const profiler::ProfilerTimeslice& event);

  std::atomic<bool> is_enabled_ = false;
  std::atomic<int64_t> ipu_time_offset_us_ = 0;

  absl::Mutex output_mutex_;
  std::string output_path_ ABSL_GUARDED_BY(output_mutex_);
  std::unique_ptr<google::protobuf::io::FileOutputStream> output_
      ABSL_GUARDED_BY(output_mutex_);

  mutable absl::Mutex phase_mutex_;
  std::string phase_name_ ABSL_GUARDED_BY(phase_mutex_);
};

// Records an event with the time from its construction to its end. With a
// queue, that is the time which the image processor takes from what was sent
// before to what is sent by then: the event is written when the queue has come
// so far, if ever.
class ScopedProfileRecord {
 public:
  // The queue may be null. Otherwise it has to live until the end.
  explicit ScopedProfileRecord(Profiler::Event event,
                               ipu::CommandQueue* queue = nullptr);
  ~ScopedProfileRecord();
  ScopedProfileRecord(const ScopedProfileRecord&) = delete;
  ScopedProfileRecord& operator=(const ScopedProfileRecord&) = delete;

 private:
  struct IpuTimes {
    int64_t start_ns = 0;  // 0 as long as it is not known.
    int64_t end_ns = 0;
  };

  Profiler::Event event_;
  ipu::CommandQueue* const queue_;
  int64_t start_us_ = -1;                // Or nothing is recorded.
  std::shared_ptr<IpuTimes> ipu_times_;  // Outlives the commands for them.
};

}  // namespace korvane

#endif  // KORVANE_HOST_SW_PROFILE_PROFILER_H_
