#include "korvane/host_sw/command/queue/fake_command_transport.h"

#include <cerrno>
#include <cstring>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "google/protobuf/text_format.h"

namespace ipu {

FakeCommandTransport::FakeCommandTransport() = default;

int FakeCommandTransport::Send(const CommandMessages& commands,
                               const void* payload, uint32_t payload_size) {
  if (send_result < 0) return send_result;
  sent.push_back({commands, {static_cast<const char*>(payload), payload_size}});
  if (answer != nullptr) Answer(answer(commands));
  return 0;
}

int FakeCommandTransport::ReceivePayload(void* payload, uint32_t payload_size) {
  if (payload_.size() != payload_size) return -EINVAL;
  std::memcpy(payload, payload_.data(), payload_size);
  return 0;
}

void FakeCommandTransport::Answer(const std::string& statuses,
                                  const std::string& payload) {
  CommandStatusMessages batch;
  CHECK(google::protobuf::TextFormat::ParseFromString(statuses, &batch))
      << statuses;
  payload_ = payload;
  handler_->OnReceive(batch);
  payload_.clear();
}

void FakeCommandTransport::AnswerLastCommand() {
  const CommandMessages& commands = sent.back().commands;
  Answer(absl::StrCat("q_id: ", commands.q_id(), " statuses { cmd_id: ",
                      commands.cmds().rbegin()->cmd_id(),
                      " error: ERROR_NONE }"));
}

}  // namespace ipu
