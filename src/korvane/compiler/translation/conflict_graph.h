#ifndef KORVANE_COMPILER_TRANSLATION_CONFLICT_GRAPH_H_
#define KORVANE_COMPILER_TRANSLATION_CONFLICT_GRAPH_H_

#include <cstdint>
#include <map>
#include <ostream>
#include <set>
#include <unordered_map>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// A value, told by where it is defined: it stays the same when another operand
// takes the place of the output.
struct OutputReference {
  // The operand must be a register that an instruction writes.
  explicit OutputReference(const Operand* operand);

  Operand* AsOperand() const { return producer->Output(output_index); }

  Instruction* producer;
  int output_index;
};

inline bool operator==(const OutputReference& a, const OutputReference& b) {
  return a.producer == b.producer && a.output_index == b.output_index;
}
// In the order in which instructions were created.
inline bool operator<(const OutputReference& a, const OutputReference& b) {
  return a.producer == b.producer ? a.output_index < b.output_index
                                  : a.producer->id() < b.producer->id();
}
std::ostream& operator<<(std::ostream& stream,
                         const OutputReference& reference);

// The values of a program that cannot share a register, because both are needed
// at the same time: those with a halo and those without count as one kind.
class ConflictGraph {
 public:
  // How much two values get in each other's way.
  static constexpr int32_t kOverlap = 1;
  static constexpr int32_t kSameInstruction = 10000;  // Reads both.

  // By the other value.
  using Conflicts = std::map<OutputReference, int32_t>;

  ConflictGraph() = default;
  // As the instructions follow each other; blocks don't matter. Without kinds,
  // for all registers.
  explicit ConflictGraph(const Program& program,
                         const std::set<RegisterType>& kinds = {});

  // Two different values of one kind. The greatest weight stays.
  void AddConflict(const OutputReference& a, const OutputReference& b,
                   int32_t weight);
  // 0 for those without a conflict.
  int32_t Weight(const OutputReference& a, const OutputReference& b) const;

  // Null for a value without conflicts, or one that was removed.
  const Conflicts* Find(const OutputReference& value) const;
  void RemoveNode(const OutputReference& value);

 private:
  struct Hash {
    size_t operator()(const OutputReference& value) const {
      return static_cast<size_t>(value.producer->id()) * 31 +
             static_cast<size_t>(value.output_index);
    }
  };
  std::unordered_map<OutputReference, Conflicts, Hash> conflicts_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_CONFLICT_GRAPH_H_
