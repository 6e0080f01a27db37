#ifndef KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_STATE_H_
#define KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_STATE_H_

#include <cstdint>
#include <functional>

#include "korvane/host_sw/command/proto/command.pb.h"

namespace ipu {

// What a command's creator and the issuer both hold on to. The creator fills in
// the first half and hands the command over; everything else belongs to the
// issuer.
struct CommandState {
  // Takes the results out of a successful status.
  using Parser =
      std::function<CommandStatusMessage::Error(const CommandStatusMessage&)>;

  enum class Phase {
    kCreated,
    kEnqueued,    // Waits for its queue to be flushed.
    kSent,        // Waits for its status.
    kCompleting,  // Has it; results are still being written.
    kCompleted,
    kCancelled,
  };

  bool has_results() const { return parser != nullptr || read_size != 0; }

  CommandMessage message;
  Parser parser;
  std::function<void()> callback;

  // The bytes that travel beside the batch, or beside that of its status.
  const void* write_data = nullptr;
  uint32_t write_size = 0;
  void* read_data = nullptr;
  uint32_t read_size = 0;

  uint64_t id = 0;  // Within its queue, when sent.
  Phase phase = Phase::kCreated;
  CommandStatusMessage::Error error = CommandStatusMessage::ERROR_UNKNOWN;
  bool is_being_sent = false;  // Somebody still reads write_data.
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_STATE_H_
