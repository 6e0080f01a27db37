/*
 * Puts a choice after wide integer inputs whose image is padded with a constant of two different
 * halves. Translate asks IsInside once per axis, joins the answers, and lets a sel take either the
 * pixel that was read or the whole constant. The edges are symbols, so their values needn't be
 * known here. The new code goes between the input and the instruction that followed it.
 */
#include "korvane/compiler/machine_specific/emulate_wide_borders.h"

#include <cstdint>
#include <string>

#include "korvane/base/buffer_padding.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

bool HasDifferentHalves(const common::hardware::BufferPadding& padding) {
  const int32_t value = padding.value_or_period;
  // Both sides keep their sign: for -1 they are -1 and -1, where an unsigned low half would be
  // 65535.
  return padding.method == common::hardware::PaddingMethod::CONSTANT &&
         static_cast<int16_t>(value) != value >> 16;
}

}  // namespace

void EmulateWideBorders::Translate() {
  VisitInstructions([this](Instruction* i) {
    if (i->Opcode() != OPCODE_input || i->width() != 32 ||
        i->IsFloatingPoint()) {
      return;
    }
    PipelineBuffer* const image =
        PipelineBufferOf(*program_, i->Input(GRID_INPUT_BUFFER)->ToString());
    if (image == nullptr) return;
    // Set before the halves are compared, so also for images that need no choice.
    image->set_is_padding_compiled();
    const common::hardware::BufferPadding& padding = image->padding();
    if (!HasDifferentHalves(padding)) return;
    Instruction* const next = program_->NextInstruction(i);
    Operand* const is_inside = Emitter(next, InstructionModifiers::Signed16())(
        OPCODE_pand, {IsInside(i, GRID_INPUT_X, "left", "right", next),
                      IsInside(i, GRID_INPUT_Y, "top", "bottom", next)});
    Operand* const pixel = CreateOperandLike(i->Output(0));
    Instruction* const choice =
        Emitter(next, i->modifiers())
            .EmitInto(nullptr, OPCODE_sel,
                      {is_inside, pixel, padding.value_or_period});
    // The old output goes to the sel, so its readers need no edit, and the input writes the new
    // pixel.
    MoveOutput(i, 0, choice);
    i->AddOutput(pixel);
  });
}

// Multiplies both sides rather than divide.
Operand* EmulateWideBorders::IsInside(const Instruction* input, int coordinate,
                                      const char* first, const char* end,
                                      Instruction* before) {
  constexpr int64_t kMaxFactor = 4;  // For places of 16 bits.
  // May only be known when the program runs.
  const int64_t scale =
      input->ReadConstantInputOr(coordinate + GRID_SCALE, kMaxFactor + 1);
  const int64_t divisor = input->ReadConstantInput(coordinate + GRID_DIVISOR);
  const bool is_wide = scale > kMaxFactor || divisor > kMaxFactor;
  const Emitter emit(before, is_wide ? InstructionModifiers::Signed32()
                                     : InstructionModifiers::Signed16());
  const auto multiply = [&emit](Operand* value, int64_t factor) {
    return factor == 1 ? value : emit(OPCODE_mul, {value, factor});
  };
  const std::string image = input->Input(GRID_INPUT_BUFFER)->ToString();
  const auto edge = [&](const char* name) {
    return program_->GetIoSymbolOperand(image, name, /*is_input=*/true);
  };
  Operand* last = edge(end);
  // No position comes to the end of a very large image.
  if (!is_wide && divisor != 1) {
    // With a divisor of 4 the limit is 8191, and 8191 * 4 = 32764 still fits 16 bits.
    last = emit(OPCODE_min, {last, INT16_MAX / divisor});
  }
  Operand* position = input->Input(coordinate);
  if (input->HasModifier(coordinate == GRID_INPUT_X
                             ? INSTRUCTION_MODIFIER_flip_x
                             : INSTRUCTION_MODIFIER_flip_y)) {
    constexpr int64_t kLastLane = 15;
    // Flips the lane within its group of 16: 3 becomes 12, and 19 becomes 28.
    position = emit(OPCODE_xor, {position, kLastLane});
  }
  Operand* const start =
      scale == 1
          ? position
          : emit(OPCODE_mul, {position, input->Input(coordinate + GRID_SCALE)});
  Operand* const place =
      emit(OPCODE_add, {start, input->Input(coordinate + GRID_OFFSET)});
  // With a divisor of 2 and an end of 10, place 19 reads element 9 and is inside; place 20 isn't.
  return emit(OPCODE_pand,
              {emit(OPCODE_sle, {multiply(edge(first), divisor), place}),
               emit(OPCODE_slt, {place, multiply(last, divisor)})});
}

}  // namespace korvane::translation
