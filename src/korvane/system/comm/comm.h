#ifndef KORVANE_SYSTEM_COMM_COMM_H_
#define KORVANE_SYSTEM_COMM_COMM_H_

#include <cstdint>
#include <map>
#include <memory>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "absl/types/span.h"
#include "google/protobuf/message_lite.h"
#include "korvane/system/comm/link_device.h"
#include "thread/thread.h"

namespace tavik {

// A message that has arrived.
class Message {
 public:
  enum Kind : uint32_t { kBytes = 0, kProto = 1, kNoBody = 2 };

  uint32_t channel() const { return header_.channel; }
  Kind kind() const { return header_.kind; }
  absl::Span<const uint8_t> body() const;
  // False, and logged, if it is no protocol buffer, or not a whole one.
  bool ToProto(google::protobuf::MessageLite* proto) const;

  // Of the memory beside the message, if any: its size, and what the sender
  // calls it.
  uint32_t payload_size() const { return payload_size_; }
  uint32_t payload_id() const { return header_.payload_id; }

 private:
  friend class Comm;

  // How every message begins.
  struct Header {
    uint32_t channel;
    Kind kind;
    uint32_t payload_id;
    uint8_t has_body_as_dma;  // The body is too long to follow here.
    uint8_t reserved[3];
  };
  static_assert(sizeof(Header) == 16);

  Header header_ = {};
  uint64_t id_ = 0;
  ByteArray message_;  // With the header.
  ByteArray dma_body_;
  uint32_t payload_size_ = 0;
};

class MessageHandler {
 public:
  virtual ~MessageHandler() = default;
  // On the receiving thread. A payload that is neither received nor cancelled
  // keeps its sender waiting.
  virtual void OnReceive(std::unique_ptr<Message> message) = 0;
  // On the same thread. Nothing else comes until the link is opened again.
  virtual void OnClose() {}
};

// Sends messages to a service on the other chip and hands its answers to
// whoever handles their channel:
//
//   tavik::Comm comm(tavik::LinkDevice::Side::kClient);
//   comm.RegisterHandler(0, this);
//   if (comm.Open(kService, absl::Milliseconds(100)) != 0) return false;
//   comm.StartReceiving();
//   comm.Send(0, proto, {}, absl::Seconds(60));
//
// Functions return 0 or a negative errno. Any thread may send and receive
// payloads, handlers too; one thread at a time opens, closes and starts.
class Comm {
 public:
  explicit Comm(LinkDevice::Side side);
  ~Comm();
  Comm(const Comm&) = delete;
  Comm& operator=(const Comm&) = delete;

  int Open(int32_t service_id, absl::Duration timeout) {
    return device_.Open(service_id, timeout);
  }
  // Ends transfers that are under way, and the receiving thread.
  void Close();
  bool IsConnected() const { return device_.IsOpen(); }

  // Starts a thread that receives until the link is closed. It closes that
  // itself when the driver fails, or a message comes that nobody handles.
  int StartReceiving();
  void JoinReceiving();
  // Serves clients, one after the other, until the service cannot be had.
  int OpenPersistent(int32_t service_id);

  // The payload may be empty. The receiver has to take it before the time is
  // up.
  int Send(uint32_t channel, const google::protobuf::MessageLite& body,
           const HardwareBuffer& payload, absl::Duration timeout);
  int Send(uint32_t channel, absl::Span<const uint8_t> body,
           const HardwareBuffer& payload, absl::Duration timeout);
  int Send(uint32_t channel, const HardwareBuffer& payload,
           absl::Duration timeout);

  // Once for each message that has one, into a buffer of its size.
  int ReceivePayload(const Message& message, const HardwareBuffer& buffer,
                     absl::Duration timeout);
  int CancelPayload(const Message& message);

  // Replaces the one before. It must live until the link is closed.
  void RegisterHandler(uint32_t channel, MessageHandler* handler);

 private:
  // Room for the header, and for a body behind it.
  static ByteArray AllocateMessage(size_t body_size);
  int SendMessage(uint32_t channel, Message::Kind kind, ByteArray message,
                  const HardwareBuffer& payload, absl::Duration timeout);
  void ReceiveUntilClosed();
  void ReceiveMessages();
  // False if the rest of the message does not come.
  bool ReadMessage(LinkDevice::Received received, Message* message);

  LinkDevice device_;
  absl::Mutex handlers_mutex_;
  std::map<uint32_t, MessageHandler*> handlers_
      ABSL_GUARDED_BY(handlers_mutex_);
  std::unique_ptr<ClosureThread> receiving_thread_;
};

}  // namespace tavik

#endif  // KORVANE_SYSTEM_COMM_COMM_H_
