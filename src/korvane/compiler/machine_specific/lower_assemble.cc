/*
 * Replaces each assemble by one of two sequences. If the second sheet can only matter in the halo,
 * JoinNeighbours fetches that part with neighbour reads. Otherwise MoveSheets shifts all four
 * sheets so that a lane finds its value at its own place in one of them, and SelectQuadrants loads
 * from the sheet that the lane's quadrant names. The second way needs the sheets moved first, as
 * its loads don't add any offset.
 */
#include "korvane/compiler/machine_specific/lower_assemble.h"

#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Inputs 0 to 3 hold the split; the sheets follow as upper left, upper right, lower left and lower
// right.
constexpr int kFirstSheet = 4;

}  // namespace

void LowerAssemble::Translate() {
  VisitInstructions([this](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_assemble) Lower(instruction);
  });
}

void LowerAssemble::Lower(Instruction* assemble) const {
  const auto read = [assemble](int input) {
    return static_cast<int32_t>(assemble->ReadConstantInput(input));
  };
  const Split split = {read(0), read(1), read(2), read(3)};
  // With no offset and the sheets meeting at the edge of the array, lanes inside it keep the first
  // sheet as it is. The lower sheets must be null, since this way doesn't read them.
  const bool has_neighbours_only = split.x0 == 0 && split.y0 == 0 &&
                                   split.x1 == processor_.simd_width &&
                                   IsNull(assemble->Input(kFirstSheet + 2)) &&
                                   IsNull(assemble->Input(kFirstSheet + 3));
  ReplaceByResult(assemble, has_neighbours_only
                                ? JoinNeighbours(assemble)
                                : SelectQuadrants(assemble, split,
                                                  MoveSheets(assemble, split)));
}

// Only the halo lies in the second sheet. For its lanes, the first ones of the
// array are as near behind them as the halo is wide.
Operand* LowerAssemble::JoinNeighbours(Instruction* assemble) const {
  const auto copy = [assemble](int sheet) {
    return EmitMove(assemble, assemble->Input(kFirstSheet + sheet),
                    CreateShiftOperand());
  };
  NeighbourRead read;
  read.axis = 0;
  read.distance = processor_.halo_width;
  // Lanes inside the array don't have this bit in their place and take the fallback, which is the
  // first sheet.
  read.edge_mask = processor_.simd_width;
  read.fallback = copy(0);
  read.source = copy(1);
  read.result = CreateShiftOperand();
  for (Instruction* const step :
       CreateNeighborReads(processor_, assemble, read)) {
    program_->InsertInstruction(assemble, step);
  }
  return read.result;
}

LowerAssemble::Sheets LowerAssemble::MoveSheets(Instruction* assemble,
                                                const Split& split) const {
  const Emitter emit(assemble);
  Sheets sheets;
  for (int i = 0; i < 4; ++i) {
    Operand* sheet = assemble->Input(kFirstSheet + i);
    // Bit 0 of i means right, bit 1 below. For a split of 5, 16, 3, 16 the left sheets move by 5
    // and the right ones by 5 - 16 = -11 along x; the upper ones move by 3 and the lower ones by 3
    // - 16 = -13 along y, before ShorterWay.
    const int32_t dx = ShorterWay(split.x0 - (i % 2 == 0 ? 0 : split.x1),
                                  RingLength(processor_, 0, /*has_halo=*/true));
    const int32_t dy = ShorterWay(split.y0 - (i < 2 ? 0 : split.y1),
                                  RingLength(processor_, 1, /*has_halo=*/true));
    if (sheet->IsRegister() && (dx != 0 || dy != 0)) {
      // The shift reads across the edge, so that its source gets a halo first.
      if (!sheet->HasHalo()) {
        sheet = EmitMove(assemble, sheet, CreateShiftOperand());
      }
      sheet = emit.Into(OPERAND_REGISTER_Sheet, OPCODE_shift, {sheet, dx, dy});
    } else if (!IsNull(sheet)) {
      sheet = EmitMove(assemble, sheet, CreateSheetOperand());
    }
    // A null sheet stays null and keeps its position among the inputs of the load.
    sheets[i] = sheet;
  }
  return sheets;
}

Operand* LowerAssemble::SelectQuadrants(Instruction* assemble,
                                        const Split& split,
                                        const Sheets& sheets) const {
  const Emitter emit(assemble);
  const int32_t extent = PackXYExtent(split.x0, split.y0, split.x1, split.y1);
  Operand* const quadrant =
      emit.Into(OPERAND_REGISTER_Shift, OPCODE_quadrant,
                {CreateConstantOperand(OPERAND_CONSTANT_MemImm, extent),
                 new PatchOperand(0)});

  // Where the border can run through a group of lanes.
  const int32_t width = processor_.lane_group_width;
  const int32_t height = processor_.lane_group_height;
  // The border lies x1 - x0 lanes from the left. With 5 and 16 that is 11, and 11 % 4 = 3: in the
  // group of columns 8 to 11, three lanes lie left of it and one right.
  const int32_t border_x = (split.x1 - split.x0) % width;
  const int32_t border_y = (split.y1 - split.y0) % height;
  // Each load takes the result of the one before, so that the lanes add up; the first has nothing
  // to keep.
  Operand* result = CreateConstantOperand(OPERAND_CONSTANT_Zero);
  for (int i = 0; i < 4; ++i) {
    int64_t lanes = 0;
    for (int32_t lane = 0; lane < width * height; ++lane) {
      // This sorts lanes of a group that may differ; the sheet itself comes from the quadrant
      // operand. In groups off the border all loads use the same sheet. If both remainders are 0,
      // all lanes fall under 3, and one load is enough.
      const int lane_quadrant =
          (lane % width < border_x ? 0 : 1) + (lane / width < border_y ? 0 : 2);
      if (lane_quadrant == i) lanes |= int64_t{1} << lane;
    }
    if (lanes == 0) continue;
    // Lanes that are left out keep what the register holds, so that all must be
    // of one kind.
    result =
        emit.EmitInto(
                CreateOperandLike(assemble->Output(0)), OPCODE_vldpm,
                {result, CreateConstantOperand(OPERAND_CONSTANT_MemImm, lanes),
                 quadrant,
                 CreateConstantOperand(OPERAND_CONSTANT_InternalConstant, 1),
                 sheets[0], sheets[1], sheets[2], sheets[3]})
            ->Output(0);
  }
  return result;
}

}  // namespace korvane::translation
