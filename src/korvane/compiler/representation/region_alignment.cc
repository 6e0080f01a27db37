/*
 * Grows image regions until their start or size fits a grid. Starts move only back and ends only
 * forward, so the result covers the region it came from. Align the start before the size, because
 * moving the start alters the width and height.
 */
#include "korvane/compiler/representation/region_alignment.h"

#include "korvane/base/integer_math.h"

namespace korvane {

bool IsRegionAligned(const RegionAlignment& alignment,
                     const base::ImageRegion& region) {
  return AlignRegionStart(alignment, region) == region;
}

base::ImageRegion AlignRegionStart(const RegionAlignment& alignment,
                                   const base::ImageRegion& region) {
  base::ImageRegion aligned = region;
  aligned.left = base::RoundDownToCongruent(region.left, alignment.modulo_x,
                                            alignment.remainder_x);
  aligned.top = base::RoundDownToCongruent(region.top, alignment.modulo_y,
                                           alignment.remainder_y);
  return aligned;
}

base::ImageRegion AlignRegionSize(int32_t granularity_x, int32_t granularity_y,
                                  const base::ImageRegion& region) {
  base::ImageRegion aligned = region;
  // The right edge is inclusive, hence the - 1: a region from 5 to 14 is 10 wide, and a
  // granularity of 8 makes it end at 5 - 1 + 16 = 20.
  aligned.right = region.left - 1 +
                  base::RoundUpToCongruent(region.GetWidth(), granularity_x, 0);
  aligned.bottom =
      region.top - 1 +
      base::RoundUpToCongruent(region.GetHeight(), granularity_y, 0);
  return aligned;
}

}  // namespace korvane
