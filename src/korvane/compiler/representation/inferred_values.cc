/*
 * Stores and looks up bounds and alignments, by an operand's id or a buffer's name. Lookups of
 * unknown values give a default-constructed result.
 */
#include "korvane/compiler/representation/inferred_values.h"

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace korvane {
namespace {

template <typename Map, typename Key>
typename Map::mapped_type FindOrDefault(const Map& map, const Key& key) {
  // Unlike operator[], this adds no entry, so HasBounds() stays false after GetBounds().
  const auto found = map.find(key);
  return found == map.end() ? typename Map::mapped_type() : found->second;
}

}  // namespace

Alignment::Alignment(int64_t factor, int64_t offset)
    : factor(factor), offset(offset) {
  CHECK_GE(factor, 0) << *this;
  if (factor == 0) return;
  // Factor 4 and offset -3 become *4+1, so equal alignments have equal fields.
  this->offset = base::remainder_round_minus_inf(offset, factor);
}

bool Alignment::IsMultipleOf(int64_t divisor) const {
  // *12+8 is a multiple of 4, but not of 8. With factor 0 the offset alone decides.
  return factor % divisor == 0 && offset % divisor == 0;
}

std::ostream& operator<<(std::ostream& stream, const Alignment& alignment) {
  return stream << "*" << alignment.factor << "+" << alignment.offset;
}

Bounds InferredValues::GetBounds(const Operand* operand) const {
  return FindOrDefault(bounds_, operand->id());
}

Bounds InferredValues::GetBufferBounds(const std::string& name) const {
  return FindOrDefault(buffer_bounds_, name);
}

void InferredValues::AddBufferBounds(const std::string& name,
                                     const Bounds& bounds) {
  const auto [entry, is_new] = buffer_bounds_.emplace(name, bounds);
  // Bounds of earlier stores still hold for other elements, so they are widened, not replaced.
  if (!is_new) entry->second = entry->second.Union(bounds);
}

Alignment InferredValues::GetAlignment(const Operand* operand) const {
  return FindOrDefault(alignments_, operand->id());
}

}  // namespace korvane
