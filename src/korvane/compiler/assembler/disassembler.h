#ifndef KORVANE_COMPILER_ASSEMBLER_DISASSEMBLER_H_
#define KORVANE_COMPILER_ASSEMBLER_DISASSEMBLER_H_

#include <memory>
#include <string>

#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/assembler/assembler_options.h"
#include "korvane/compiler/assembler/instruction_word.h"
#include "korvane/compiler/assembler/isa_encoding.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::assembler {

// Reads machine words back, so that the assembler's work can be run and
// compared. Assembled again, the program gives the same words.
class Disassembler {
 public:
  explicit Disassembler(const AssemblerOptions& options)
      : options_(options), encoding_(options.isa_version) {}

  // Words that the assembler doesn't write end the process.
  std::unique_ptr<Program> Disassemble(const AssembledProgram& assembled) const;

  // A line of a program's text.
  std::string WordToString(const InstructionWord& word) const;

 private:
  const AssemblerOptions options_;
  const IsaEncoding encoding_;
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_DISASSEMBLER_H_
