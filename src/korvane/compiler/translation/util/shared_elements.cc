/*
 * Adapts a program's start alignment and its custom strides to elements that several positions
 * share. Both functions change properties of the program in place. Alignment is made coarser until
 * it fits, whereas a stride that does not fit is dropped, separately for x and y.
 */
#include "korvane/compiler/translation/util/shared_elements.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_properties.h"

namespace korvane::translation {

using common::hardware::StencilProcessorDescription;

void AlignToSharedElements(int64_t columns, int64_t rows, Program* program) {
  StartAddressAlignment start = program->GetStartAddressAlignment();
  // Only the steps are adjusted below, not the offsets, so an offset within a block could not be
  // repaired. With x = 4 and 6 columns, x becomes 12.
  CHECK(start.x_offset % columns == 0 && start.y_offset % rows == 0)
      << program->name() << ": Sheets that begin within blocks of " << columns
      << " x " << rows << " positions: " << kStartAddressAlignmentXOffset
      << " and " << kStartAddressAlignmentYOffset << " must be multiples of it";
  start.x = static_cast<int32_t>(base::LeastCommonMultiple(start.x, columns));
  start.y = static_cast<int32_t>(base::LeastCommonMultiple(start.y, rows));
  program->SetStartAddressAlignment(start);
}

void FitStepsToSharedElements(const StencilProcessorDescription& processor,
                              Program* program) {
  const auto fit = [program](const char* property, int coordinate,
                             InstructionModifier flip, int64_t lanes) {
    ProgramProperties& properties = program->properties();
    if (!properties.HasIntegerProperty(property)) return;
    const int32_t step = properties.GetIntegerProperty(property);
    for (const Instruction* access : program->instructions()) {
      if (!IsImageAccess(access)) continue;
      // A mirrored access needs steps over the whole lane array, other loads fit any step, and a
      // store needs steps of its divisor.
      int64_t shared = access->HasModifier(flip) ? lanes : 1;
      if (access->IsStore()) {
        shared = access->ReadConstantInput(coordinate + GRID_DIVISOR);
      }
      // More than a full array of lanes is not demanded. With 16 lanes, a step of 8 suits a
      // divisor of 2, but not a mirrored load.
      if (step % std::min(shared, lanes) == 0) continue;
      return properties.RemoveIntegerProperty(property);
    }
  };
  fit(kCustomStrideX, GRID_INPUT_X, INSTRUCTION_MODIFIER_flip_x,
      processor.simd_width);
  fit(kCustomStrideY, GRID_INPUT_Y, INSTRUCTION_MODIFIER_flip_y,
      processor.simd_height);
}

}  // namespace korvane::translation
