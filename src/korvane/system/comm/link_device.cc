/*
 * Wraps the driver's device node: opening it with retries, moving messages and buffers by ioctl,
 * and closing it under threads that still wait. A transfer goes through Use, which counts it as a
 * user of the descriptor but does not hold the mutex while the driver blocks. Close turns new
 * users away, wakes the waiting ones and closes the descriptor when the count is zero. A message
 * is announced first, and the id from that announcement ties its bytes and its buffer to it.
 */
#include "korvane/system/comm/link_device.h"

#include <fcntl.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <limits>
#include <new>
#include <utility>

#include "absl/time/clock.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/system/comm/link_driver_interface.h"
#include "platform/device_node.h"

namespace tavik {
namespace {

using Buffer = driver::Buffer<uintptr_t>;

constexpr absl::Duration kRetryInterval = absl::Milliseconds(1);
constexpr int32_t kNoTimeout = -1;

// Only an infinite duration becomes -1. Others are cut to whole milliseconds between 0 and
// 2147483647, so a time that has run out gives 0 and is not mistaken for no limit; 30 days, or
// 2592000000 ms, give the maximum.
int32_t ToMilliseconds(absl::Duration timeout) {
  if (timeout == absl::InfiniteDuration()) return kNoTimeout;
  return static_cast<int32_t>(
      std::clamp<int64_t>(absl::ToInt64Milliseconds(timeout), 0,
                          std::numeric_limits<int32_t>::max()));
}

// After a signal, asks again for the time that is left.
template <typename Record>
int Request(int fd, driver::Request request, Record* record) {
  const int32_t timeout_ms = record->timeout_ms;
  // Fixed once, so that repeated signals cannot extend the wait. Of 20 ms, a signal after 5 leaves
  // about 15. Without a timeout the deadline is not used.
  const absl::Time deadline = absl::Now() + absl::Milliseconds(timeout_ms);
  while (platform::DeviceNodeIoctl(fd, request, record) < 0) {
    if (errno != EINTR) return -errno;
    if (timeout_ms != kNoTimeout) {
      record->timeout_ms = ToMilliseconds(deadline - absl::Now());
    }
  }
  return 0;
}

// The bytes of the message itself.
Buffer MakeMessageBuffer(uint64_t message_id, const uint8_t* bytes,
                         uint32_t size) {
  auto record = Buffer();
  record.message_id = message_id;
  record.address = reinterpret_cast<uintptr_t>(bytes);
  record.ion_fd = -1;
  record.kind = driver::kMessageBuffer;
  record.size = record.width = record.stride = size;
  record.timeout_ms = kNoTimeout;
  return record;
}

Buffer MakeDmaBuffer(uint64_t message_id, const HardwareBuffer& buffer,
                     absl::Duration timeout) {
  // A descriptor takes precedence over an address. The offset counts only for ION memory, so user
  // memory always goes by the plain requests.
  const bool is_ion = buffer.ion_fd >= 0;
  auto record = Buffer();
  record.message_id = message_id;
  record.address = is_ion ? 0 : reinterpret_cast<uintptr_t>(buffer.address);
  record.ion_fd = is_ion ? buffer.ion_fd : -1;
  record.kind = is_ion ? driver::kIonBuffer : driver::kUserMemory;
  record.size = record.width = record.stride = buffer.size;
  record.timeout_ms = ToMilliseconds(timeout);
  record.ion_offset = is_ion ? buffer.ion_offset : 0;
  return record;
}

// Opens the node and takes the service: a descriptor, or a negative errno.
int OpenService(const char* node, int32_t service_id) {
  const int fd = platform::OpenDeviceNode(node, O_RDWR | O_CLOEXEC);
  if (fd < 0) return -errno;
  if (platform::DeviceNodeIoctl(fd, driver::kRegisterService,
                                static_cast<uint32_t>(service_id)) >= 0) {
    return fd;
  }
  // Saved before the node is closed, which may change errno.
  const int error = -errno;
  platform::CloseDeviceNode(fd);
  return error;
}

}  // namespace

ByteArray ByteArray::Allocate(uint32_t size) {
  // The bytes are not initialized. If memory runs out, size still holds what was asked for, so
  // check the pointer before using the span. Zero bytes give a pointer that is not null.
  return {std::unique_ptr<uint8_t[]>(new (std::nothrow) uint8_t[size]), size};
}

int LinkDevice::Open(int32_t service_id, absl::Duration timeout) {
  const char* const node =
      side_ == Side::kClient ? driver::kClientNode : driver::kServerNode;
  const auto start = std::chrono::steady_clock::now();
  for (int attempts = 1;; ++attempts) {
    {
      // Taken anew for each attempt and released for the sleep, so that other callers are not held
      // up. Another thread may have opened the device meanwhile, hence the check inside the loop.
      absl::MutexLock lock(&mutex_);
      if (fd_ >= 0) {
        LOG(ERROR) << "Already open";
        return -EBUSY;
      }
      const int fd = OpenService(node, service_id);
      if (fd >= 0) {
        fd_ = fd;
        return 0;
      }
      if (fd != -ENODEV) {  // Which means that the link is not up yet.
        LOG(ERROR) << "Open: Failed to register service_id " << service_id
                   << ", error: " << fd
                   << ". Please check if the same service_id has not been "
                      "registered before.";
        return fd;
      }
    }
    // Checked after the attempt, so even a zero timeout gets one. The steady clock is not affected
    // when the system time is set.
    if (absl::FromChrono(std::chrono::steady_clock::now() - start) > timeout) {
      LOG(ERROR) << "Open: Failed to open device " << node << ", retried "
                 << attempts;
      return -ETIME;
    }
    absl::SleepFor(kRetryInterval);
  }
}

void LinkDevice::Close() {
  absl::MutexLock lock(&mutex_);
  if (fd_ < 0 || is_closing_) return;
  // From here on Use turns callers away, so the number of users can only fall.
  is_closing_ = true;
  const auto is_unused = [this] {
    // Tells the thread safety analysis, which does not see into the condition, that the mutex is
    // held.
    mutex_.AssertReaderHeld();
    return num_users_ == 0;
  };
  // Again for those who had the descriptor, but did not wait yet.
  do {
    // A user may have been counted but not have reached its ioctl when the first request came, so
    // this is repeated every millisecond until all have left.
    platform::DeviceNodeIoctl(fd_, driver::kShutDown);
  } while (
      !mutex_.AwaitWithTimeout(absl::Condition(&is_unused), kRetryInterval));
  // Not before the last user is gone: the number could be given to another file while a thread
  // still uses it.
  platform::CloseDeviceNode(fd_);
  fd_ = -1;
  is_closing_ = false;
}

bool LinkDevice::IsOpen() const {
  absl::MutexLock lock(&mutex_);
  return fd_ >= 0 && !is_closing_;
}

// The function runs without the mutex, or a blocked wait would keep Close from getting in. It must
// not call Close itself, which would wait for this very user to leave.
int LinkDevice::Use(absl::FunctionRef<int(int fd)> use) {
  int fd;
  {
    absl::MutexLock lock(&mutex_);
    if (fd_ < 0 || is_closing_) return -ESHUTDOWN;
    fd = fd_;
    ++num_users_;
  }
  const int result = use(fd);
  // Releasing the mutex makes it check the condition that Close waits for, so no signal is needed.
  absl::MutexLock lock(&mutex_);
  --num_users_;
  return result;
}

int LinkDevice::Send(absl::Span<const uint8_t> message,
                     const HardwareBuffer& buffer, absl::Duration timeout) {
  if (message.size() > kMaxMessageSize) {
    LOG(ERROR) << "message_buf_size larger than limit " << kMaxMessageSize;
    return -E2BIG;
  }
  const auto size = static_cast<uint32_t>(message.size());
  return Use([&](int fd) {
    auto announcement = driver::Message();
    announcement.size = size;
    announcement.dma_size = buffer.size;
    // The driver fills in the id, which the next two requests need.
    int error = Request(fd, driver::kSendMessage, &announcement);
    if (error != 0) return error;
    Buffer bytes = MakeMessageBuffer(announcement.id, message.data(), size);
    error = Request(fd, driver::kWriteData, &bytes);
    // The timeout applies only to the buffer, so without a valid one this returns as soon as the
    // bytes are written.
    if (error != 0 || !buffer.IsValid()) return error;
    Buffer dma = MakeDmaBuffer(announcement.id, buffer, timeout);
    return Request(
        fd, dma.ion_offset == 0 ? driver::kSendDma : driver::kSendDmaExtended,
        &dma);
  });
}

int LinkDevice::Receive(Received* received) {
  return Use([received](int fd) {
    auto announcement = driver::Message();
    announcement.timeout_ms = kNoTimeout;
    int error = Request(fd, driver::kWaitForMessage, &announcement);
    // A descriptor that is no longer good counts as a closed link, so the caller sees an orderly
    // end and not a failure.
    if (error == -ESHUTDOWN || error == -EBADF) return -ESHUTDOWN;
    if (error != 0) {
      LOG(ERROR) << "ReceiveMessage: WaitMessage failed, error " << -error;
      return error;
    }
    const bool fits = announcement.size <= kMaxMessageSize;
    // The size is the other side's word. One above 12288 allocates nothing and becomes -EMSGSIZE.
    ByteArray message = ByteArray::Allocate(fits ? announcement.size : 0);
    if (!fits) {
      error = -EMSGSIZE;
    } else if (message.bytes == nullptr) {
      error = -ENOMEM;
    } else if (message.size != 0) {
      Buffer bytes =
          MakeMessageBuffer(announcement.id, message.bytes.get(), message.size);
      error = Request(fd, driver::kReadData, &bytes);
    }
    if (error != 0) {
      LOG(ERROR) << "ReceiveMessage: ReadData failed, error " << error;
      // The caller does not learn the id of a failed message, so its buffer can only be cancelled
      // here.
      if (announcement.dma_size != 0) CancelBuffer(fd, announcement.id);
      return error;
    }
    *received = {announcement.id, std::move(message), announcement.dma_size};
    return 0;
  });
}

int LinkDevice::ReceiveBuffer(uint64_t message_id, const HardwareBuffer& buffer,
                              absl::Duration timeout) {
  return Use([&](int fd) {
    if (!buffer.IsValid()) {
      LOG(WARNING) << "ReceiveDmaImpl: Input TavikMessage does not have a "
                      "valid DMA configuration. Cancel the DMA.";
      // The result is that of the cancelling: 0 here does not mean that anything was received.
      return CancelBuffer(fd, message_id);
    }
    Buffer dma = MakeDmaBuffer(message_id, buffer, timeout);
    const int error = Request(
        fd,
        dma.ion_offset == 0 ? driver::kReceiveDma : driver::kReceiveDmaExtended,
        &dma);
    if (error != 0) LOG(ERROR) << "ReceiveDma failed. error " << error;
    return error;
  });
}

int LinkDevice::CancelBuffer(uint64_t message_id) {
  return Use([=](int fd) { return CancelBuffer(fd, message_id); });
}

// For those who already have the descriptor from Use. Going through Use again could fail with
// -ESHUTDOWN once Close has begun.
int LinkDevice::CancelBuffer(int fd, uint64_t message_id) {
  VLOG(1) << "cancel receiving a DMA";
  // Receiving into a buffer with no address and no size is how the driver is told to drop it.
  Buffer nothing =
      MakeDmaBuffer(message_id, HardwareBuffer(), absl::ZeroDuration());
  const int error = Request(fd, driver::kReceiveDma, &nothing);
  if (error != 0) LOG(ERROR) << "Cancelling a DMA failed. error " << error;
  return error;
}

}  // namespace tavik
