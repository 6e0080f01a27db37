#include "korvane/compiler/representation/program_clone.h"

#include <string>
#include <utility>

#include "base/check.h"
#include "korvane/compiler/representation/isa_parser.h"

namespace korvane {
namespace {

// Numbers have 32 bits in the text, but more where folding has left them. In
// instruction words, they are small.
void CopyLargeConstants(const Program& program, Program* clone) {
  CHECK_EQ(clone->instructions().size(), program.instructions().size());
  auto copy = clone->instructions().begin();
  for (const Instruction* instruction : program.instructions()) {
    const size_t num_inputs =
        instruction->Children().empty() ? instruction->Inputs().size() : 0;
    for (size_t i = 0; i < num_inputs; ++i) {
      const Operand* const input = instruction->Inputs()[i];
      if (input->ConstantType() != OPERAND_CONSTANT_Constant ||
          input->Index() == (*copy)->Inputs()[i]->Index()) {
        continue;
      }
      (*copy)->ReplaceInputAt(static_cast<int>(i),
                              clone->GetConstantOperand(input->Index()));
    }
    ++copy;
  }
}

}  // namespace

std::unique_ptr<Program> CloneProgram(const Program& program,
                                      int32_t clone_number) {
  CHECK_NE(clone_number, 0);
  const std::string text = program.ToString();
  auto parsed = ParseProgramFromString(text);
  CHECK(parsed.ok()) << "Error parsing program: " << parsed.status() << "\n"
                     << text;
  std::unique_ptr<Program> clone = *std::move(parsed);

  clone->set_clone_number(clone_number);
  clone->comments() = program.comments();
  clone->set_pipeline(program.pipeline());
  clone->set_buffer_accesses(program.buffer_accesses());
  clone->set_has_block_gates(program.has_block_gates());
  clone->set_traversal_method(program.traversal_method());
  for (const auto& [name, region] : program.manual_buffer_image_regions()) {
    clone->AddManualBufferImageRegion(name, region);
  }
  for (size_t i = 0; i < program.buffers().size(); ++i) {
    ProgramBuffer& buffer = clone->buffers()[i];
    buffer = program.buffers()[i];
    buffer.x.run_time_scale.ClearBufferOperand();
    buffer.y.run_time_scale.ClearBufferOperand();
  }
  CopyLargeConstants(program, clone.get());
  CHECK_EQ(clone->ToString(), text);
  return clone;
}

}  // namespace korvane
