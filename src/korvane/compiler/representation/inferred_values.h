#ifndef KORVANE_COMPILER_REPRESENTATION_INFERRED_VALUES_H_
#define KORVANE_COMPILER_REPRESENTATION_INFERRED_VALUES_H_

#include <cstdint>
#include <map>
#include <ostream>
#include <string>
#include <unordered_map>

#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/operand.h"

namespace korvane {

// What is known of a value modulo a factor: it is the offset plus a multiple of
// the factor. With factor 0 it is the offset itself.
struct Alignment {
  // Any value.
  Alignment() = default;
  // Offsets end up between 0 and the factor.
  Alignment(int64_t factor, int64_t offset);

  bool IsConstant() const { return factor == 0; }
  // Whether every such value is a multiple.
  bool IsMultipleOf(int64_t divisor) const;

  int64_t factor = 1;
  int64_t offset = 0;
};

inline bool operator==(const Alignment& a, const Alignment& b) {
  return a.factor == b.factor && a.offset == b.offset;
}
std::ostream& operator<<(std::ostream& stream,
                         const Alignment& alignment);  // "*4+1"

// What passes have found out about the values of a program. A value without an
// entry can be anything.
class InferredValues {
 public:
  bool HasBounds(const Operand* operand) const {
    return bounds_.count(operand->id()) != 0;
  }
  Bounds GetBounds(const Operand* operand) const;
  void SetBounds(const Operand* operand, const Bounds& bounds) {
    bounds_[operand->id()] = bounds;
  }
  void ClearBounds() { bounds_.clear(); }

  // Of all values that a buffer of this name has been given.
  Bounds GetBufferBounds(const std::string& name) const;
  // The bounds grow by these.
  void AddBufferBounds(const std::string& name, const Bounds& bounds);
  // Its elements are looked at in another way from now on.
  void SetBufferBounds(const std::string& name, const Bounds& bounds) {
    buffer_bounds_[name] = bounds;
  }

  bool HasAlignment(const Operand* operand) const {
    return alignments_.count(operand->id()) != 0;
  }
  Alignment GetAlignment(const Operand* operand) const;
  void SetAlignment(const Operand* operand, const Alignment& alignment) {
    alignments_[operand->id()] = alignment;
  }
  void ClearAlignments() { alignments_.clear(); }

 private:
  std::unordered_map<int32_t, Bounds> bounds_;  // By the operand's id.
  std::map<std::string, Bounds> buffer_bounds_;
  std::unordered_map<int32_t, Alignment> alignments_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_INFERRED_VALUES_H_
