#ifndef KORVANE_COMPILER_REPRESENTATION_BUNDLED_INSTRUCTION_H_
#define KORVANE_COMPILER_REPRESENTATION_BUNDLED_INSTRUCTION_H_

#include <list>
#include <ostream>
#include <string>
#include <vector>

#include "korvane/compiler/representation/instruction.h"

namespace korvane {

// Whether an instruction can be one of a pair, and two of them a pair.
bool IsBundleable(const Instruction* instruction);
bool CanBeBundled(const Instruction* a, const Instruction* b);
// Whether, in addition, b is the only one that reads what a writes, and reads
// it where the hardware hands it over.
bool CanBeFused(const Instruction* a, const Instruction* b);

// Two instructions that the processor runs in one go, one after the other:
//
//   add.b16&shl.b16 st1, st2 <- st0, 4, st0, 3
//
// The pair takes both and lists the operands of the first, then those of the
// second. If the two have none yet, it deals out what it gets from then on. The
// children run with operands of their own, in which those of the pair are
// replaced, too.
class BundledInstruction : public Instruction {
 public:
  BundledInstruction(Instruction* a, Instruction* b);
  ~BundledInstruction() override;

  std::string Mnemonic() const override;
  // These two also go to both children, before the pair has operands.
  void set_modifiers(const InstructionModifiers& modifiers) override;
  void AddModifier(InstructionModifier modifier) override;

  // An input in a bypass register makes this a fused pair: the first child
  // writes it there, too.
  void AddInput(Operand* operand) override;
  void AddOutput(Operand* operand) override;
  // Whether the first child writes what such an input asks for.
  bool HasOutputToBypass(const Operand* bypass) const;

  bool IsScalar() const override;
  const std::list<Instruction*>& Children() const override { return children_; }
  void PrintMnemonic(std::ostream& stream) const override;

 protected:
  // For pairs that choose their operands themselves.
  BundledInstruction(korvane::Opcode opcode, Instruction* a, Instruction* b);

  Instruction* first() const { return children_.front(); }
  Instruction* second() const { return children_.back(); }
  // How many inputs of the pair are the first child's.
  int FirstInputCount() const;
  // What the first child reads, with nulls in the places that it leaves out.
  std::vector<Operand*> FirstInputs() const;
  // Takes these operands and the children's dependencies. The children keep
  // what they have.
  void TakeOperands(const std::vector<Operand*>& inputs,
                    const std::vector<Operand*>& outputs);
  bool deals_out_operands() const { return deals_out_operands_; }
  void StopDealingOut() { deals_out_operands_ = false; }

 private:
  int FindOutputToBypass(const Operand* bypass) const;

  bool deals_out_operands_;
  std::list<Instruction*> children_;
};

// A pair where the second instruction reads the result of the first from a
// bypass register, and nobody else does:
//
//   add.b16&shl.b16 null, st3 <- st0, 4, bypass0, 3
//
// One that was read from text in its short form, "add.shl.b16 st3 <- st0, 4,
// 3", keeps it until FinalizeOperands().
class FusedInstruction final : public BundledInstruction {
 public:
  FusedInstruction(Instruction* a, Instruction* b);

  void AddOutput(Operand* operand) override;
  void FinalizeOperands() override;
  void PrintMnemonic(std::ostream& stream) const override;

 private:
  void ConnectChildren(Operand* bypass);
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_BUNDLED_INSTRUCTION_H_
