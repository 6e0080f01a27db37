#ifndef KORVANE_COMPILER_MAPPING_REGION_SPLITTING_H_
#define KORVANE_COMPILER_MAPPING_REGION_SPLITTING_H_

#include <cstdint>
#include <vector>

#include "korvane/base/image_region.h"

namespace korvane::mapping {

// Cuts an image into columns that several processors work on side by side.
struct RegionSplit {
  int32_t num_splits = 1;
  int32_t width = 1;     // Of each.
  int32_t boundary = 4;  // Cuts lie at its multiples.
};

// The multiple at which to cut, at most the given boundary. Small ones suit
// small images, of which otherwise nothing would be left for the last column.
int32_t ChooseSplitBoundary(const base::ImageRegion& region,
                            const RegionSplit& split);

// From left to right. Columns that lie beyond the region are not valid or, with
// `replicate`, repeat the last one's end. None is narrower than the halo that a
// stage needs: the last ones begin earlier for that.
//
//   VerticallySplitRegion({0, 99, 0, 9}, {3, 40, 16}, false)
//       // 0-47, 48-95, 68-99
std::vector<base::ImageRegion> VerticallySplitRegion(
    const base::ImageRegion& region, const RegionSplit& split, bool replicate);

// Lets valid regions that are narrower than this begin earlier, but not before
// the first one.
void ExtendSplitRegions(int32_t min_width,
                        std::vector<base::ImageRegion>* regions);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_REGION_SPLITTING_H_
