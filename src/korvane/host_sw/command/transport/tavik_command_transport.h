#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_TAVIK_COMMAND_TRANSPORT_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_TAVIK_COMMAND_TRANSPORT_H_

#include <cstdint>
#include <memory>

#include "korvane/host_sw/command/transport/command_timeouts.h"
#include "korvane/host_sw/command/transport/command_transport_interface.h"
#include "korvane/system/comm/comm.h"

namespace ipu {

// Reaches the command processor on a chip that is linked to this one. Payloads
// in ION buffers are not copied on their way.
class TavikCommandTransport : public CommandTransportInterface,
                              private tavik::MessageHandler {
 public:
  // Where the command processor listens.
  static constexpr int32_t kService = 13;
  static constexpr uint32_t kChannel = 0;

  explicit TavikCommandTransport(const CommandTimeouts& timeouts = {});

  void RegisterStatusHandler(CommandStatusHandlerInterface* handler) override {
    handler_ = handler;
  }
  int Start() override;
  void Stop() override;
  int Send(const CommandMessages& commands, const void* payload,
           uint32_t payload_size) override;
  bool HasPayload() override;
  int ReceivePayload(void* payload, uint32_t payload_size) override;

 private:
  void OnReceive(std::unique_ptr<tavik::Message> message) override;
  void OnClose() override { handler_->OnBreak(~uint32_t{0}); }

  const CommandTimeouts timeouts_;
  CommandStatusHandlerInterface* handler_ = nullptr;
  bool is_started_ = false;

  // What the handler is being told about. For the receiving thread.
  const tavik::Message* received_ = nullptr;
  bool is_payload_taken_ = false;

  tavik::Comm comm_;  // Last: its thread uses the rest.
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_TAVIK_COMMAND_TRANSPORT_H_
