#ifndef KORVANE_COMPILER_REPRESENTATION_INSTRUCTION_H_
#define KORVANE_COMPILER_REPRESENTATION_INSTRUCTION_H_

#include <cstdint>
#include <list>
#include <map>
#include <optional>
#include <ostream>
#include <string>
#include <vector>

#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"

namespace korvane {

struct ExecutionContext;

// One instruction of a program: what it does, what it reads and what it writes.
//
//   Instruction* add = CreateInstruction(nullptr, OPCODE_add);
//   add->AddInput(a);
//   add->AddInput(b);
//   add->AddOutput(CreateTempOperand());
//   program->AppendInstruction(add);
//
// An instruction belongs to whoever made it until a program, a bundle or an
// instruction word takes it. Its operands know it as their producer or consumer
// for as long as it lists them. Operands with data come before those without.
class Instruction {
 public:
  // With a reference, the new instruction takes over its program, its block and
  // its source line. It does not join the program's list.
  explicit Instruction(korvane::Opcode opcode,
                       const Instruction* reference = nullptr);
  Instruction(const Instruction&) = delete;
  Instruction& operator=(const Instruction&) = delete;
  // Must not be in a program's list any more, nor outlive its program.
  virtual ~Instruction();

  korvane::Opcode Opcode() const { return opcode_; }
  uint32_t Meta() const { return attributes_; }  // InstructionAttributes.
  virtual std::string Mnemonic() const { return OpcodeName(opcode_); }

  // Unique in the process, in the order of creation.
  int32_t id() const { return id_; }

  const InstructionModifiers& modifiers() const { return modifiers_; }
  virtual void set_modifiers(const InstructionModifiers& modifiers);
  virtual void AddModifier(InstructionModifier modifier);
  void RemoveModifier(InstructionModifier modifier);
  // See InstructionModifiers.
  void ApplyDefaultSize() { modifiers_.ApplyDefaultSize(); }
  bool HasModifier(InstructionModifier modifier) const {
    return modifiers_.Has(modifier);
  }
  int32_t width() const { return modifiers_.width(); }
  bool is_signed() const { return modifiers_.is_signed(); }

  // --- Operands

  const std::vector<Operand*>& Inputs() const { return inputs_; }
  const std::vector<Operand*>& Outputs() const { return outputs_; }
  Operand* Input(int index) const;
  Operand* Output(int index) const;
  bool HasInput(const Operand* operand) const;
  // How many carry a value or, as those of dump, a text. They must come first.
  int GetNumDataInputs() const;
  int GetNumDataOutputs() const;

  // No instruction reads its own output, and a dependency is listed once,
  // except at the ends of blocks.
  virtual void AddInput(Operand* operand);
  // An operand that has a producer already is left to it: this instruction
  // outputs a clone.
  virtual void AddOutput(Operand* operand);

  // These four give back the operand that stood there. It may be unused now:
  // delete it with DeleteIfUnused() or leave it to the program with Keep().
  // They know nothing of blocks; program_editing.h does.
  Operand* ReplaceInputAt(int index, Operand* operand);
  Operand* RemoveInputAt(int index);
  // The operand must not have another producer.
  Operand* ReplaceOutputAt(int index, Operand* operand);
  Operand* RemoveOutputAt(int index);

  // For an instruction that reads a register which it also writes: readers of
  // the output find no producer, as if the program had never written it.
  void DisownOutput(Operand* operand);

  // Before a program is assembled: every instruction gets a size modifier, and
  // dependencies go.
  virtual void FinalizeOperands();

  // --- Constants among the inputs

  bool HasConstantInput(int index) const;
  int64_t ReadConstantInput(int index) const;
  int64_t ReadConstantInputOr(int index, int64_t fallback) const;
  // Compares as many bits as the instruction uses.
  bool IsConstantInt(int index, int64_t value) const;
  // An input's value as the instruction's arithmetic sees it.
  virtual int64_t ConvertInput(int64_t value, int32_t width) const;

  // --- What it is

  // Whether it runs once, not in every lane.
  virtual bool IsScalar() const { return HasAttribute(META_SCALAR); }
  virtual bool IsArithmetic() const { return false; }
  bool IsFloatingPoint() const {
    return HasModifier(INSTRUCTION_MODIFIER_fp) ||
           HasAttribute(META_FLOATING_POINT);
  }
  bool HasSideEffects() const { return HasAttribute(META_SIDE_EFFECTS); }
  bool IsMemoryAccess() const { return HasAttribute(META_MEMORY_ACCESS); }
  bool IsLoad() const { return HasAttribute(META_LOAD); }
  bool IsStore() const { return HasAttribute(META_STORE); }
  bool IsLineBufferAccess() const { return HasAttribute(META_LINE_BUFFER); }
  bool IsBlockStart() const { return HasAttribute(META_BLOCK_START); }
  bool IsBlockEnd() const { return HasAttribute(META_BLOCK_END); }
  // Whether its result should cover the halo, so that neighbours can read it.
  bool WantsShiftOutput() const;
  // Whether it computes the halo, too.
  bool RunsInShiftNetwork() const;

  // --- Instructions inside it: pairs and instruction words

  virtual const std::list<Instruction*>& Children() const;
  // Takes the new child and deletes the old one.
  virtual void ReplaceChild(Instruction* old_child, Instruction* new_child);
  virtual void InsertChildBefore(Instruction* position, Instruction* child);
  // For a new child: it keeps its operands to run with them, but they will know
  // the instruction around it as their producer and consumer.
  void HandOverLinks();

