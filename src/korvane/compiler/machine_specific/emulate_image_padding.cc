/*
 * Replaces loads of sheets that may reach beyond an image, where it goes on mirrored or repeated,
 * by several loads that each read one piece of it. AxisOf describes sheet and image along x and y,
 * Mirror or Repeat cuts each axis into parts, and ReplaceLoad loads every pair of an x part and a
 * y part. These loads form a chain: each gets the registers that the stall before it returned.
 * Which parts exist may depend on positions known only at run time, so predicates switch the loads
 * on.
 */
#include "korvane/compiler/machine_specific/emulate_image_padding.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "absl/functional/function_ref.h"
#include "base/check.h"
#include "korvane/base/buffer_padding.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;

Operand* Flag(bool value) {
  return CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant, value);
}

// Where a sheet lies along one axis, and the image. Both begin with their first
// element and end behind their last one.
struct Axis {
  Operand* begin;
  int64_t length;
  Operand* image_begin;
  Operand* image_end;
  // A number for the compiler that only decides how many parts to emit; where they lie follows
  // from image_begin and image_end.
  int64_t image_length;  // As long as the sheet, unless the compiler knows it.
};

// A part of the sheet.
struct Part {
  // False if the part has no elements. Its length may then be zero or negative and means nothing.
  Operand* exists;
  Operand* begin;  // In the image.
  Operand* length;
  // Zero or negative for a part that exists: it starts in lane -shift, so one behind three other
  // elements has shift -3.
  Operand* shift;  // How far left of it the sheet begins.
  bool is_mirrored = false;
};
// What lies beyond the image first, and what begins inside last.
using Parts = std::vector<Part>;

// What lies beyond one of the edges. Of two values, `choose` returns the first
// for the edge where the image begins, and the second for the other one.
template <typename Choose>
Part Reflect(const Emitter& emit, const Axis& axis, Operand* sheet_end,
             bool repeats_edge, const Choose& choose) {
  Operand* const edge = choose(axis.image_begin, axis.image_end);
  // If the sheet doesn't reach beyond this edge, max and min make the length zero or less, and the
  // part doesn't exist.
  Operand* const begin =
      choose(axis.begin, emit(OPCODE_max, {axis.begin, axis.image_end}));
  Operand* const end =
      choose(emit(OPCODE_min, {sheet_end, axis.image_begin}), sheet_end);
  Operand* const length = emit(OPCODE_sub, {end, begin});
  // The last element beyond the edge comes first.
  Operand* source = emit(OPCODE_sub, {emit(OPCODE_shl, {edge, 1}), end});
  // Let the image go from 0 to 10 and the sheet from 6 to 14. Four elements lie behind the image,
  // and source is 2 * 10 - 14 = 6: mirrored, 6 to 9 put element 9 at position 10. If the edge
  // isn't repeated, 8 belongs there, so source must be 5. Before the image, the step goes the
  // other way.
  if (!repeats_edge) {
    source = emit(OPCODE_add, {source, choose(1, -1)});
  }
  return {emit(OPCODE_slt, {0, length}), source, length,
          emit(OPCODE_sub, {axis.begin, begin}), /*is_mirrored=*/true};
}

// Only a sheet that is longer than the image can reach beyond both edges.
Parts Mirror(const Emitter& emit, const Axis& axis, bool repeats_edge) {
  Operand* const sheet_end = emit(OPCODE_add, {axis.begin, axis.length});
  Parts parts;
  if (axis.length > axis.image_length) {
    parts = {Reflect(emit, axis, sheet_end, repeats_edge,
                     [](auto before, auto) { return before; }),
             Reflect(emit, axis, sheet_end, repeats_edge,
                     [](auto, auto behind) { return behind; })};
  } else {
    // One part serves both edges, and the program picks the edge when it runs. A sheet inside the
    // image picks the end, where its length is zero or less. Images of unknown length come here,
    // too, as they count as long as the sheet.
    Operand* const is_before = emit(OPCODE_slt, {axis.begin, axis.image_begin});
    parts = {Reflect(emit, axis, sheet_end, repeats_edge,
                     [&](Emitter::Input before, Emitter::Input behind) {
                       return emit(OPCODE_sel, {is_before, before, behind});
                     })};
  }
  Operand* const begin = emit(OPCODE_max, {axis.image_begin, axis.begin});
  Operand* const end = emit(OPCODE_min, {sheet_end, axis.image_end});
  Operand* const length = emit(OPCODE_sub, {end, begin});
  parts.push_back({emit(OPCODE_slt, {0, length}), begin, length,
                   emit(OPCODE_sub, {axis.begin, begin})});
  return parts;
}

