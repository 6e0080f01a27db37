#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_JQS_COMMAND_ADAPTER_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_JQS_COMMAND_ADAPTER_H_

#include <cstdint>
#include <map>
#include <string>

#include "absl/strings/string_view.h"
#include "korvane/host_sw/command/proto/command.pb.h"
#include "korvane/host_sw/command/transport/jqs_interface.h"

namespace ipu {

// Translates commands for the job queues of a Mirlox chip, and their statuses
// back.
//
// These know no interrupts but those of units. So binding one sends nothing:
// the adapter remembers it, and names the unit when somebody waits for the
// interrupt.
class JqsCommandAdapter {
 public:
  using Error = CommandStatusMessage::Error;

  // Appends the command's record. If it reads or writes much memory, these are
  // several, which all have its id. Returns ERROR_INVALID, and appends nothing,
  // if the chip does not know such a command.
  Error Translate(const CommandMessage& command, std::string* records) const;

  // For DMA_BIND_IRQ, STP_BIND_IRQ and STP_UNBIND_IRQ. A unit has one interrupt
  // and an interrupt has one unit: the last binding counts. Id -1 removes it.
  Error BindInterrupt(const CommandMessage& command);
  void ClearInterrupts() { interrupts_.clear(); }

  // A record of its whole size. What is wrong with it makes a failed status.
  // Only the low half of the id is known.
  CommandStatusMessage TranslateStatus(absl::string_view record) const;

 private:
  // The group, then the bit.
  using Unit = std::pair<jqs::InterruptGroup, uint32_t>;

  Error TranslateWait(const CommandMessage& command,
                      jqs::WaitForInterrupts* record) const;
  bool TranslateWaitStatus(const jqs::WaitStatus& record,
                           CommandStatusMessage::IrqWait* result) const;

  std::map<Unit, int32_t> interrupts_;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_JQS_COMMAND_ADAPTER_H_
