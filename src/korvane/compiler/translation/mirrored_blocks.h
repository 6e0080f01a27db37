#ifndef KORVANE_COMPILER_TRANSLATION_MIRRORED_BLOCKS_H_
#define KORVANE_COMPILER_TRANSLATION_MIRRORED_BLOCKS_H_

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Whether it is input.flip_x or input.flip_y.
bool MirrorsBlocks(const Instruction& instruction);
// Along the same axes, or neither.
bool AreMirroredAlike(const Instruction& a, const Instruction& b);

// These mirror each sheet as a whole. So sheets must begin where the blocks do,
// even if the host wants an image that begins elsewhere, ...
void AlignToMirroredBlocks(
    const common::hardware::StencilProcessorDescription& processor,
    Program* program);

// ... and the last block must be there to its end, even if positions end
// before. For programs that load sheets.
void CoverMirroredBlocks(
    const common::hardware::StencilProcessorDescription& processor,
    Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_MIRRORED_BLOCKS_H_
