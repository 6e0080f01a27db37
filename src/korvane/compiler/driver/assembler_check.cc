/*
 * Tests the assembler against the disassembler on the programs of a pipeline. For each compute
 * stage, RunAssemblerRoundTrip() first asks RoundTripSkipReason() whether the program can take
 * part, then SurvivesRoundTrip() assembles it, disassembles the result, assembles that again and
 * compares the two binaries. Differences go to stderr by word, and a failure is remembered until
 * the last stage is done. Skipped stages give a warning and a dump, but no error.
 */
#include "korvane/compiler/driver/assembler_check.h"

#include <algorithm>
#include <cstddef>
#include <iostream>
#include <iterator>
#include <memory>
#include <vector>

#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/assembler/disassembler.h"
#include "korvane/compiler/driver/pipeline_dumps.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::translation {
namespace {

constexpr size_t kSlotsPerWord = 4;
constexpr size_t kBytesPerWord = 16;

// The disassembled program can have fewer words than the original, so an index past its end gives
// an empty text.
std::string TextOfWord(const Program& program, size_t index) {
  return index < program.instructions().size()
             ? (*std::next(program.instructions().begin(), index))->ToString()
             : "";
}

// The words that are not the same, by their indices.
std::vector<size_t> FindDifferences(const std::vector<uint8_t>& expected,
                                    const std::vector<uint8_t>& actual) {
  std::vector<size_t> differences;
  for (size_t begin = 0; begin < expected.size(); begin += kBytesPerWord) {
    // A word that the second binary lacks counts as different. The size check has to come first,
    // since std::equal would read past the end of actual. A difference in bytes 32 to 47 is
    // reported as word 2.
    const auto word = expected.begin() + begin;
    if (begin + kBytesPerWord > actual.size() ||
        !std::equal(word, word + kBytesPerWord, actual.begin() + begin)) {
      differences.push_back(begin / kBytesPerWord);
    }
  }
  return differences;
}

// Expects a program for which RoundTripSkipReason() is empty. Indices of binary words then serve
// as indices of instructions, to print both texts.
bool SurvivesRoundTrip(const assembler::AssemblerOptions& options,
                       Program* program) {
  const assembler::AssembledProgram assembled =
      assembler::Assembler(options).Assemble(program);
  const std::unique_ptr<Program> disassembled =
      assembler::Disassembler(options).Disassemble(assembled);
  const std::vector<size_t> differences = FindDifferences(
      assembled.binary,
      assembler::Assembler(options).Assemble(disassembled.get()).binary);
  for (const size_t index : differences) {
    std::cerr << "Error: Mismatch in stage " << program->name() << ": VLIW "
              << index << ":\nOriginal: " << TextOfWord(*program, index)
              << "\nDisassembled: " << TextOfWord(*disassembled, index) << "\n";
  }
  return differences.empty();
}

}  // namespace

// The form of all words is checked before any slot, so a program that isn't in words of four slots
// gets that reason even if it also has, say, an FP instruction. A program without instructions
// gets no reason.
std::string RoundTripSkipReason(const Program& program) {
  for (const Instruction* word : program.instructions()) {
    if (word->Opcode() != OPCODE_VLIW ||
        word->Children().size() != kSlotsPerWord) {
      return "HW pISA requires 4 slots (missing generate_final_pisa?)";
    }
  }
  for (const Instruction* word : program.instructions()) {
    for (const Instruction* slot : word->Children()) {
      if (slot->HasModifier(INSTRUCTION_MODIFIER_b32)) {
        return "32-bit instruction";
      }
      if (slot->IsFloatingPoint()) return "FP instruction";
      switch (slot->Opcode()) {
        case OPCODE_rem:
          return "rem instruction";
        case OPCODE_dump:
        case OPCODE_dumpc:
        case OPCODE_dump32:
          return "DUMP instruction";
        default:
          break;
      }
    }
  }
  return "";
}

util::Status RunAssemblerRoundTrip(const common::hardware::IpuDescription& ipu,
                                   const TranslatorOptions& options,
                                   const Pipeline& pipeline) {
  assembler::AssemblerOptions assembler_options;
  assembler_options.isa_version = ipu.isa_version;
  assembler_options.allow_undefined_symbols = true;
  bool has_failed = false;
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    Program* const program = stage->program();
    const std::string reason = RoundTripSkipReason(*program);
    if (reason.empty()) {
      // The call stands before ||, as the other order would stop testing programs after the first
      // failure.
      has_failed = !SurvivesRoundTrip(assembler_options, program) || has_failed;
      continue;
    }
    std::cerr << "Warning: Skipping assembler loop test for stage "
              << program->name() << ": " << reason << "\n";
    DumpPipeline(pipeline, options, "skipped_assembly");
  }
  if (!has_failed) return util::OkStatus();
  DumpPipeline(pipeline, options, "failed_assembly");
  return util::InternalError(
      "Re-assembled program does not match first assembly");
}

}  // namespace korvane::translation
