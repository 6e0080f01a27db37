#ifndef KORVANE_COMPILER_REPRESENTATION_REGION_ALIGNMENT_H_
#define KORVANE_COMPILER_REPRESENTATION_REGION_ALIGNMENT_H_

#include <cstdint>

#include "korvane/base/image_region.h"

namespace korvane {

// Where a region may start: at columns that leave remainder_x when divided by
// modulo_x, and at such rows.
struct RegionAlignment {
  int32_t modulo_x = 1;
  int32_t modulo_y = 1;
  int32_t remainder_x = 0;
  int32_t remainder_y = 0;
};

bool IsRegionAligned(const RegionAlignment& alignment,
                     const base::ImageRegion& region);

// Lets the region start earlier, as far as needed.
base::ImageRegion AlignRegionStart(const RegionAlignment& alignment,
                                   const base::ImageRegion& region);

// Lets it end later, until its size is a multiple of these.
base::ImageRegion AlignRegionSize(int32_t granularity_x, int32_t granularity_y,
                                  const base::ImageRegion& region);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_REGION_ALIGNMENT_H_
