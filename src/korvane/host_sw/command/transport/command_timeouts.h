#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_COMMAND_TIMEOUTS_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_COMMAND_TIMEOUTS_H_

#include "absl/time/time.h"

namespace ipu {

// How long the host waits for an image processor on another chip. Tests wait
// less.
struct CommandTimeouts {
  absl::Duration open_link = absl::Milliseconds(100);
  absl::Duration payload = absl::Seconds(60);    // To be taken, or to come.
  absl::Duration operation = absl::Seconds(60);  // To be performed.
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_COMMAND_TIMEOUTS_H_
