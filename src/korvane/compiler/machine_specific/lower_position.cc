/*
 * Replaces positions that lanes read by values computed in the program. Translate walks over the
 * inputs of the instructions; the first read of a coordinate in a block makes ComputePosition emit
 * code before the reader, and later reads in that block take the same operand from a map.
 */
#include "korvane/compiler/machine_specific/lower_position.h"

#include <map>
#include <utility>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// Numbers of Program::GetPositionOperand().
enum Position : int64_t { kX = 0, kY = 1, kLaneX = 3, kLaneY = 4 };

Operand* ComputePosition(const Operand& position, Instruction* before) {
  const int64_t index = position.Index();
  CHECK(index == kX || index == kY || index == kLaneX || index == kLaneY)
      << position << " in " << *before;
  const int32_t axis = index == kX || index == kLaneX ? 0 : 1;
  const Emitter emit(before, InstructionModifiers::Signed16());
  Operand* const lane =
      emit.Into(OPERAND_REGISTER_Temp, OPCODE_rdstat,
                {CreateConstantOperand(OPERAND_CONSTANT_SourceEncoded, axis)});
  // lx and ly are the place in the lane array itself. x and y still need the scalar position on
  // the same axis.
  if (index == kLaneX || index == kLaneY) return lane;
  return emit(OPCODE_add,
              {before->program()->GetScalarPositionOperand(axis), lane});
}

}  // namespace

void LowerPosition::Translate() {
  // By block and number.
  std::map<std::pair<const Instruction*, int64_t>, Operand*> positions;
  VisitInstructions([&positions](Instruction* i) {
    for (int input = 0; input < static_cast<int>(i->Inputs().size()); ++input) {
      const Operand& operand = *i->Input(input);
      // Scalar positions stay, since the emitted add reads one.
      if (!operand.IsPosition() || operand.IsScalar()) continue;
      Operand*& position = positions[{i->block_head(), operand.Index()}];
      // A new key starts as null, which means that this block has no value for the coordinate yet.
      if (position == nullptr) position = ComputePosition(operand, i);
      SetInput(i, input, position);
    }
  });
}

}  // namespace korvane::translation
