#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_32BIT_ARITHMETIC_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_32BIT_ARITHMETIC_H_

#include <cstdint>
#include <map>
#include <set>
#include <string>

#include "korvane/compiler/machine_specific/wide_arithmetic.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/base_translation.h"
#include "util/task/status.h"

namespace korvane::translation {

// Lanes, registers and parameters have 16 bits. This pass splits every number
// of 32 into two halves, and computes with them:
//
//   pack.b32 t2 <- t0, t1;               addw t5, t6 <- t0, t3, t1, t4;
//   add.b32 t5 <- t2, t4;          ->
//
// What only needs 16 bits reads the low half. A parameter "g" becomes two,
// "g.lo" and "g.hi". Blocks must import what they read.
class Emulate32bitArithmetic final : public FallibleTranslation {
 public:
  explicit Emulate32bitArithmetic(Program* program,
                                  const WideArithmeticOptions& options = {})
      : FallibleTranslation(program), options_(options) {}

  // Whether there is anything to do.
  bool NeedsEmulation() const;
  // An error if the program asks for what only goes with 16 bits.
  util::Status TryTranslate() override;

 private:
  void SplitParameters();

  void Rewrite(Instruction* instruction);
  void RewritePack(Instruction* pack);
  void RewriteUnpack(Instruction* unpack);
  void RewriteDump(Instruction* dump);
  void RewriteArithmetic(Instruction* instruction);
  void Refuse(const Instruction& instruction);
  // For what does the same with both halves of some inputs: bit i stands for
  // input i.
  void RewriteHalfByHalf(Instruction* instruction, uint32_t inputs);
  // For what computes with whole numbers.
  void UseWhole(Instruction* instruction);
  void UseLowHalves(Instruction* instruction);

  Operand* LowHalf(Operand* value) const;
  // Of what the instruction reads.
  OperandPair GetHalves(Operand* value, Instruction* reader);
  OperandPair FindHalves(Operand* value, Instruction* reader);
  // From then on, they stand for the instruction's result.
  void SetHalves(Instruction* instruction, OperandPair halves);
  // Maybe only one of them is read.
  void KeepBoth(const OperandPair& halves);

  const WideArithmeticOptions options_;
  std::map<int32_t, OperandPair> halves_;  // By the ids of whole values.
  std::set<std::string> split_parameters_;
  util::Status status_ = util::OkStatus();
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_32BIT_ARITHMETIC_H_
