#include "korvane/host_sw/command/transport/job_queue.h"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <utility>

#include "absl/time/clock.h"
#include "base/log.h"
#include "korvane/host_sw/command/transport/jqs_interface.h"
#include "platform/device_node.h"

namespace ipu {
namespace {

ThreadOptions Joinable() {
  ThreadOptions options;
  options.joinable = true;
  return options;
}

}  // namespace

JobQueue::JobQueue(int fd, StatusFunction on_status,
                   std::function<void()> on_break)
    : Thread(Joinable(), "MirloxHardwareCommandTransport"),
      fd_(fd),
      empty_fd_(platform::OpenDeviceNode("/dev/null", O_RDWR | O_CLOEXEC)),
      on_status_(std::move(on_status)),
      on_break_(std::move(on_break)),
      is_broken_(empty_fd_ < 0) {
  if (is_broken_) PLOG(ERROR) << "No descriptor is left for a job queue";
  Start();
}

JobQueue::~JobQueue() {
  is_unwanted_ = true;
  Break();
  Join();
  platform::CloseDeviceNode(fd_);
  platform::CloseDeviceNode(empty_fd_);
}

void JobQueue::Break() {
  if (is_broken_.exchange(true)) return;
  platform::ReplaceDeviceNode(fd_, empty_fd_);  // Ends the reading.
}

int JobQueue::Write(absl::string_view records, absl::Duration timeout) {
  const absl::Time deadline = absl::Now() + timeout;
  size_t written = 0;
  if (records.empty()) return is_broken_ ? -EPIPE : 0;
  while (!is_broken_) {
    const ssize_t result = TEMP_FAILURE_RETRY(platform::WriteDeviceNode(
        fd_, records.data() + written, records.size() - written));
    if (result < 0) {
      const int error = errno;
      PLOG(ERROR) << "Writing to a job queue failed.";
      Break();
      return -error;
    }
    written += result;
    if (written == records.size()) return 0;
    LOG(WARNING) << " written: " << written << " / " << records.size()
                 << " bytes";
    if (absl::Now() > deadline) {
      Break();  // Half a record is in it.
      return -ETIMEDOUT;
    }
    absl::SleepFor(absl::Milliseconds(1));
  }
  return -EPIPE;
}

void JobQueue::Run() {
  std::string bytes;
  std::array<char, jqs::kMaxRecordSize> read;
  while (!is_broken_) {
    const ssize_t result = TEMP_FAILURE_RETRY(
        platform::ReadDeviceNode(fd_, read.data(), read.size()));
    if (result <= 0) {
      // The queue was closed, or else the driver has no more.
      if (!is_broken_) {
        LOG(INFO) << "Shutting down MirloxCommandTransport::Queue, err = "
                  << (result < 0 ? errno : 0);
      }
      break;
    }
    bytes.append(read.data(), result);
    if (!TakeStatuses(&bytes)) break;
  }
  is_broken_ = true;
  if (!is_unwanted_) on_break_();
}

bool JobQueue::TakeStatuses(std::string* bytes) {
  absl::string_view rest = *bytes;
  jqs::Status header;
  while (rest.size() >= sizeof(header)) {
    std::memcpy(&header, rest.data(), sizeof(header));
    if (header.size < sizeof(header) || header.size >= jqs::kMaxRecordSize) {
      LOG(ERROR) << "A job queue sends a status of " << header.size << " bytes";
      return false;
    }
    if (rest.size() < header.size) break;
    on_status_(rest.substr(0, header.size));
    rest.remove_prefix(header.size);
  }
  *bytes = std::string(rest);
  return true;
}

}  // namespace ipu