// A sheet may begin the image anew: once, unless it is longer.
Parts Repeat(const Emitter& emit, const Axis& axis) {
  Operand* const size = emit(OPCODE_sub, {axis.image_end, axis.image_begin});
  // Remainders are never negative.
  Operand* const offset = emit(
      OPCODE_rem, {emit(OPCODE_sub, {axis.begin, axis.image_begin}), size});
  Operand* const begin = emit(OPCODE_add, {axis.image_begin, offset});
  Operand* const inside_length = emit(
      OPCODE_min, {axis.length, emit(OPCODE_sub, {axis.image_end, begin})});
  Parts parts;
  Operand* shift = emit(OPCODE_sub, {0, inside_length});
  // The most repetitions are needed if the sheet begins on the last element of the image: of 8
  // elements, one is inside, and the other 7 take ceil(7 / 3) = 3 repetitions of an image of 3. If
  // it begins earlier, the last ones may have nothing left and don't exist.
  const int64_t num_repetitions = std::max<int64_t>(
      base::CeilOfRatio(axis.length - 1, axis.image_length), 1);
  for (int64_t i = 0; i < num_repetitions; ++i) {
    Operand* const rest = emit(OPCODE_add, {axis.length, shift});
    Operand* const length = emit(OPCODE_min, {rest, size});
    parts.push_back(
        {emit(OPCODE_slt, {0, length}), axis.image_begin, length, shift});
    shift = emit(OPCODE_sub, {shift, size});
  }
  // The offset is smaller than the image, so at least one element is always inside, and no
  // comparison is needed.
  parts.push_back({Flag(true), begin, inside_length, CreateNumber(0)});
  return parts;
}

// FindLoads asks this of every instruction, so the opcode must be checked first. The default
// padding must have a method that neither translation looks for.
BufferPadding PaddingOf(const Instruction* instruction) {
  if (instruction->Opcode() != OPCODE_ldsheet) return {};
  const ProgramBuffer& buffer = GetIoBufferConfiguration(instruction);
  if (buffer.type != IO_INPUT && buffer.type != IO_ACCUMULATOR) return {};
  return GetBufferPadding(*instruction->program(), buffer.name);
}

// In positions of the program.
int64_t FindImageLength(const Instruction& load, int axis,
                        int64_t default_length) {
  const ProgramBuffer& buffer = GetIoBufferConfiguration(&load);
  const PipelineBuffer& image = *PipelineBufferOf(*load.program(), buffer.name);
  if (image.writers().empty() || !image.GetUniqueWriter()->IsDmaStage()) {
    return default_length;
  }
  const auto& memory = image.GetUniqueWriter()->dma_operation()->buffer;
  const BufferAxis& ratio = axis == 0 ? buffer.x : buffer.y;
  // A width of 100 with divisor 1 and scale 2 makes 50 positions. The result is at least 1 because
  // Repeat divides by it.
  return std::max<int64_t>((axis == 0 ? memory->width : memory->height) *
                               ratio.divisor / ratio.scale,
                           1);
}

