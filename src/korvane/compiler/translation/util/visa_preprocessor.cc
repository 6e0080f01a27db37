/*
 * Brings a program into the form that later passes expect, and registers this as the preprocessing
 * pass. Blocks come first: a walk over the instructions tells each its enclosing block and
 * completes bare ends. Conversions then get the width of what they read, before constants are
 * folded, bounds and alignments inferred and buffers found. The results stay in the program
 * itself, where later steps find them.
 */
#include "korvane/compiler/translation/util/visa_preprocessor.h"

#include <algorithm>
#include <cstdint>

#include "base/check.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_pass.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"
#include "korvane/compiler/translation/util/constant_folding_pass.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {
namespace {

// Registers the pass during static initialization; the constant exists to give that call a place
// to run.
[[maybe_unused]] const bool kIsRegistered = [] {
  RegisterProgramPass(ProgramPass::kPreprocess, PreprocessProgram);
  return true;
}();

// An end that already has inputs counts as linked and is left alone, so a second run adds nothing.
// The check comes first and covers such ends as well.
void CompleteBlock(Instruction* start, Instruction* end) {
  CHECK_EQ(end->Opcode(), EndOpcodeOf(*start))
      << *end << " does not end the block that begins with " << *start;
  if (!end->Inputs().empty()) return;
  if (end->Opcode() == OPCODE_endloop) LinkLoop(start, end);
  if (end->Opcode() == OPCODE_endif) LinkIf(start, end);
}

}  // namespace

Opcode EndOpcodeOf(const Instruction& start) {
  switch (start.Opcode()) {
    case OPCODE_loop:
      return OPCODE_endloop;
    case OPCODE_if:
      return OPCODE_endif;
    default:
      return OPCODE_block_end;
  }
}

void PreprocessProgram(Program* program) {
  common::hardware::StencilProcessorDescription processor;
  processor.lane_group_width = processor.lane_group_height = 1;
  SetDebugOutput(false);
  ProcessLoops(program);
  AddConversionWidths(program);
  FoldConstants(program);
  InferBounds(program);
  InferAlignments(program);
  FindIoBuffers(program, processor, TranslatorOptions());
  program->RenumberInstructions();
}

void ProcessLoops(Program* program) {
  program->RenumberInstructions();
  // The innermost open block. Heads double as a stack: at an end, the head of the block's start is
  // the block to return to.
  Instruction* block = nullptr;
  for (Instruction* instruction : program->instructions()) {
    // Set before the block changes, so a start gets the block around it and an end gets the start
    // it closes.
    instruction->set_block_head(block);
    if (instruction->IsBlockEnd()) {
      CHECK(block != nullptr) << "Nothing ends at " << *instruction;
      CompleteBlock(block, instruction);
      block = block->block_head();
    } else if (instruction->IsBlockStart()) {
      block = instruction;
    }
  }
  CHECK(block == nullptr) << "Nothing ends " << *block;
}

void AddConversionWidths(Program* program) {
  for (Instruction* instruction : program->instructions()) {
    const bool to_float = instruction->Opcode() == OPCODE_i2f;
    if ((!to_float && instruction->Opcode() != OPCODE_f2i) ||
        instruction->Inputs().size() != 1) {
      continue;
    }
    // What nobody computes has the conversion's own width, and parameters also
    // its sign.
    int32_t width = 0;
    bool is_signed = false;
    // Zero fits any signed width, so without unsigned origins the width stays as it is.
    Bounds unsigned_numbers(0, 0);
    for (const Operand* origin : GetOrigins(instruction->Input(0))) {
      const Instruction& source =
          origin->producer() != nullptr ? *origin->producer() : *instruction;
      width = std::max(width, source.width());
      const bool has_sign = source.is_signed() || origin->IsPosition();
      is_signed |= has_sign || origin->IsConstant();
      // A constant takes its sign from the conversion, which doesn't tell whether the number fits,
      // so its bounds count either way.
      if (!has_sign || origin->IsConstant()) {
        unsigned_numbers =
            unsigned_numbers.Union(InferBoundsOf(program, origin));
      }
    }
    // The sign of one may need another bit than a large one without.
    if (to_float && is_signed && width < 32 &&
        !unsigned_numbers.IsWithin(Bounds::ForBitWidth(width, true))) {
      // 40000 in a signed 16-bit conversion exceeds 32767, so it gets 32 bits.
      width *= 2;
    }
    instruction->AddInput(CreateNumber(width));
    // Conversions to floats take their sign from what they read; f2i keeps its own.
    if (!to_float || is_signed == instruction->is_signed()) continue;
    if (is_signed) {
      instruction->AddModifier(INSTRUCTION_MODIFIER_s);
    } else {
      instruction->RemoveModifier(INSTRUCTION_MODIFIER_s);
    }
  }
}

}  // namespace korvane::translation
