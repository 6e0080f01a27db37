#ifndef KORVANE_HOST_SW_COMMAND_QUEUE_FAKE_COMMAND_TRANSPORT_H_
#define KORVANE_HOST_SW_COMMAND_QUEUE_FAKE_COMMAND_TRANSPORT_H_

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "korvane/host_sw/command/proto/command.pb.h"
#include "korvane/host_sw/command/transport/command_transport_interface.h"

namespace ipu {

// Keeps what is sent. The test itself says when statuses come, and which.
class FakeCommandTransport : public CommandTransportInterface {
 public:
  struct Sent {
    CommandMessages commands;
    std::string payload;
  };

  FakeCommandTransport();

  void RegisterStatusHandler(CommandStatusHandlerInterface* handler) override {
    handler_ = handler;
  }
  int Start() override { return start_result; }
  void Stop() override {}
  int Send(const CommandMessages& commands, const void* payload,
           uint32_t payload_size) override;
  bool HasPayload() override { return !payload_.empty(); }
  int ReceivePayload(void* payload, uint32_t payload_size) override;

  // Statuses as text: "q_id: 0 statuses { cmd_id: 1 error: ERROR_NONE }".
  void Answer(const std::string& statuses, const std::string& payload = "");
  CommandStatusHandlerInterface* handler() const { return handler_; }
  // Says that all is well, and nothing else.
  void AnswerLastCommand();

  std::vector<Sent> sent;
  // If set, says at once what the answer to a batch is.
  std::function<std::string(const CommandMessages&)> answer;
  int start_result = 0;
  int send_result = 0;

 private:
  CommandStatusHandlerInterface* handler_ = nullptr;
  std::string payload_;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_QUEUE_FAKE_COMMAND_TRANSPORT_H_
