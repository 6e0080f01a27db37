#include "korvane/compiler/assembler/fake_assembler.h"

#include <string>

#include "korvane/compiler/assembler/instruction_word.h"

namespace korvane::assembler {

AssembledProgram FakeAssembler::Assemble(Program* program) {
  const std::string text = "//<FakeBinaryPisa>\n" + program->ToString();
  AssembledProgram assembled;
  assembled.name = program->name();
  assembled.binary.assign(text.begin(), text.end());
  constexpr size_t kWord = InstructionWord::kBytes;
  assembled.binary.resize((text.size() + kWord - 1) / kWord * kWord, '\n');
  return assembled;
}

}  // namespace korvane::assembler
