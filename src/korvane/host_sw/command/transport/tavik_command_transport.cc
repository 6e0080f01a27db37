/*
 * Sends commands and their payloads over a link between chips and passes incoming statuses to one
 * registered handler. That handler must be registered before Start. A payload is lent to the link
 * for the length of one call, and an ION buffer is unlocked during that time. OnReceive keeps a
 * pointer to the current message while the handler runs; HasPayload and ReceivePayload read that
 * pointer, so they work only from within the handler's call.
 */
#include "korvane/host_sw/command/transport/tavik_command_transport.h"

#include <utility>

#include "base/check.h"
#include "base/log.h"
#include "korvane/common/end_point/ion_tracker.h"

namespace ipu {
namespace {

using korvane::IonTracker;

// A payload while the link moves it. If it is in an ION buffer, the processor
// gives that up meanwhile.
class LentPayload {
 public:
  LentPayload(const void* address, uint32_t size) {
    buffer_.address = address;
    buffer_.size = size;
    if (size == 0) return;
    const IonTracker::Location location =
        IonTracker::GetInstance().Lookup(address);
    // A negative descriptor means the tracker knows no buffer here, so the payload goes by its
    // plain address and size.
    if (location.fd < 0) return;
    buffer_.ion_fd = location.fd;
    buffer_.ion_offset = static_cast<uint32_t>(location.offset);
    IonTracker::GetInstance().Unlock(address);
  }
  ~LentPayload() {
    constexpr uint64_t kReadAndWriteOften = 0x33;
    if (is_ion()) {
      IonTracker::GetInstance().Lock(buffer_.address, kReadAndWriteOften);
    }
  }
  // A copy would lock the same buffer a second time when it goes.
  LentPayload(const LentPayload&) = delete;
  LentPayload& operator=(const LentPayload&) = delete;

  bool is_ion() const { return buffer_.ion_fd >= 0; }
  const tavik::HardwareBuffer& buffer() const { return buffer_; }

 private:
  tavik::HardwareBuffer buffer_;
};

}  // namespace

TavikCommandTransport::TavikCommandTransport(const CommandTimeouts& timeouts)
    : timeouts_(timeouts), comm_(tavik::LinkDevice::Side::kClient) {
  comm_.RegisterHandler(kChannel, this);
}

int TavikCommandTransport::Start() {
  CHECK(handler_ != nullptr);
  // Set before opening, so that a Stop after a failed Start closes the link without complaining.
  is_started_ = true;
  int error = comm_.Open(kService, timeouts_.open_link);
  if (error != 0) {
    LOG(ERROR) << "Open service " << kService << " failed, error: " << error;
  } else {
    error = comm_.StartReceiving();
    if (error != 0) comm_.Close();
  }
  if (error != 0) {
    LOG(ERROR) << "Tavikcomm connection failed to open. Error code: "
               << base::StrError(-error);
  }
  return error;
}

void TavikCommandTransport::Stop() {
  if (!std::exchange(is_started_, false)) {
    LOG(ERROR) << "Tavikcomm is not created. Should not call Stop.";
  }
  comm_.Close();
}

int TavikCommandTransport::Send(const CommandMessages& commands,
                                const void* payload, uint32_t payload_size) {
  bool is_ion;
  int error;
  {
    // The inner block ends the loan, which locks the buffer again, before the allocation is
    // unregistered. The other way round, Lock would get an address that the tracker was already
    // told to drop.
    const LentPayload lent(payload, payload_size);
    is_ion = lent.is_ion();
    error = comm_.Send(kChannel, commands, lent.buffer(), timeouts_.payload);
  }
  // Whoever writes from an ION buffer registers it again for the next time.
  if (is_ion) IonTracker::GetInstance().UnregisterAllocation(payload);
  return error;
}

void TavikCommandTransport::OnReceive(std::unique_ptr<tavik::Message> message) {
  received_ = message.get();
  is_payload_taken_ = false;
  CommandStatusMessages statuses;
  if (message->ToProto(&statuses)) {
    handler_->OnReceive(statuses);
  } else {
    LOG(ERROR) << "Failed to parse status messages.";
  }
  // Its sender waits until somebody does something about it.
  if (HasPayload() && !is_payload_taken_) comm_.CancelPayload(*message);
  received_ = nullptr;
}

bool TavikCommandTransport::HasPayload() {
  CHECK(received_ != nullptr);
  return received_->payload_size() != 0;
}

int TavikCommandTransport::ReceivePayload(void* payload,
                                          uint32_t payload_size) {
  CHECK(received_ != nullptr);
  const LentPayload lent(payload, payload_size);
  const int error =
      comm_.ReceivePayload(*received_, lent.buffer(), timeouts_.payload);
  // A failure leaves this false, so OnReceive then cancels the payload for the waiting sender.
  is_payload_taken_ = error == 0;
  return error;
}

}  // namespace ipu
