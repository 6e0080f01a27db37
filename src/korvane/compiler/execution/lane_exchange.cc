/*
 * Finds the value that a lane gets when an instruction moves data between lanes. ReadFromOtherLane
 * picks a function by opcode, which computes the place of the other lane from the context's own
 * and the inputs, and reads the operand there. Shifts, the rdn instructions and assemble share
 * ReadNeighbour, where places wrap around a ring; the others compute the place directly. An empty
 * result means that the instruction was refused or leaves this lane's register alone. Writing is
 * left to the caller, except in ExecuteMakehalo.
 */
#include "korvane/compiler/execution/lane_exchange.h"

#include <algorithm>

#include "korvane/base/integer_math.h"
#include "korvane/base/wrapping_math.h"

namespace korvane {
namespace {

// Outside of the lanes that an operand has, its neighbours see 0.
int64_t ReadNeighbour(const Execution& execution, int input, bool in_halo,
                      int64_t dx, int64_t dy) {
  // The ring is the lane array, with the halo if asked for, and a place beyond one edge comes back
  // at the other. Rounding towards minus infinity keeps the remainder from being negative: in a
  // ring of 18, x = 0 and dx = -1 give 17, where C++'s own % would give -1.
  const LaneExtent ring = LanesOf(execution.processor(), in_halo);
  const int64_t x =
      base::remainder_round_minus_inf(execution.context.x + dx, ring.width);
  const int64_t y =
      base::remainder_round_minus_inf(execution.context.y + dy, ring.height);
  // The operand can have fewer lanes than the ring, as when it lacks the halo. Place 17 is then
  // outside of its 16 lanes and reads as 0.
  const LaneExtent lanes =
      LanesOf(*execution.instruction.Input(input), execution.processor());
  return x < lanes.width && y < lanes.height
             ? execution.ReadRawInLane(input, x, y)
             : 0;
}

// In the shift network, lanes at the edges see the halo.
std::optional<int64_t> ReadShifted(const Execution& execution, int64_t dx,
                                   int64_t dy) {
  const bool runs_in_halo = execution.instruction.modifiers().execute_in_halo();
  if (!execution.Require(
          runs_in_halo || execution.features().shifts_without_halo,
          "This processor always computes the halo")) {
    return {};
  }
  // The halo joins the ring only if the instruction runs there and the operand has one. Otherwise
  // the lanes of the array wrap around among themselves: of 16, the last one sees lane 0 at a
  // distance of 1.
  return ReadNeighbour(
      execution, 0, runs_in_halo && execution.instruction.Input(0)->HasHalo(),
      dx, dy);
}

// --- rdnx, rdny, rdnxyi

int64_t ReadDistance(int64_t code, int64_t maximum) {
  // The low 4 bits are a signed number: 0xF is -1, and 0x8 is -8, which a maximum of 7 turns into
  // -7. Higher bits do not matter, so rdnxyi can pass its whole code.
  return std::clamp(base::ExtendBits(code, 4, true), -maximum, maximum);
}

// Input 1 says how far the neighbour is and along which axis. A mask in it
// selects lanes by the bits of their place on this axis; the others take input
// 2 if there is one.
std::optional<int64_t> ReadNeighbourOfSome(const Execution& execution) {
  const int64_t code = execution.ReadRaw(1);
  // The mask has five bits, and the axis bit sits between the fourth and the fifth. Code 0x231
  // means a distance of 1, a mask of 3 + 16 = 19 and, as bit 8 is 0, the x axis.
  const int64_t mask = (code >> 4 & 0xF) | (code >> 9 & 1) << 4;
  const bool along_y = (code >> 8 & 1) != 0;
  const int32_t place = along_y ? execution.context.y : execution.context.x;
  // One common bit is enough to be selected: a mask of 1 takes the odd places, a mask of 3 all but
  // the multiples of 4. A mask of 0 selects every lane.
  if (mask != 0 && (mask & place) == 0) {
    if (execution.instruction.GetNumDataInputs() < 3) return {};
    return execution.ReadRaw(2);
  }
  const ProcessorConfig& config = execution.processor().config();
  return along_y ? ReadShifted(execution, 0,
                               ReadDistance(code, config.max_offset_y))
                 : ReadShifted(execution,
                               ReadDistance(code, config.max_offset_x), 0);
}

// --- The others

std::optional<int64_t> ReadGroupLane(const Execution& execution) {
  const ProcessorConfig& config = execution.processor().config();
  const int64_t x = execution.ReadRaw(1);
  const int64_t y = execution.ReadRaw(2);
  // Keeps the read within the lane's own group, since the inputs are added to the group's first
  // lane below.
  if (!execution.Require(x >= 0 && x < config.lane_group_width && y >= 0 &&
                             y < config.lane_group_height,
                         "The group has no such lane")) {
    return {};
  }
  // Subtracting the remainder leads to the group's first lane: in groups 4 wide, lane 6 with an x
  // of 1 reads lane 6 - 2 + 1 = 5.
  return execution.ReadRawInLane(
      0,
      execution.context.x - execution.context.x % config.lane_group_width + x,
      execution.context.y - execution.context.y % config.lane_group_height + y);
}

// One lane of each tile. Inputs: its place in the tile, then the tile's size.
std::optional<int64_t> ReadBroadcast(const Execution& execution) {
  const Operand& output = *execution.instruction.Output(0);
  const ExecutionContext& lane = execution.context;
  // A scalar register holds one value for all lanes, so lane (0, 0) alone supplies it.
  if (output.IsScalar() && output.IsRegister() &&
      (lane.x != 0 || lane.y != 0)) {
    return {};
  }
  const auto width = static_cast<int32_t>(execution.ReadRaw(3));
  const auto height = static_cast<int32_t>(execution.ReadRaw(4));
  if (!execution.Require(width > 0 && height > 0, "The tile is empty")) {
    return {};
  }
  // Rounding down gives the tile's first lane: in tiles 8 wide, lane 13 belongs to the one that
  // begins at 8, and with 3 in input 1 it reads lane 11.
  return execution.Convert(
      execution.ReadRawInLane(
          0,
          base::RoundDownToCongruent(lane.x, width, 0) + execution.ReadRaw(1),
          base::RoundDownToCongruent(lane.y, height, 0) + execution.ReadRaw(2)),
      execution.width());
}

// Pairs of lanes whose places differ in one bit. The upper one may change the
// sign of what it gets.
std::optional<int64_t> ReadButterfly(const Execution& execution) {
  // Input 1 is the number of the bit, of which the low 8 bits count: 2 gives 4.
  const int64_t bit = base::ExtendBits(
      base::ShiftLeft(1, execution.ReadRaw(1) & 0xFF), 32, true);
  const bool along_y = execution.ReadRaw(2) != 0;
  const bool inverts = execution.ReadRaw(3) != 0;
  const auto [processor, x, y] = execution.context;
  // Flipping the bit leads from either lane of a pair to the other: with bit 4, lane 1 reads lane
  // 5 and lane 5 reads lane 1. If input 3 is set, lane 5 gets the negated value, as it is the one
  // whose place has the bit.
  const int64_t value =
      execution.ReadRawInLane(0, along_y ? x : x ^ bit, along_y ? y ^ bit : y);
  const bool is_upper = ((along_y ? y : x) & bit) != 0;
  return execution.Convert(
      inverts && is_upper ? base::WrappingNegate(value) : value,
      execution.width());
}

// Takes one lane out of several and moves them together. With a factor of 2 and 16 lanes, lane 3
// reads lane 6, and lane 9 starts over with 18 % 16 = 2.
std::optional<int64_t> ReadCompacted(const Execution& execution) {
  const LaneExtent lanes =
      LanesOf(*execution.instruction.Input(0), execution.processor());
  const int64_t x =
      base::WrappingMultiply(execution.ReadRaw(1), execution.context.x);
  const int64_t y =
      base::WrappingMultiply(execution.ReadRaw(2), execution.context.y);
  // Has to come before the remainders below, as a remainder by 0 is undefined.
  if (!execution.Require(lanes.width != 0 && lanes.height != 0, "No lanes")) {
    return {};
  }
  return execution.Convert(
      execution.ReadRawInLane(0, x % lanes.width, y % lanes.height),
      execution.width());
}

// The counterpart of ReadCompacted, which repeats lanes: with a factor of 2, lanes 6 and 7 both
// read lane 3.
std::optional<int64_t> ReadExpanded(const Execution& execution) {
  const int64_t factor_x = execution.ReadRaw(1);
  const int64_t factor_y = execution.ReadRaw(2);
  if (!execution.Require(factor_x != 0 && factor_y != 0, "Division by 0")) {
    return {};
  }
  return execution.Convert(
      execution.ReadRawInLane(0, execution.context.x / factor_x,
                              execution.context.y / factor_y),
      execution.width());
}

// Four tiles lie side by side and below each other, as inputs 4 to 7. Every
// lane looks as far right and down as inputs 0 and 2 say.
std::optional<int64_t> ReadAssembled(const Execution& execution) {
  // Starts with the upper left tile; going past its right edge adds 1 and past its lower edge 2,
  // so that both together lead to input 7. The distance is then reduced by the tile's size: with a
  // width of 16, lane 10 and a dx of 8 reach 18, so input 5 is read at 10 + 8 - 16 = 2.
  int input = 4;
  int64_t dx = execution.ReadRaw(0);
  int64_t dy = execution.ReadRaw(2);
  const int64_t width = execution.ReadRaw(1);
  const int64_t height = execution.ReadRaw(3);
  if (execution.context.x + dx >= width) {
    input += 1;
    dx -= width;
  }
  if (execution.context.y + dy >= height) {
    input += 2;
    dy -= height;
  }
  return ReadNeighbour(execution, input, true, dx, dy);
}

}  // namespace

std::optional<int64_t> ReadFromOtherLane(const Execution& execution) {
  const ProcessorConfig& config = execution.processor().config();
  switch (execution.opcode()) {
    case OPCODE_shift:
      // Takes the distances in full, whereas rdnx and rdny below use 4 bits and the configured
      // maximum.
      return ReadShifted(execution, execution.ReadRaw(1), execution.ReadRaw(2));
    case OPCODE_rdnx:
      return ReadShifted(
          execution, ReadDistance(execution.ReadRaw(1), config.max_offset_x),
          0);
    case OPCODE_rdny:
      return ReadShifted(
          execution, 0,
          ReadDistance(execution.ReadRaw(1), config.max_offset_y));
    case OPCODE_rdnxyi:
      return ReadNeighbourOfSome(execution);
    case OPCODE_share_group:
      return ReadGroupLane(execution);
    case OPCODE_broadcast:
      return ReadBroadcast(execution);
    case OPCODE_butterfly:
      return ReadButterfly(execution);
    case OPCODE_compact:
      return ReadCompacted(execution);
    case OPCODE_expand:
      return ReadExpanded(execution);
    case OPCODE_assemble:
      return ReadAssembled(execution);
    default:
      execution.Refuse("Unreachable code");
      return {};
  }
}

void ExecuteMakehalo(const Execution& execution) {
  const ProcessorConfig& config = execution.processor().config();
  // The halo's lanes are numbered after those of the array, so one coordinate beyond the limit is
  // enough: with 16 lanes in a row, x = 16 takes input 1.
  const bool is_in_array = execution.context.x < config.lanes_x &&
                           execution.context.y < config.lanes_y;
  execution.WriteRaw(0, execution.ReadRaw(is_in_array ? 0 : 1));
}

}  // namespace korvane
