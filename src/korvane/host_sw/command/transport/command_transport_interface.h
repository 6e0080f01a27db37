#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_COMMAND_TRANSPORT_INTERFACE_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_COMMAND_TRANSPORT_INTERFACE_H_

#include <cstdint>

#include "korvane/host_sw/command/proto/command.pb.h"

namespace ipu {

// Queues have the ids below this.
constexpr uint32_t kMaxQueues = 32;

class CommandStatusHandlerInterface {
 public:
  virtual ~CommandStatusHandlerInterface() = default;
  // One batch after the other, on a thread of the transport.
  virtual void OnReceive(const CommandStatusMessages& statuses) = 0;
  // These queues, by a mask, get no answers any more to what they have sent.
  virtual void OnBreak(uint32_t q_id_mask) = 0;
};

// Brings batches of commands to an image processor on another chip, and its
// statuses back. Functions return 0 or a negative errno, or false.
//
// One thread at a time opens and closes, and one sends for each queue. The
// statuses' handler may be called before a function returns; it may itself only
// use the payload.
class CommandTransportInterface {
 public:
  virtual ~CommandTransportInterface() = default;

  // Before anything else. It must outlive the transport's threads.
  virtual void RegisterStatusHandler(
      CommandStatusHandlerInterface* handler) = 0;
  virtual int Start() = 0;
  // Afterwards, no status comes.
  virtual void Stop() = 0;

  virtual bool RegisterQueue(uint32_t /*q_id*/) { return true; }
  virtual bool UnregisterQueue(uint32_t /*q_id*/) { return true; }

  // With the bytes of the batch's one BUFFER_WRITE, if it has one. They may
  // change when this returns.
  virtual int Send(const CommandMessages& commands, const void* payload,
                   uint32_t payload_size) = 0;

  // Only while the handler is called: the bytes for the batch's one
  // BUFFER_READ.
  virtual bool HasPayload() = 0;
  virtual int ReceivePayload(void* payload, uint32_t payload_size) = 0;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_COMMAND_TRANSPORT_INTERFACE_H_
