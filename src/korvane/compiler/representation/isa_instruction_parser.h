#ifndef KORVANE_COMPILER_REPRESENTATION_ISA_INSTRUCTION_PARSER_H_
#define KORVANE_COMPILER_REPRESENTATION_ISA_INSTRUCTION_PARSER_H_

#include <memory>
#include <vector>

#include "korvane/compiler/representation/isa_token_reader.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {

// Reads the instructions of a program's text, one by one and without what ends
// them. Used by isa_parser.h.
class IsaInstructionParser {
 public:
  IsaInstructionParser(IsaTokenReader* text, Program* program)
      : text_(*text), program_(*program) {}

  // An instruction for the program, but not in its list. Null after an error.
  std::unique_ptr<Instruction> Parse();

 private:
  using Operands = std::vector<Operand*>;

  std::unique_ptr<Instruction> ParseOperation();
  std::unique_ptr<Instruction> ParseMnemonic();
  bool ParseModifiers(Instruction* instruction);
  bool AttachOperands(const Operands& outputs, const Operands& inputs,
                      Instruction* instruction);
  bool CheckOperands(const Instruction& instruction);

  bool ParseOperands(Operands* operands);
  bool ParseOperand(Operands* operands);
  bool ParseSingleOperand(Operand** operand);
  bool ParseNumberedWord(Operand** operand);
  // Appends the value, its factor, an offset and a divisor. Plain is "[x]".
  bool ParseCoordinate(Operands* operands, bool* is_plain = nullptr);
  bool ParseQuotient(Operands* operands, bool* is_plain);
  bool ParseWhole(Operand** operand);
  // Behind a buffer or table.
  bool ParsePlace(Operands* operands);

  // The program deletes it if no instruction takes it.
  Operand* Keep(Operand* operand);

  IsaTokenReader& text_;
  Program& program_;
  bool has_fraction_ = false;  // Among the operands.
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_ISA_INSTRUCTION_PARSER_H_
