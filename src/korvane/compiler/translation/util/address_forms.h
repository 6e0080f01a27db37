#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_ADDRESS_FORMS_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_ADDRESS_FORMS_H_

#include <cstdint>
#include <map>
#include <string>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

// Addresses and coordinates are small expressions, such as t0 * 4 + 12. Passes
// compare and move them in one of three forms, which tell the same value by a
// base and numbers, and make instructions of the result only when they need it.
namespace korvane::translation {

// base + offset. Without a base it is the offset.
struct OffsetOperand {
  Operand* base = nullptr;
  int64_t offset = 0;
};
// Looks through one mov, but not behind it.
OffsetOperand DecomposeOffsetOperand(Operand* operand);
// Links an addition before the instruction if one is needed. The base may come
// from a block around that.
Operand* MaterializeOffsetOperand(const OffsetOperand& form,
                                  const InstructionModifiers& modifiers,
                                  Instruction* before);
// Whether the value is known to be a multiple.
bool IsOffsetOperandAligned(const Program& program, const OffsetOperand& form,
                            int64_t divisor);

// base * scale + offset.
struct ScaledOffsetOperand {
  Operand* base = nullptr;
  int64_t scale = 0;
  int64_t offset = 0;
};
// Any order. Bases that only look alike differ.
bool operator<(const ScaledOffsetOperand& a, const ScaledOffsetOperand& b);
// What cannot be told this way is a base of its own, times 1.
ScaledOffsetOperand DecomposeScaledOffsetOperand(Operand* operand);

// base + offset + added symbols - subtracted symbols, for values that partly
// are known only when the program runs. Can be the key of a map.
class SumWithSymbols {
 public:
  SumWithSymbols() = default;
  // Stays inside the block of the instruction, if there is one.
  SumWithSymbols(Operand* operand, const Instruction* at);

  Operand* base() const { return base_; }
  void set_base(Operand* base);
  int64_t offset() const { return offset_; }

  // The operand must be a constant or a symbol.
  SumWithSymbols& operator+=(Operand* operand);
  SumWithSymbols& operator-=(Operand* operand);

  // A value for it, computed just before the instruction.
  Operand* Materialize(Instruction* before) const;

  friend bool operator<(const SumWithSymbols& a, const SumWithSymbols& b);

 private:
  using Symbols = std::multimap<std::string, Operand*>;  // By name.

  void AddTerms(const SumWithSymbols& other, bool subtracts);
  void AddSymbol(Operand* symbol, bool subtracts);

  Operand* base_ = nullptr;
  int64_t offset_ = 0;
  // No name is in both.
  Symbols added_;
  Symbols subtracted_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_ADDRESS_FORMS_H_
