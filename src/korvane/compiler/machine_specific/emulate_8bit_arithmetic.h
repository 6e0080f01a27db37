#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_8BIT_ARITHMETIC_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_8BIT_ARITHMETIC_H_

#include <cstdint>
#include <map>
#include <utility>

#include "korvane/compiler/translation/base_translation.h"
#include "util/task/status.h"

// Lanes compute with 16 bits. Two passes make programs with bytes do so: an
// early one for what loads and stores them, a late one for the rest.
namespace korvane::translation {

// Loads and stores of bytes get 16 bits. Where others read or have computed
// the value, it is made to fit.
class Emulate8bitIO final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

// The upper half of a register with a byte can be anything. It is only cleared,
// or filled with the sign, for those whose result depends on it:
//
//   add.b8 t2 <- t0, t1;             add t2 <- t0, t1;
//   slt.b8 p0 <- t2, 9;       ->     and t3 <- t2, 255;
//                                    slt p0 <- t3, 9;
class Emulate8bitArithmetic final : public FallibleTranslation {
 public:
  // The processor may have instructions that compute with both halves of a
  // register on their own: dadd and its kin.
  explicit Emulate8bitArithmetic(Program* program, bool uses_halves = false)
      : FallibleTranslation(program), uses_halves_(uses_halves) {}

  // An error if the program asks for what needs more bits.
  util::Status TryTranslate() override;

  // For whom the upper half of a register is right as it is.
  struct Fit {
    bool for_signed = false;
    bool for_unsigned = false;
  };

 private:
  void Rewrite(Instruction* instruction);
  void RewriteArithmetic(Instruction* instruction);
  void RewriteBlockBoundary(Instruction* boundary);
  // The first ones, for readers of other sizes.
  void ExtendInputs(Instruction* reader, int count);

  Fit FitOf(const Operand* value) const;
  // The same value for who needs the upper half.
  Operand* Extend(Operand* value, bool is_signed, Instruction* reader);

  const bool uses_halves_;
  std::map<int32_t, Fit> bytes_;  // By the ids of values.
  // What Extend() has made, by id and sign.
  std::map<std::pair<int32_t, bool>, Operand*> extended_;
  util::Status status_ = util::OkStatus();
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_8BIT_ARITHMETIC_H_
