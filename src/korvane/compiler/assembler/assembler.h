#ifndef KORVANE_COMPILER_ASSEMBLER_ASSEMBLER_H_
#define KORVANE_COMPILER_ASSEMBLER_ASSEMBLER_H_

#include <cstdint>
#include <string>
#include <vector>

#include "korvane/compiler/assembler/assembler_options.h"
#include "korvane/compiler/assembler/instruction_word.h"
#include "korvane/compiler/assembler/isa_encoding.h"
#include "korvane/compiler/assembler/lane_encoder.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"

namespace korvane::assembler {

// A program as the processor reads it.
struct AssembledProgram {
  std::string name;
  int32_t copy_index = 0;       // Program::clone_number().
  std::vector<uint8_t> binary;  // 16 bytes for each word.
};

class AssemblerInterface {
 public:
  virtual ~AssemblerInterface() = default;
  virtual AssembledProgram Assemble(Program* program) = 0;
};

// Instructions that do nothing on the processor. They become nops.
bool IsNonEncodable(const Instruction& instruction);

// Assembles programs that consist of words with four slots: what all lanes can
// read, and an instruction for the scalar, the math and the memory lane.
//
//   Assembler assembler({ipu.isa_version});
//   stp.code = assembler.Assemble(stage->program()).binary;
//
// Code that the processor cannot run ends the process.
class Assembler final : public AssemblerInterface {
 public:
  explicit Assembler(const AssemblerOptions& options);

  // Leaves out the code that is loaded later.
  AssembledProgram Assemble(Program* program) override;

 private:
  void PrepareSlots(VeryLargeInstructionWord* word) const;
  InstructionWord EncodeWord(const VeryLargeInstructionWord& word);
  void BroadcastImplicitImmediate(const VeryLargeInstructionWord& word);
  void WriteNumbers(const VeryLargeInstructionWord& word,
                    InstructionWord* bits) const;

  const AssemblerOptions options_;
  const IsaEncoding encoding_;
  LaneEncoder scalar_;
  LaneEncoder math_;
  LaneEncoder memory_;
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_ASSEMBLER_H_
