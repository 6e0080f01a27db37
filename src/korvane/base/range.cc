/*
 * Compares and merges ranges with both ends included. Emptiness is settled first, and since
 * IsEmpty asks for the length, a reversed range ends the process there.
 */
#include "korvane/base/range.h"

#include <algorithm>

#include "base/check.h"

namespace base {

int64_t Range::GetLength() const {
  // Widened before subtracting: the full int32_t range has 2^32 integers.
  const int64_t length = int64_t{end} - start + 1;
  CHECK_GE(length, 0);
  return length;
}

bool Range::Contains(const Range& other) const {
  if (IsEmpty()) return false;
  return other.IsEmpty() || (start <= other.start && other.end <= end);
}

bool Range::Overlaps(const Range& other) const {
  if (IsEmpty() || other.IsEmpty()) return false;
  // Both ends belong to the range, so {0, 4} and {4, 9} share the 4.
  return start <= other.end && other.start <= end;
}

void Range::Union(const Range& other) {
  if (IsEmpty()) {
    *this = other;
  } else if (!other.IsEmpty()) {
    start = std::min(start, other.start);
    end = std::max(end, other.end);
  }
}

std::ostream& operator<<(std::ostream& stream, const Range& range) {
  return stream << "(" << range.start << ":" << range.end << ")";
}

}  // namespace base
