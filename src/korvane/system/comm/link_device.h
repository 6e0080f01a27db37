#ifndef KORVANE_SYSTEM_COMM_LINK_DEVICE_H_
#define KORVANE_SYSTEM_COMM_LINK_DEVICE_H_

#include <cstdint>
#include <memory>

#include "absl/base/thread_annotations.h"
#include "absl/functional/function_ref.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "absl/types/span.h"

namespace tavik {

// Memory that the driver moves beside a message: the caller's, or a part of an
// ION buffer, which is not copied on its way. Never owned.
struct HardwareBuffer {
  bool IsValid() const {
    return size != 0 && (address != nullptr || ion_fd >= 0);
  }

  const void* address = nullptr;  // The driver writes there when it receives.
  uint32_t size = 0;
  int ion_fd = -1;
  uint32_t ion_offset = 0;
  uint32_t id = 0;  // Anything that the receiver is to know it by.
};

// Bytes from a peer, who says how many: null if there is not that much memory.
struct ByteArray {
  static ByteArray Allocate(uint32_t size);
  absl::Span<const uint8_t> span() const { return {bytes.get(), size}; }

  std::unique_ptr<uint8_t[]> bytes;
  uint32_t size = 0;
};

// One end of the link between two chips, as its kernel driver offers it.
// Functions return 0 or a negative errno.
//
// Any thread may call, but only one may wait for messages.
class LinkDevice {
 public:
  enum class Side { kClient, kServer };

  // What fits into a message without a buffer.
  static constexpr uint32_t kMaxMessageSize = 12288;

  explicit LinkDevice(Side side) : side_(side) {}
  ~LinkDevice() { Close(); }
  LinkDevice(const LinkDevice&) = delete;
  LinkDevice& operator=(const LinkDevice&) = delete;

  // Takes a service, which both sides know by its number. Waits until the link
  // is up: -ETIME if that takes too long.
  int Open(int32_t service_id, absl::Duration timeout);
  // All who use the link fail, and have left it afterwards.
  void Close();
  bool IsOpen() const;

  // Waits until the other side has taken a valid buffer. One without memory is
  // announced all the same.
  int Send(absl::Span<const uint8_t> message, const HardwareBuffer& buffer,
           absl::Duration timeout);

  struct Received {
    uint64_t id = 0;
    ByteArray message;
    uint32_t buffer_size = 0;  // Of what is still to be fetched or cancelled.
  };
  // Waits for a message. -ESHUTDOWN when the link is closed.
  int Receive(Received* received);
  int ReceiveBuffer(uint64_t message_id, const HardwareBuffer& buffer,
                    absl::Duration timeout);
  int CancelBuffer(uint64_t message_id);

 private:
  // Keeps the descriptor open for a function that gets it.
  int Use(absl::FunctionRef<int(int fd)> use);
  static int CancelBuffer(int fd, uint64_t message_id);

  const Side side_;
  mutable absl::Mutex mutex_;
  int fd_ ABSL_GUARDED_BY(mutex_) = -1;
  int num_users_ ABSL_GUARDED_BY(mutex_) = 0;
  bool is_closing_ ABSL_GUARDED_BY(mutex_) = false;
};

}  // namespace tavik

#endif  // KORVANE_SYSTEM_COMM_LINK_DEVICE_H_
