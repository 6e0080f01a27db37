/*
 * Cuts a region into columns from left to right and widens those that are narrower than a halo.
 * The cuts are made first, then columns behind the end may be replaced by copies of the last valid
 * one, and finally narrow columns are extended to the left. The boundary for the cuts can be
 * chosen beforehand, so that the last column does not come out empty.
 */
#include "korvane/compiler/mapping/region_splitting.h"

#include <algorithm>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/interfaces/hardware/noc_description.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using base::RoundDownToCongruent;
using base::RoundUpToCongruent;
using common::hardware::kNocDataBlockWidth;

constexpr int32_t kLanes = 16;
constexpr int32_t kWideHalo = 32;

// Each valid region follows the last valid one. The others repeat its end.
void ReplicateLastValid(int32_t halo, std::vector<ImageRegion>* regions) {
  // The first region is taken to be valid. Replaced regions do not advance this index, so a valid
  // region behind an invalid one fails the check below.
  size_t last_valid = 0;
  for (size_t i = 1; i < regions->size(); ++i) {
    ImageRegion& region = (*regions)[i];
    if (region.IsValid()) {
      CHECK_EQ(last_valid, i - 1)
          << "Only trailing image regions can be invalid.";
      last_valid = i;
      continue;
    }
    const ImageRegion& last = (*regions)[last_valid];
    region = last;
    // Keeps at most about a halo of the last region, starting at a data block. For 96-99 and a
    // halo of 32 the maximum is 96, so the copy is 96-99 as well.
    region.left = RoundDownToCongruent(
        std::max(last.left, last.right - halo + 1), kNocDataBlockWidth, 0);
    CHECK_GE(region.left, last.left);
  }
}

}  // namespace

// Aims at an eighth of the width, rounded up and capped by the given boundary. A width of 100
// gives 13, rounded to 16, and so columns of 112. Three of them take 336 pixels, which leaves
// something of 400 for a fourth column but nothing of 300, where the data block width is returned
// instead.
int32_t ChooseSplitBoundary(const ImageRegion& region,
                            const RegionSplit& split) {
  CHECK_GT(split.width, 0);
  CHECK_GT(split.boundary, 0);
  CHECK_EQ(split.boundary % kNocDataBlockWidth, 0);
  const int64_t eighth = base::CeilOfRatio(split.width, 8);
  const int64_t boundary = std::min<int64_t>(
      split.boundary,
      RoundUpToCongruent(eighth, eighth < kLanes ? kNocDataBlockWidth : kLanes,
                         0));
  const int64_t width =
      RoundUpToCongruent(split.width, static_cast<int32_t>(boundary), 0);
  return (split.num_splits - 1) * width < region.GetWidth()
             ? static_cast<int32_t>(boundary)
             : kNocDataBlockWidth;
}

std::vector<ImageRegion> VerticallySplitRegion(const ImageRegion& region,
                                               const RegionSplit& split,
                                               bool replicate) {
  std::vector<ImageRegion> regions;
  int64_t left = region.left;
  for (int32_t i = 0; i < split.num_splits; ++i) {
    // Rounds the position of the cut, not the width: from 0 with width 40 and boundary 16 the next
    // column starts at 48. Once left has passed the region's right end, the column ends before it
    // starts and is thus invalid.
    const int64_t next =
        RoundUpToCongruent(left + split.width, split.boundary, 0);
    regions.push_back(
        {left, std::min(region.right, next - 1), region.top, region.bottom});
    left = next;
  }
  // A minimum of 32 would pull columns of 24 pixels over their left neighbours, so narrow splits
  // only ask for a data block.
  const int32_t halo = split.width > kWideHalo ? kWideHalo : kNocDataBlockWidth;
  if (replicate) ReplicateLastValid(halo, &regions);
  ExtendSplitRegions(halo, &regions);

  VLOG(1) << "Vertically split regions: region " << region << ", num splits "
          << split.num_splits << ", split width " << split.width
          << ", split boundary " << split.boundary << ", replicate "
          << replicate;
  for (const ImageRegion& sub_region : regions) {
    VLOG(1) << "  sub region: " << sub_region;
  }
  return regions;
}

void ExtendSplitRegions(int32_t min_width, std::vector<ImageRegion>* regions) {
  for (ImageRegion& region : *regions) {
    const int64_t missing = min_width - region.GetWidth();
    if (!region.IsValid() || missing <= 0) continue;
    const ImageRegion original = region;
    // Only the left end moves, so a widened column overlaps the one before it. With a minimum of
    // 32, 96-99 lacks 28 pixels and becomes 68-99.
    region.left = std::max(
        regions->front().left,
        region.left - RoundUpToCongruent(missing, kNocDataBlockWidth, 0));
    VLOG(1) << "  Extending split region: original " << original << ", new "
            << region;
  }
}

}  // namespace korvane::mapping
