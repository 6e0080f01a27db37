/*
 * Implements what simulated processors share: the position in the image, the numbering of lanes
 * and the ways in which a program can fail. Lanes are numbered by group, and LaneIndex and
 * LaneContext convert between coordinates and numbers. Both rely on the same group size and groups
 * per row, so a change to one needs the same change in the other.
 */
#include "korvane/compiler/representation/processor.h"

#include <iostream>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/instruction.h"

namespace korvane {
namespace {

// Counts the halo, and a partly filled group as a whole one: 16 lanes and a halo of 4 in groups of
// 8 make 3. Numbers may therefore have gaps.
int64_t LaneGroupsPerRow(const ProcessorConfig& config) {
  return base::CeilOfRatio(config.lanes_x + config.halo_x,
                           config.lane_group_width);
}

// Rounding down keeps the place within the group for negative coordinates too: with a width of 4,
// x = -1 has column 3.
int64_t PlaceInLaneGroup(const ProcessorConfig& config,
                         const ExecutionContext& lane) {
  const int64_t width = config.lane_group_width;
  return base::remainder_round_minus_inf(lane.y, config.lane_group_height) *
             width +
         base::remainder_round_minus_inf(lane.x, width);
}

}  // namespace

// Without registers there is still a memory to return, so callers need no check for null.
Memory* Processor::GetMemory(RegisterType) { return GetInaccessibleMemory(); }

Memory* Processor::GetDataMemory(DataMemory) { return GetInaccessibleMemory(); }

void Processor::SetPosition(int64_t x, int64_t y) {
  position_[0] = x;
  position_[1] = y;
}

void Processor::MoveAlong(int32_t dimension, int64_t position) {
  CHECK(dimension >= 0 && dimension < kDimensions) << dimension;
  position_[dimension] = position;
}

int64_t Processor::GetPosition(int32_t dimension) const {
  CHECK(dimension >= 0 && dimension < kDimensions) << dimension;
  return position_[dimension];
}

int64_t Processor::LaneOffset(int32_t dimension, int32_t lane) const {
  const int32_t lanes = dimension == 0 ? config_.lanes_x : config_.lanes_y;
  const int32_t halo = dimension == 0 ? config_.halo_x : config_.halo_y;
  // With 16 lanes and a halo of 4, lanes 16 and 17 lie behind the array, while 18 and 19 get the
  // offsets -2 and -1.
  const bool is_before = halo > 0 && lane >= lanes + halo / 2;
  return is_before ? int64_t{lane} - lanes - halo : lane;
}

void Processor::SetIsFirst(bool x, bool y) {
  is_first_[0] = x;
  is_first_[1] = y;
}

bool Processor::IsFirst(int32_t dimension) const {
  CHECK(dimension >= 0 && dimension < kDimensions) << dimension;
  return is_first_[dimension];
}

// With 16 lanes in a row, no halo and groups of 4 by 2, lane (5, 3) is at place 5 of group 5, so
// its index is 5 * 8 + 5 = 45.
int64_t Processor::LaneIndex(const ExecutionContext& context) const {
  const int64_t group =
      base::FloorOfRatio(context.x, config_.lane_group_width) +
      base::FloorOfRatio(context.y, config_.lane_group_height) *
          LaneGroupsPerRow(config_);
  return group * LanesPerGroup() + PlaceInLaneGroup(config_, context);
}

// The inverse of LaneIndex for lanes within the array and its halo: 45 gives (5, 3) again in that
// example.
ExecutionContext Processor::LaneContext(int64_t index) {
  CHECK_GE(index, 0);
  const int64_t width = config_.lane_group_width;
  const int64_t height = config_.lane_group_height;
  const int64_t groups_per_row = LaneGroupsPerRow(config_);
  const int64_t group = index / LanesPerGroup();
  const int64_t place = index % LanesPerGroup();
  return {
      this,
      static_cast<int32_t>(group % groups_per_row * width + place % width),
      static_cast<int32_t>(group / groups_per_row * height + place / width)};
}

int64_t Processor::LanesPerGroup() const {
  return int64_t{config_.lane_group_width} * config_.lane_group_height;
}

bool Processor::IsLaneEnabled(const ExecutionContext& context,
                              int64_t mask) const {
  const int64_t bit = PlaceInLaneGroup(config_, context);
  // Unsigned, so that bit 63 shifts down without copies of the sign. A group can have at most 64
  // lanes here.
  return ((static_cast<uint64_t>(mask) >> bit) & 1) != 0;
}

// Ends the program but not the process, unlike Refuse, so the caller can still ask
// has_failed_assertion().
void Processor::FailAssertion(const std::string& text) {
  Print("Assertion Failure: " + text + "\n");
  has_failed_assertion_ = true;
  is_halted_ = true;
}

void Processor::Refuse(const Instruction& instruction, const std::string& why) {
  LOG(FATAL) << why << " in " << instruction;
}

void Processor::Print(const std::string& text) {
  // Flushed at once, so that the text is out even if the process is aborted later.
  std::cout << text << std::flush;
}

}  // namespace korvane
