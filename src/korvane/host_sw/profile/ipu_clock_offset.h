#ifndef KORVANE_HOST_SW_PROFILE_IPU_CLOCK_OFFSET_H_
#define KORVANE_HOST_SW_PROFILE_IPU_CLOCK_OFFSET_H_

#include <cstdint>
#include <optional>

#include "absl/functional/function_ref.h"
#include "absl/time/time.h"
#include "korvane/host_sw/command/queue/command_queue.h"

namespace korvane {

// How far the host's clock is ahead of that of an image processor on another
// chip, in microseconds. Asks a few times, and takes for granted that questions
// travel as long as answers. Nothing if there is no answer.
std::optional<int64_t> MeasureIpuClockOffset(
    ipu::CommandQueue* queue, absl::Duration timeout,
    absl::FunctionRef<int64_t()> now_us);

}  // namespace korvane

#endif  // KORVANE_HOST_SW_PROFILE_IPU_CLOCK_OFFSET_H_
