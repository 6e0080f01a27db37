#ifndef KORVANE_BASE_RANGE_H_
#define KORVANE_BASE_RANGE_H_

#include <cstdint>
#include <ostream>

namespace base {

// The integers from start to end, both included. A range that ends just before
// it starts is empty; one that ends earlier still is broken, and asking for its
// length ends the process.
struct Range {
  int64_t GetLength() const;
  bool IsEmpty() const { return GetLength() == 0; }
  bool IsValid() const { return end >= start; }

  bool Contains(int32_t value) const { return start <= value && value <= end; }
  // The empty range lies in every other one.
  bool Contains(const Range& other) const;
  bool Overlaps(const Range& other) const;

  // Grows to the smallest range that also holds the other.
  void Union(const Range& other);

  int32_t start = 0;
  int32_t end = -1;
};

inline bool operator==(const Range& a, const Range& b) {
  return a.start == b.start && a.end == b.end;
}
inline bool operator!=(const Range& a, const Range& b) { return !(a == b); }
std::ostream& operator<<(std::ostream& stream, const Range& range);

}  // namespace base

#endif  // KORVANE_BASE_RANGE_H_
