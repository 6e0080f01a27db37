#ifndef KORVANE_COMPILER_EXECUTION_LANE_EXCHANGE_H_
#define KORVANE_COMPILER_EXECUTION_LANE_EXCHANGE_H_

#include <cstdint>
#include <optional>

#include "korvane/compiler/execution/execution.h"

namespace korvane {

// Whether lanes read each other's registers. Then all of them have to read
// before any of them writes.
bool ExchangesLanes(Opcode opcode);
// What such an instruction writes to output 0 of this lane. Nothing if the
// register keeps its value.
std::optional<int64_t> ReadFromOtherLane(const Execution& execution);

// Chooses between a value for the lane array and one for the halo.
void ExecuteMakehalo(const Execution& execution);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_LANE_EXCHANGE_H_