  // --- Text

  // Same opcode, modifiers and operand texts.
  virtual bool Equals(const Instruction& other) const;
  std::string ToString() const;
  virtual void Print(std::ostream& stream) const;
  virtual void PrintMnemonic(std::ostream& stream) const;
  // The prefix comes before the first operand; without operands, nothing does.
  virtual void PrintOutputs(const char* prefix, std::ostream& stream) const;
  virtual void PrintInputs(const char* prefix, std::ostream& stream) const;

  // --- Place in the program

  Program* program() const { return program_; }
  void set_program(Program* program) { program_ = program; }
  // The start of the innermost block around it; null outside of blocks. The end
  // of a block lies inside it.
  Instruction* block_head() const { return block_head_; }
  void set_block_head(Instruction* head) { block_head_ = head; }
  // Whether it stands in a program's list.
  bool IsLinked() const { return place_.has_value(); }

  // Its place in the program when the program was last numbered; 0 until then.
  int32_t sequence_number() const { return sequence_number_; }
  void set_sequence_number(int32_t number) { sequence_number_ = number; }
  // The line of the text that it, or what it was made from, was read from; -1
  // if none.
  int32_t source_line() const { return source_line_; }
  void set_source_line(int32_t line) { source_line_ = line; }
  // Its index in a processor's instruction memory.
  int32_t address() const { return address_; }
  void set_address(int32_t address) { address_ = address; }

  // A pinned instruction is not deleted when it is removed from its program.
  void Pin() { ++pin_count_; }
  void Unpin() { --pin_count_; }
  bool IsPinned() const { return pin_count_ > 0; }

  // Notes for those who read the program's dumps.
  std::map<std::string, std::string>& annotations() { return annotations_; }

 protected:
  bool HasAttribute(InstructionAttribute attribute) const {
    return (attributes_ & attribute) != 0;
  }
  void set_opcode(korvane::Opcode opcode) { opcode_ = opcode; }

  // Without the checks of AddInput() and the clones of AddOutput().
  void AppendInput(Operand* operand);
  void AppendOutput(Operand* operand);

 private:
  friend class Program;  // Keeps place_.

  void LinkInput(Operand* input);
  void UnlinkInput(Operand* input);
  void LinkOutput(Operand* output);
  void UnlinkOutput(Operand* output);
  // Removes all operands and deletes those that only this instruction needed.
  void ReleaseOperands();

  korvane::Opcode opcode_;
  const uint32_t attributes_;
  const int32_t id_;
  InstructionModifiers modifiers_;
  std::vector<Operand*> inputs_;
  std::vector<Operand*> outputs_;
  // False once the instruction around this one is known to the operands
  // instead.
  bool has_links_ = true;

  Program* program_ = nullptr;
  Instruction* block_head_ = nullptr;
  std::optional<std::list<Instruction*>::iterator> place_;
  int32_t sequence_number_ = 0;
  int32_t source_line_ = -1;
  int32_t address_ = 0;
  int32_t pin_count_ = 0;
  std::map<std::string, std::string> annotations_;
};

std::ostream& operator<<(std::ostream& stream, const Instruction& instruction);

// Computes outputs from inputs alone. Scalar if its operands are.
class ArithmeticInstruction : public Instruction {
 public:
  using Instruction::Instruction;
  bool IsScalar() const override;
  bool IsArithmetic() const override { return true; }
  int64_t ConvertInput(int64_t value, int32_t width) const override;
};

// Treats each operand as two numbers of half the width.
class VectorArithmeticInstruction : public ArithmeticInstruction {
 public:
  using ArithmeticInstruction::ArithmeticInstruction;
};

// Computes with twice the width; each half is an operand of its own.
class WideArithmeticInstruction : public ArithmeticInstruction {
 public:
  using ArithmeticInstruction::ArithmeticInstruction;
};

class WideVectorArithmeticInstruction : public WideArithmeticInstruction {
 public:
  using WideArithmeticInstruction::WideArithmeticInstruction;
};

class MemoryInstruction : public Instruction {
 public:
  using Instruction::Instruction;
};

// Scalar if its outputs are.
class LoadInstruction : public MemoryInstruction {
 public:
  using MemoryInstruction::MemoryInstruction;
  bool IsScalar() const override;
};

// Has no outputs with data: what is stored, and where, are inputs. Its text
// shows them as an assignment, "stu <address> <- <value>". Only daadd and
// daaddfp also tell what they have replaced, in output 0.
class StoreInstruction : public MemoryInstruction {
 public:
  using MemoryInstruction::MemoryInstruction;
  // Takes the parts of the address, too, and makes them inputs.
  void AddOutput(Operand* operand) override;
  void PrintOutputs(const char* prefix, std::ostream& stream) const override;
  void PrintInputs(const char* prefix, std::ostream& stream) const override;

 private:
  bool HasResult() const;
};

// Every mnemonic has a class of its own: addInstruction, ifInstruction and so
// on.
#define KORVANE_CLASS(mnemonic, Base, ...)               \
  class mnemonic##Instruction final : public Base {      \
   public:                                               \
    explicit mnemonic##Instruction(                      \
        const korvane::Instruction* reference = nullptr) \
        : Base(OPCODE_##mnemonic, reference) {}          \
  };
KORVANE_OPCODES(KORVANE_CLASS)
#undef KORVANE_CLASS

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_INSTRUCTION_H_