// Adding the axis to an input's index requires that the input for y directly follows the one for
// x. Skipped elements don't belong to the sheet: with width 8 and 2 skipped, it begins 2 further
// on and is 6 long.
Axis AxisOf(Instruction* load, int axis) {
  const auto symbol = [&](const char* edge) {
    return load->program()->GetIoSymbolOperand(
        GetIoBufferConfiguration(load).name, edge, /*is_input=*/true);
  };
  Operand* begin = load->Input(IO_INPUT_X + axis);
  CHECK(begin->IsScalar()) << *load;
  const int64_t skipped = load->ReadConstantInput(IO_INPUT_SKIP_X + axis);
  if (skipped != 0) {
    begin = Emitter(load, InstructionModifiers::Signed16())(OPCODE_add,
                                                            {begin, skipped});
  }
  const int64_t length =
      load->ReadConstantInput(IO_INPUT_WIDTH + axis) - skipped;
  return {begin, length, symbol(axis == 0 ? "left" : "top"),
          symbol(axis == 0 ? "right" : "bottom"),
          FindImageLength(*load, axis, length)};
}

InstructionModifier FlipAlong(int axis) {
  return axis == 0 ? INSTRUCTION_MODIFIER_flip_x : INSTRUCTION_MODIFIER_flip_y;
}

// The load may fill only the last lanes, and mirror the sheet itself.
Parts PutIntoLanes(Instruction* load, int axis, Parts parts) {
  const Emitter emit(load, InstructionModifiers::Signed16());
  const int64_t skipped = load->ReadConstantInput(IO_INPUT_SKIP_X + axis);
  const int64_t length =
      load->ReadConstantInput(IO_INPUT_WIDTH + axis) - skipped;
  for (Part& part : parts) {
    if (load->HasModifier(FlipAlong(axis))) {
      part.is_mirrored = !part.is_mirrored;
      // Counts lanes from the other end. In a sheet of 8, a part of 5 with shift -3 fills lanes 3
      // to 7; its new shift is (5 + 3) - 8 = 0, so it fills lanes 0 to 4.
      part.shift = emit(OPCODE_sub,
                        {emit(OPCODE_sub, {part.length, part.shift}), length});
    }
    // This comes after flipping because length leaves out the skipped lanes, which stay in front
    // either way.
    if (skipped != 0) part.shift = emit(OPCODE_sub, {part.shift, skipped});
  }
  return parts;
}

// One part along each axis. Returns the load and the stall that waits for it.
StalledIo LoadPart(Instruction* load, const Part& x, const Part& y,
                   const std::vector<Operand*>& loaded, bool is_last) {
  const Emitter emit(load, InstructionModifiers::Signed16());
  Operand* exists = emit(OPCODE_pand, {x.exists, y.exists});
  if (!load->IsConstantInt(IO_INPUT_ENABLE, 1)) {
    exists = emit(OPCODE_pand, {load->Input(IO_INPUT_ENABLE), exists});
  }
  IoInstructionOperands operands;
  operands.buffer = load->Input(IO_INPUT_BUFFER);
  operands.x = x.begin;
  operands.y = y.begin;
  operands.z = load->Input(IO_INPUT_Z);
  operands.enable = exists;
  // The program moves on in the buffer once.
  for (int i = 0; i < 3 && is_last; ++i) {
    operands.flags[i] = load->Input(IO_INPUT_FLAGS + i);
  }
  operands.width = x.length;
  operands.height = y.length;
  operands.shift_x = x.shift;
  operands.shift_y = y.shift;
  operands.output_type = load->Output(1)->RegisterType();
  operands.output_count = load->GetNumDataOutputs() - 1;

  InstructionModifiers modifiers = load->modifiers();
  // PutIntoLanes has already worked the old load's flip into is_mirrored, so the copied modifier
  // must go first. Otherwise a part mirrored twice would still be flipped.
  for (const int axis : {0, 1}) {
    modifiers.Remove(FlipAlong(axis));
    if ((axis == 0 ? x : y).is_mirrored) modifiers.Add(FlipAlong(axis));
  }
  const StalledIo part =
      MakeIoInstruction(load, OPCODE_ldsheet, modifiers, operands);
  // The load writes to the registers of what it adds to: its stall must not
  // need the old values, too.
  for (Operand* value : loaded) part.io->AddInput(value);
  CopyDependencyInputs(load, part.io, /*filter=*/false);
  return part;
}

