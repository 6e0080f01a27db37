/*
 * Does the bounds arithmetic for pixel regions whose last column and row belong to them. Columns
 * and rows are handled alike and independently, with 64-bit bounds that narrow to 32 bits only in
 * ToRange(). Operations that need valid regions check for them, while Intersect() accepts and
 * returns empty axes.
 */
#include "korvane/base/image_region.h"

#include <algorithm>
#include <limits>

#include "base/check.h"

namespace base {
namespace {

// Tests one limit for each end. This suffices because both callers have checked that start <= end.
Range ToRange(int64_t start, int64_t end) {
  CHECK_GE(start, std::numeric_limits<int32_t>::min());
  CHECK_LE(end, std::numeric_limits<int32_t>::max());
  return {static_cast<int32_t>(start), static_cast<int32_t>(end)};
}

void IntersectAxis(int64_t other_start, int64_t other_end, int64_t* start,
                   int64_t* end) {
  *start = std::max(*start, other_start);
  *end = std::min(*end, other_end);
  // Equal bounds still share one pixel. For 0 to 9 and 10 to 12 the bounds cross as 10 and 9 and
  // become 0 and -1.
  if (*end < *start) {
    *start = 0;
    *end = -1;
  }
}

}  // namespace

Range ImageRegion::ColumnRange() const {
  CHECK(left <= right) << *this;
  return ToRange(left, right);
}

Range ImageRegion::RowRange() const {
  CHECK(top <= bottom) << *this;
  return ToRange(top, bottom);
}

bool ImageRegion::DoesInclude(const ImageRegion& other) const {
  // Without these checks an empty region (0, -1) could pass as included.
  CHECK(IsValid()) << *this;
  CHECK(other.IsValid()) << other;
  return left <= other.left && other.right <= right && top <= other.top &&
         other.bottom <= bottom;
}

ImageRegion ImageRegion::Intersect(const ImageRegion& other) const {
  ImageRegion shared = *this;
  IntersectAxis(other.left, other.right, &shared.left, &shared.right);
  IntersectAxis(other.top, other.bottom, &shared.top, &shared.bottom);
  return shared;
}

ImageRegion ImageRegion::Union(const ImageRegion& other) const {
  // An empty axis would distort the result: (0, -1) joined with (20, 21) would give (0, 21).
  CHECK(IsValid()) << *this;
  CHECK(other.IsValid()) << other;
  return {std::min(left, other.left), std::max(right, other.right),
          std::min(top, other.top), std::max(bottom, other.bottom)};
}

bool operator==(const ImageRegion& a, const ImageRegion& b) {
  return a.left == b.left && a.right == b.right && a.top == b.top &&
         a.bottom == b.bottom;
}

std::ostream& operator<<(std::ostream& stream, const ImageRegion& region) {
  return stream << "(" << region.left << "," << region.right << ":"
                << region.top << "," << region.bottom << ")";
}

}  // namespace base
