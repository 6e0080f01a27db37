#include "korvane/compiler/representation/processor.h"

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace korvane {

Memory* Processor::GetMemory(RegisterType) { return GetInaccessibleMemory(); }

void Processor::SetPosition(int64_t x, int64_t y) {
  position_[0] = x;
  position_[1] = y;
}

int64_t Processor::GetPosition(int32_t dimension) const {
  CHECK(dimension >= 0 && dimension < kDimensions) << dimension;
  return position_[dimension];
}

int64_t Processor::LaneIndex(const ExecutionContext& context) const {
  const int64_t width = LaneGroupWidth();
  const int64_t height = LaneGroupHeight();
  const int64_t groups_per_row =
      base::CeilOfRatio(config_.lanes_x + config_.halo_x, width);
  const int64_t group = base::FloorOfRatio(context.x, width) +
                        base::FloorOfRatio(context.y, height) * groups_per_row;
  return group * width * height +
         base::remainder_round_minus_inf(context.y, height) * width +
         base::remainder_round_minus_inf(context.x, width);
}

}  // namespace korvane