void ReplaceLoad(Instruction* load, const Parts (&axes)[2]) {
  Instruction* const stall = FirstConsumer(load);
  CHECK_EQ(stall->Opcode(), OPCODE_stall) << *load;
  for (const int input : {IO_INPUT_SHIFT_X, IO_INPUT_SHIFT_Y}) {
    CHECK(load->IsConstantInt(input, 0)) << input << " of " << *load;
  }
  std::vector<Operand*> loaded;
  // The chain starts with the values that the old load was given, or with undefined ones where it
  // had none.
  for (int i = 0; i < stall->GetNumDataOutputs(); ++i) {
    const int old_value = IO_INPUT_EXTRA + i;
    loaded.push_back(
        old_value < load->GetNumDataInputs()
            ? load->Input(old_value)
            : Emitter(load, InstructionModifiers::Unsigned16())
                  .Into(load->Output(1)->RegisterType(), OPCODE_def, {}));
  }
  const Parts x = PutIntoLanes(load, 0, axes[0]);
  const Parts y = PutIntoLanes(load, 1, axes[1]);
  StalledIo last{};
  for (const Part& part_x : x) {
    for (const Part& part_y : y) {
      // This compares addresses, so both loops must go over references. The last pair is the one
      // inside the image along both axes.
      const bool is_last = &part_x == &x.back() && &part_y == &y.back();
      last = LoadPart(load, part_x, part_y, loaded, is_last);
      loaded = last.stall->Outputs();
    }
  }
  for (int i = 0; i < last.stall->GetNumDataOutputs(); ++i) {
    // Takes output 0 each time, which counts on MoveOutput removing it from the old stall, so that
    // the next one moves up.
    MoveOutput(stall, 0, last.stall, i);
  }
  MoveDependencyOutputs(stall, last.stall);
  MoveDependencyOutputs(load, last.stall);
  RemoveInstruction(stall);
  RemoveInstruction(load);
}

// Those from images that this method continues.
std::vector<Instruction*> FindLoads(
    const Program& program,
    absl::FunctionRef<bool(const BufferPadding&)> has_method) {
  // The loads are collected before anything changes: ReplaceLoad adds and removes instructions,
  // and its new loads read the same buffer, so a search that went on meanwhile could find them
  // again.
  std::vector<Instruction*> loads;
  std::copy_if(program.instructions().begin(), program.instructions().end(),
               std::back_inserter(loads),
               [&](const Instruction* i) { return has_method(PaddingOf(i)); });
  return loads;
}

}  // namespace

void EmulateMirrorPadding::Translate() {
  for (Instruction* const load :
       FindLoads(*program_, [](const BufferPadding& padding) {
         return padding.method == PaddingMethod::MIRROR_IMAGE ||
                padding.method == PaddingMethod::MIRROR_INTERIOR;
       })) {
    const bool repeats_edge =
        PaddingOf(load).method == PaddingMethod::MIRROR_IMAGE;
    const Emitter emit(load, InstructionModifiers::Signed16());
    ReplaceLoad(load, {Mirror(emit, AxisOf(load, 0), repeats_edge),
                       Mirror(emit, AxisOf(load, 1), repeats_edge)});
  }
}

void EmulateRepeatImagePadding::Translate() {
  for (Instruction* const load :
       FindLoads(*program_, [](const BufferPadding& padding) {
         // Repeat takes the size of the image as the period, which is what 0 asks for here. Loads
         // with other periods stay as they are.
         return padding.method == PaddingMethod::PERIODIC &&
                padding.value_or_period == 0;
       })) {
    const Emitter emit(load, InstructionModifiers::Signed16());
    ReplaceLoad(load,
                {Repeat(emit, AxisOf(load, 0)), Repeat(emit, AxisOf(load, 1))});
  }
}

}  // namespace korvane::translation
