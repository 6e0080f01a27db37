/*
 * Refines the flow of a level in place, tile by tile, with the rows of tiles shared out among
 * parallel tasks.
 */
#include "wireless/android/camera/llv/lib_align/cpu_motion_search.h"

#include "pellux/base/task_system.h"
#include "wireless/android/camera/llv/lib_align/tile_search.h"

namespace wireless_android_camera {
namespace llv {

bool CpuMotionSearch::Refine(int32_t level, TileFlowField* flow) {
  // The views leave out the padding, so the search sees image content only.
  const common::Vector2_32i size = LevelSize(level);
  const Luma previous = Unpadded(PreviousLevel(level), size);
  const Luma current = Unpadded(CurrentLevel(level), size);
  const AlignmentPyramids::GradientLevel gradient =
      Unpadded(pyramids_.gradient_pyramid()[level], size);
  // Gaussian planes start at level 1, so `level` must be at least 2.
  const Luma finer = Unpadded(CurrentLevel(level - 1), LevelSize(level - 1));
  const TileSearch search(param_, level, previous, current, gradient, finer);
  // Tasks share `search` but write to different rows of the flow, so they need no lock.
  pellux::ParallelFor(flow->rows(), pellux::Context(), [&](int row) {
    for (int32_t column = 0; column < flow->columns(); ++column) {
      search.Refine(flow->Centre(column), flow->Centre(row),
                    &flow->At(column, row));
    }
  });
  return true;
}

}  // namespace llv
}  // namespace wireless_android_camera
