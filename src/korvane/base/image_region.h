#ifndef KORVANE_BASE_IMAGE_REGION_H_
#define KORVANE_BASE_IMAGE_REGION_H_

#include <cstdint>
#include <ostream>

#include "korvane/base/range.h"

namespace base {

// A rectangle of pixels; all four bounds belong to it:
//
//   ImageRegion frame = {0, 1919, 0, 1079};  // 1920 x 1080
//   ImageRegion nothing;                     // Not valid.
//
// What a function says about valid regions is an invariant of its callers.
struct ImageRegion {
  bool IsValid() const { return right >= left && bottom >= top; }
  int64_t GetWidth() const { return right - left + 1; }
  int64_t GetHeight() const { return bottom - top + 1; }

  // The columns and rows, which must fit into 32 bits.
  Range ColumnRange() const;
  Range RowRange() const;

  // Both must be valid.
  bool DoesInclude(const ImageRegion& other) const;
  // No column of this region is in or beyond the other's columns, or before
  // them.
  bool IsLeftOf(const ImageRegion& other) const { return right < other.left; }
  bool IsRightOf(const ImageRegion& other) const { return left > other.right; }

  // The part that both share; an axis that they don't share is (0, -1).
  ImageRegion Intersect(const ImageRegion& other) const;
  // The smallest region around both, which must be valid.
  ImageRegion Union(const ImageRegion& other) const;

  int64_t left = 0;
  int64_t right = -1;
  int64_t top = 0;
  int64_t bottom = -1;
};

bool operator==(const ImageRegion& a, const ImageRegion& b);
inline bool operator!=(const ImageRegion& a, const ImageRegion& b) {
  return !(a == b);
}
// (left,right:top,bottom)
std::ostream& operator<<(std::ostream& stream, const ImageRegion& region);

}  // namespace base

#endif  // KORVANE_BASE_IMAGE_REGION_H_
