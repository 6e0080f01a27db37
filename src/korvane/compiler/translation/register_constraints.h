#ifndef KORVANE_COMPILER_TRANSLATION_REGISTER_CONSTRAINTS_H_
#define KORVANE_COMPILER_TRANSLATION_REGISTER_CONSTRAINTS_H_

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// The (output, input) pairs of an instruction that can only have one register
// for both, such as those of a load that leaves some lanes as they are. About
// values that go through blocks, see RegisterConstraints.
std::vector<std::pair<int, int>> GetTiedOperands(
    const Instruction* instruction,
    const common::hardware::StencilProcessorDescription& processor);

// Which registers must lie in a fixed distance from each other:
//
// - in none: what a loop or an if carries from its start to its end, and tied
//   operands;
// - in equal ones: vectors, whose elements are found by a number;
// - a predicate has the number of the data register that it belongs to. Those
//   of Shift registers come first, those of Temp registers follow.
//
// They hold for places in instructions, whatever operand stands there.
class RegisterConstraints {
 public:
  // Whether an operand still needs a register, of the kinds that are allocated.
  using IsAllocated = std::function<bool(const Operand*)>;
  // Tells the number of a register that cannot change any more.
  using FindSettled = std::function<std::optional<int32_t>(const Operand*)>;

  RegisterConstraints(
      const common::hardware::StencilProcessorDescription& processor,
      IsAllocated is_allocated, FindSettled find_settled)
      : processor_(processor),
        is_allocated_(std::move(is_allocated)),
        find_settled_(std::move(find_settled)) {}

  // The block of a start must be complete.
  void AddConstraintsOf(Instruction* instruction);

  struct Answer {
    // Nothing as long as no register settles it.
    std::optional<int32_t> number;
    // Else all that will follow this one, itself included, and how far they
    // will be from it.
    std::vector<std::pair<Operand*, int32_t>> members;
  };
  Answer Find(Operand* operand) const;
  // The inputs of an instruction, first those that an output is bound to.
  std::vector<int> OrderInputs(const Instruction* instruction) const;
  bool IsConstrained(const Operand* operand) const;
  bool IsConstrainedAt(const Instruction* instruction,
                       const Operand* operand) const;

 private:
  struct Place {
    Operand* operand() const {
      return is_output ? instruction->Output(index) : instruction->Input(index);
    }

    Instruction* instruction;
    bool is_output;
    int index;
    int32_t offset = 0;  // Of its register.
  };
  using Constraint = std::vector<Place>;

  // Calls the function for each place where the operand is bound.
  template <typename Function>
  void ForEachPlaceOf(const Operand* operand, Function function) const;

  void AddBlock(Instruction* start);
  void AddVector(Instruction* instruction, bool is_output, int first,
                 int64_t stride);
  void AddPredicate(Instruction* instruction, bool is_output, int predicate,
                    int data);
  void AddStartio(Instruction* startio);
  void Add(Constraint constraint);

  const common::hardware::StencilProcessorDescription processor_;
  const IsAllocated is_allocated_;
  const FindSettled find_settled_;
  std::deque<Constraint> constraints_;
  std::unordered_map<const Instruction*, std::vector<const Constraint*>>
      by_instruction_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_REGISTER_CONSTRAINTS_H_
