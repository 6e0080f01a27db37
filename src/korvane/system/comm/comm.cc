/*
 * Puts a 16-byte header before each body, sends both over a LinkDevice, and passes what arrives to
 * the handler of its channel. The Send overloads build header and body in one allocation and end
 * in SendMessage, which turns a long body into a DMA buffer; ReadMessage fetches it again, so that
 * handlers see no difference. One thread receives, and starts only on an open link. It ends when
 * the link closes or fails, or when a message has no handler, and then tells the handlers. They
 * are looked up under a lock but called without it.
 */
#include "korvane/system/comm/comm.h"

#include <cerrno>
#include <cstring>
#include <limits>
#include <utility>

#include "base/callback.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"

namespace tavik {
namespace {

// A body that does not fit into a message is announced by a header alone. The
// other side allocates memory for it, but not for any number that it is told.
constexpr uint32_t kMaxBodySize = 64 << 20;
constexpr absl::Duration kBodyTimeout = absl::Seconds(60);

// Whose messages this thread receives.
thread_local const Comm* receiving_for = nullptr;

ThreadOptions Joinable() {
  ThreadOptions options;
  options.joinable = true;
  return options;
}

}  // namespace

// A view that is good for as long as the message lives. ReadMessage lets nothing through that is
// shorter than the header, so subspan stays in bounds; exactly 16 bytes give an empty body.
absl::Span<const uint8_t> Message::body() const {
  return header_.has_body_as_dma != 0 ? dma_body_.span()
                                      : message_.span().subspan(sizeof(Header));
}

bool Message::ToProto(google::protobuf::MessageLite* proto) const {
  if (kind() != kProto) {
    LOG(ERROR) << "Failed to convert to proto, type " << kind();
    return false;
  }
  // ParseFromArray takes an int, so a longer body has to fail before the cast.
  return body().size() <= size_t{std::numeric_limits<int>::max()} &&
         proto->ParseFromArray(body().data(), static_cast<int>(body().size()));
}

Comm::Comm(LinkDevice::Side side) : device_(side) {}

Comm::~Comm() { Close(); }

// The link goes first: the thread waits in Receive without a timeout, and joining it while the
// link is open could block for good. Called from a handler, this does not join.
void Comm::Close() {
  device_.Close();
  JoinReceiving();
}

int Comm::StartReceiving() {
  // A thread that ended by itself leaves the pointer set until somebody joins it.
  if (receiving_thread_ != nullptr) {
    VLOG(1) << "TavikCommImpl: Cleaning up zombie communication thread.";
    JoinReceiving();  // One whose link was closed.
  }
  // Asked after the join, since the old thread closes the link on its way out.
  if (!IsConnected()) {
    VLOG(1) << "TavikCommImpl: Connection refused.";
    return -ECONNREFUSED;
  }
  if (receiving_thread_ != nullptr) return 0;  // This one, which goes on.
  VLOG(1) << "TavikCommImpl: Starting new communication thread.";
  // The closure keeps a plain pointer to this object, which therefore has to outlive the thread.
  receiving_thread_ = std::make_unique<ClosureThread>(
      Joinable(), "TavikComm", NewCallback(this, &Comm::ReceiveUntilClosed));
  receiving_thread_->Start();
  return 0;
}

void Comm::JoinReceiving() {
  // A thread that waits for its own end never gets there. The variable is per thread, so a handler
  // of one Comm may still join another.
  if (receiving_for == this) {
    LOG(WARNING) << "JoinReceiving: Handler thread trying to join itself, "
                    "ignoring.";
    return;
  }
  if (receiving_thread_ == nullptr) return;
  receiving_thread_->Join();
  receiving_thread_ = nullptr;
}

int Comm::OpenPersistent(int32_t service_id) {
  while (true) {
    int error = Open(service_id, absl::ZeroDuration());
    if (error == 0) error = StartReceiving();
    if (error != 0) {
      LOG(ERROR) << "OpenPersistent: service " << service_id
                 << " failed, error " << error;
      return error;
    }
    // Blocks while a client is served. By the time it returns, the thread has closed the link and
    // called OnClose on the handlers.
    JoinReceiving();
    Close();
    LOG(WARNING) << "OpenPersistent: service " << service_id
                 << " down, reopening...";
  }
}

ByteArray Comm::AllocateMessage(size_t body_size) {
  // The sum has to fit into 32 bits: a body of 4294967280 bytes and the header would wrap around
  // to 0.
  CHECK_LT(body_size,
           std::numeric_limits<uint32_t>::max() - sizeof(Message::Header));
  ByteArray message = ByteArray::Allocate(
      static_cast<uint32_t>(sizeof(Message::Header) + body_size));
  CHECK(message.bytes != nullptr) << message.size;
  return message;
}

int Comm::Send(uint32_t channel, const google::protobuf::MessageLite& body,
               const HardwareBuffer& payload, absl::Duration timeout) {
  // This also caches the sizes that SerializeWithCachedSizesToArray relies on, so the body must
  // not change between the two calls.
  const size_t size = body.ByteSizeLong();
  ByteArray message = AllocateMessage(size);
  body.SerializeWithCachedSizesToArray(message.bytes.get() +
                                       sizeof(Message::Header));
  return SendMessage(channel, Message::kProto, std::move(message), payload,
                     timeout);
}

int Comm::Send(uint32_t channel, absl::Span<const uint8_t> body,
               const HardwareBuffer& payload, absl::Duration timeout) {
  ByteArray message = AllocateMessage(body.size());
  // An empty span may hold a null pointer, which memcpy must not get even for zero bytes.
  if (!body.empty()) {
    std::memcpy(message.bytes.get() + sizeof(Message::Header), body.data(),
                body.size());
  }
  return SendMessage(channel, Message::kBytes, std::move(message), payload,
                     timeout);
}

int Comm::Send(uint32_t channel, const HardwareBuffer& payload,
               absl::Duration timeout) {
  return SendMessage(channel, Message::kNoBody, AllocateMessage(0), payload,
                     timeout);
}

int Comm::SendMessage(uint32_t channel, Message::Kind kind, ByteArray message,
                      const HardwareBuffer& payload, absl::Duration timeout) {
  if (!IsConnected()) return -ECONNREFUSED;
  Message::Header header = {channel, kind, payload.id, 0, {}};
  absl::Span<const uint8_t> sent = message.span();
  HardwareBuffer buffer = payload;
  // A message has room for one buffer, so a long body can use it only if there is no payload; with
  // both, the device answers -E2BIG. A body of 12272 bytes makes 12288 and goes inline. One more
  // byte, and the header goes alone with a buffer of 12273.
  if (payload.size == 0 && message.size > LinkDevice::kMaxMessageSize) {
    header.has_body_as_dma = 1;
    sent = sent.first(sizeof(header));
    buffer = HardwareBuffer();
    buffer.address = message.bytes.get() + sizeof(header);
    buffer.size = message.size - sizeof(header);
    if (buffer.size > kMaxBodySize) return -E2BIG;
  }
  // Only now is has_body_as_dma settled. The bytes in sent are these same ones.
  std::memcpy(message.bytes.get(), &header, sizeof(header));
  return device_.Send(sent, buffer, timeout);
}

void Comm::ReceiveUntilClosed() {
  receiving_for = this;
  ReceiveMessages();
  device_.Close();
  std::map<uint32_t, MessageHandler*> handlers;
  {
    absl::MutexLock lock(&handlers_mutex_);
    // A copy, so that OnClose runs without the lock and may register handlers. One that has two
    // channels is called twice.
    handlers = handlers_;
  }
  for (const auto& [channel, handler] : handlers) handler->OnClose();
}

void Comm::ReceiveMessages() {
  while (true) {
    LinkDevice::Received received;
    const int error = device_.Receive(&received);
    if (error == -ESHUTDOWN) {
      VLOG(1) << "Receiving thread terminated: connection closed, errno "
                 "ESHUTDOWN";
      return;
    }
    if (error != 0) {
      LOG(ERROR) << "Could not receive message, error " << error;
      LOG(ERROR) << "Receiving thread terminated: receive message error, errno "
                 << error;
      return;
    }
    auto message = std::make_unique<Message>();
    // An unreadable message costs only itself. If the link is gone, the next Receive reports it.
    if (!ReadMessage(std::move(received), message.get())) continue;
    MessageHandler* handler;
    {
      absl::MutexLock lock(&handlers_mutex_);
      const auto found = handlers_.find(message->channel());
      handler = found != handlers_.end() ? found->second : nullptr;
    }
    if (handler == nullptr) {
      LOG(ERROR) << "No handler on channel " << message->channel()
                 << " registered";
      // Otherwise the sender would wait until its time is up.
      if (message->payload_size() != 0) CancelPayload(*message);
      LOG(ERROR) << "Receiving thread terminated: receive message error, errno "
                 << -EINVAL;
      return;
    }
    handler->OnReceive(std::move(message));
  }
}

bool Comm::ReadMessage(LinkDevice::Received received, Message* message) {
  message->id_ = received.id;
  message->payload_size_ = received.buffer_size;
  message->message_ = std::move(received.message);
  if (message->message_.size < sizeof(message->header_)) {
    LOG(ERROR) << "Dropped a message of " << message->message_.size
               << " bytes, which is less than its header";
    if (message->payload_size_ != 0) CancelPayload(*message);
    return false;
  }
  std::memcpy(&message->header_, message->message_.bytes.get(),
              sizeof(message->header_));
  if (message->header_.has_body_as_dma == 0) return true;

  // Above the limit dma_body_ stays null, as it does when memory runs out, and IsValid below turns
  // down both.
  if (message->payload_size_ <= kMaxBodySize) {
    message->dma_body_ = ByteArray::Allocate(message->payload_size_);
  }
  HardwareBuffer body;
  body.address = message->dma_body_.bytes.get();
  body.size = message->payload_size_;
  // The buffer was the body, so the handler must not find a payload to fetch.
  message->payload_size_ = 0;
  if (body.IsValid()) {
    return device_.ReceiveBuffer(message->id_, body, kBodyTimeout) == 0;
  }
  LOG(ERROR) << "Dropped a message with a body of " << body.size << " bytes";
  if (body.size != 0) device_.CancelBuffer(message->id_);
  return false;
}

int Comm::ReceivePayload(const Message& message, const HardwareBuffer& buffer,
                         absl::Duration timeout) {
  // A refused call does not reach the driver, so the payload can still be received or cancelled.
  if (message.payload_size() == 0 || buffer.size != message.payload_size() ||
      !buffer.IsValid()) {
    return -EINVAL;
  }
  return device_.ReceiveBuffer(message.id_, buffer, timeout);
}

int Comm::CancelPayload(const Message& message) {
  if (message.payload_size() == 0) return -EINVAL;
  return device_.CancelBuffer(message.id_);
}

void Comm::RegisterHandler(uint32_t channel, MessageHandler* handler) {
  if (handler == nullptr) {
    LOG(ERROR) << "channel " << channel << " handler is null";
    return;
  }
  absl::MutexLock lock(&handlers_mutex_);
  // The second value is false if the channel had a handler, which has been replaced by then.
  if (!handlers_.insert_or_assign(channel, handler).second) {
    LOG(WARNING) << "Channel " << channel
                 << " already registered and will be overridden.";
  }
}

}  // namespace tavik
