/*
 * Prepares programs that use flip_x or flip_y, which need whole blocks. One function aligns the
 * program to the processor's block size if at least one instruction mirrors; the other widens the
 * offsets of the buffers that mirrored loads read, separately for each axis. Programs without
 * mirroring pass through both unchanged.
 */
#include "korvane/compiler/translation/mirrored_blocks.h"

#include <algorithm>
#include <cstdint>

#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/translation/util/shared_elements.h"

namespace korvane::translation {

using common::hardware::StencilProcessorDescription;

bool MirrorsBlocks(const Instruction& instruction) {
  return instruction.HasModifier(INSTRUCTION_MODIFIER_flip_x) ||
         instruction.HasModifier(INSTRUCTION_MODIFIER_flip_y);
}

bool AreMirroredAlike(const Instruction& a, const Instruction& b) {
  return a.HasModifier(INSTRUCTION_MODIFIER_flip_x) ==
             b.HasModifier(INSTRUCTION_MODIFIER_flip_x) &&
         a.HasModifier(INSTRUCTION_MODIFIER_flip_y) ==
             b.HasModifier(INSTRUCTION_MODIFIER_flip_y);
}

void AlignToMirroredBlocks(const StencilProcessorDescription& processor,
                           Program* program) {
  const auto& instructions = program->instructions();
  const bool mirrors =
      std::any_of(instructions.begin(), instructions.end(),
                  [](const Instruction* i) { return MirrorsBlocks(*i); });
  if (!mirrors) return;
  AlignToSharedElements(processor.simd_width, processor.simd_height, program);
}

void CoverMirroredBlocks(const StencilProcessorDescription& processor,
                         Program* program) {
  // Offsets reach at least the last lane and are not narrowed here: from a min_offset of 0, with
  // 16 lanes and a scale of 2, max_offset becomes 30 or stays above it. AlignOffsets comes last
  // because it has to work with the new end.
  const auto cover = [](int32_t lanes, BufferAxis* axis) {
    axis->max_offset = std::max(axis->max_offset,
                                axis->min_offset + (lanes - 1) * axis->scale);
    axis->AlignOffsets();
  };
  for (const Instruction* load : program->instructions()) {
    if (load->Opcode() != OPCODE_ldsheet) continue;
    // Held by reference, so that the buffer itself is widened.
    ProgramBuffer& image = GetIoBufferConfiguration(load);
    if (load->HasModifier(INSTRUCTION_MODIFIER_flip_x)) {
      cover(processor.simd_width, &image.x);
    }
    if (load->HasModifier(INSTRUCTION_MODIFIER_flip_y)) {
      cover(processor.simd_height, &image.y);
    }
  }
}

}  // namespace korvane::translation
