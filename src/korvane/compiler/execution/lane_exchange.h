#ifndef KORVANE_COMPILER_EXECUTION_LANE_EXCHANGE_H_
#define KORVANE_COMPILER_EXECUTION_LANE_EXCHANGE_H_

#include <cstdint>
#include <optional>

#include "korvane/compiler/execution/execution.h"

namespace korvane {

// What an instruction with TRAIT_EXCHANGES_LANES writes to output 0 of this
// lane. Nothing if the register keeps its value.
std::optional<int64_t> ReadFromOtherLane(const Execution& execution);

// Chooses between a value for the lane array and one for the halo.
void ExecuteMakehalo(const Execution& execution);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_LANE_EXCHANGE_H_
