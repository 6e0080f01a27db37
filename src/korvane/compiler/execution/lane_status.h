#ifndef KORVANE_COMPILER_EXECUTION_LANE_STATUS_H_
#define KORVANE_COMPILER_EXECUTION_LANE_STATUS_H_

#include "korvane/compiler/execution/execution.h"

// What instructions learn about the processor and its lanes.
namespace korvane {

// Where the lane is, in several forms, or for a scalar register what srdstat
// tells.
void ExecuteRdstat(const Execution& execution);
// The last vote, the state of the channels, or the processor's number.
void ExecuteSrdstat(const Execution& execution);
// In which quarter of a divided lane array the lane is.
void ExecuteQuadrant(const Execution& execution);
void ExecuteIsFirstXy(const Execution& execution);
// voteand and voteor: whether all lanes say yes, or any.
void ExecuteVote(const Execution& execution);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_LANE_STATUS_H_
