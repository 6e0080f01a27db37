/*
 * Decides for each image whether its outputs can stay, need barriers between them, or go through a
 * local memory that is written out at the program's end. JoinOutputs groups the accesses by image;
 * bounds and sequence numbers, set once when an image first needs a closer look, feed the tests
 * for components that may be the same. NeedsJoining then chooses between Join, which turns the
 * outputs into stores and adds new outputs, and KeepOrder, which inserts barriers. MayClear reads
 * offsets as constants, so outputs must pass HasFixedPlace before it sees them.
 */
#include "korvane/compiler/translation/output_joining.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <map>
#include <string>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/common_code_elimination.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

constexpr int kOffsetX = GRID_INPUT_X + GRID_OFFSET;
constexpr int kOffsetY = GRID_INPUT_Y + GRID_OFFSET;

Bounds BoundsOf(const Instruction& output, int input) {
  if (output.HasConstantInput(input)) {
    return Bounds(static_cast<double>(output.ReadConstantInput(input)));
  }
  const Program& program = *output.program();
  const Bounds bounds =
      program.inferred_values().GetBounds(output.Input(input));
  // What loops carry has none, but the image knows its components.
  const ProgramBuffer* const image =
      program.FindBuffer(output.Input(GRID_INPUT_BUFFER)->ToString());
  if (input != GRID_INPUT_Z || image == nullptr) return bounds;
  return bounds.Intersect(Bounds(static_cast<double>(image->min_z),
                                 static_cast<double>(image->max_z)));
}

// The offsets or components that all outputs of an image have.
struct Extent {
  Extent(const std::vector<Instruction*>& outputs, int input) {
    Bounds all = BoundsOf(*outputs.front(), input);
    for (const Instruction* output : outputs) {
      all = all.Union(BoundsOf(*output, input));
    }
    constexpr double kMaxCount = 1 << 12;
    // Negated so that a range that is not a number fails, too; the count then stays 0, as for an
    // infinite range. Offsets 0 and 1 have a range of 1 and so a count of 2.
    if (!(all.Range() < kMaxCount)) return;
    first = static_cast<int64_t>(all.min);
    count = static_cast<int64_t>(all.Range()) + 1;
  }

  int64_t first = 0;
  int64_t count = 0;  // 0 if nobody knows how many.
};

bool HasFixedPlace(const Instruction& output) {
  return output.HasConstantInput(kOffsetX) && output.HasConstantInput(kOffsetY);
}

// A position can't write elements that belong to others.
void CheckIsOnePlace(const std::vector<Instruction*>& outputs) {
  for (const int coordinate : {GRID_INPUT_X, GRID_INPUT_Y}) {
    const int offset = coordinate + GRID_OFFSET;
    std::vector<const Instruction*> fixed;
    std::copy_if(outputs.begin(), outputs.end(), std::back_inserter(fixed),
                 [offset](const Instruction* output) {
                   return output->HasConstantInput(offset);
                 });
    if (fixed.empty()) continue;
    const auto [first, last] = std::minmax_element(
        fixed.begin(), fixed.end(),
        [offset](const Instruction* a, const Instruction* b) {
          return a->ReadConstantInput(offset) < b->ReadConstantInput(offset);
        });
    // With x*2, offsets 0 and 1 pass as 1 < 2, while 0 and 2 stop the translation. Without a
    // constant scale the limit is 1, so the fixed offsets must be equal. Offsets from registers
    // are not checked here.
    CHECK_LT((*last)->ReadConstantInput(offset) -
                 (*first)->ReadConstantInput(offset),
             (*last)->ReadConstantInputOr(coordinate + GRID_SCALE, 1))
        << "Outputs at two places: " << **first << " and " << **last;
  }
}

bool MayShareComponent(const Instruction& a, const Instruction& b) {
  const Bounds first = BoundsOf(a, GRID_INPUT_Z);
  const Bounds second = BoundsOf(b, GRID_INPUT_Z);
  return !first.IsBelow(second) && !second.IsBelow(first);
}

// What two blocks compute alike stays in two registers.
bool HaveSameComponent(const Instruction& a, const Instruction& b,
                       CommonCodeElimination* values) {
  const Operand* const first = SkipMovesBackward(a.Input(GRID_INPUT_Z));
  const Operand* const second = SkipMovesBackward(b.Input(GRID_INPUT_Z));
  return values->AreOperandsEqual(first, second) &&
         (first->producer() == nullptr ||
          GetProducerBlock(first) == GetProducerBlock(second));
}

// Whether two stores of one block may write the same component in one round.
// Outputs that surely have the same one share a store.
bool MayMeet(const Instruction& a, const Instruction& b,
             CommonCodeElimination* values) {
  if (a.block_head() != b.block_head() || !MayShareComponent(a, b) ||
      HaveSameComponent(a, b, values)) {
    return false;
  }
  const ScaledOffsetOperand first =
      DecomposeScaledOffsetOperand(a.Input(GRID_INPUT_Z));
  const ScaledOffsetOperand second =
      DecomposeScaledOffsetOperand(b.Input(GRID_INPUT_Z));
  // With the same base and scale, the two differ just in the offset, as equal components have left
  // above: st0 and st0 + 1 can't meet in one round. Other pairs, such as st0 and 1, may.
  return first.base != second.base || first.scale != second.scale;
}

// Whether the store of one output may write over the element of another one: it
// does so to all of its component for which its block has no value, or only one
// that came before the other output.
bool MayClear(const std::vector<Instruction*>& outputs, const Instruction& one,
              const Instruction& other, CommonCodeElimination* values) {
  // A later store that may have the same component can bring back an old value. Take outputs A
  // [0][1], B [0][st1], C [1][st1] and D [1][1]: D may meet B, and the block's value for offset 0
  // in component 1 is A, which came before B. So D may clear what B wrote.
  const bool may_replace = one.sequence_number() > other.sequence_number() &&
                           MayMeet(one, other, values);
  const auto has_value = [&](const Instruction* output) {
    return output->block_head() == one.block_head() &&
           (!may_replace ||
            output->sequence_number() >= other.sequence_number()) &&
           output->ReadConstantInput(kOffsetX) ==
               other.ReadConstantInput(kOffsetX) &&
           output->ReadConstantInput(kOffsetY) ==
               other.ReadConstantInput(kOffsetY) &&
           HaveSameComponent(*output, one, values);
  };
  return std::none_of(outputs.begin(), outputs.end(), has_value);
}

bool NeedsJoining(const std::vector<Instruction*>& outputs,
                  CommonCodeElimination* values) {
  // Offsets from registers need the memory in any case, and the tests below read the offsets as
  // constants.
  if (!std::all_of(outputs.begin(), outputs.end(),
                   [](const Instruction* o) { return HasFixedPlace(*o); })) {
    return true;
  }
  for (const Instruction* a : outputs) {
    for (const Instruction* b : outputs) {
      if (MayShareComponent(*a, *b) && (a->block_head() != b->block_head() ||
                                        MayClear(outputs, *a, *b, values))) {
        return true;
      }
    }
  }
  return false;
}

// Lets the last of several outputs win where nobody knows whether they have the
// same component.
void KeepOrder(const std::vector<Instruction*>& outputs,
               CommonCodeElimination* values) {
  auto first = outputs.begin();  // Since the last barrier.
  for (auto output = first; output != outputs.end(); ++output) {
    // Looks back to the last barrier, as older outputs are already in order. For components st0,
    // st0, 1, 1 the third output may meet the first and gets a barrier; the fourth surely has the
    // component of the third and needs none.
    if (std::none_of(first, output, [&](const Instruction* earlier) {
          return MayMeet(*earlier, **output, values);
        })) {
      continue;
    }
    Instruction* const barrier = CreateInstruction(*output, OPCODE_membar);
    barrier->ApplyDefaultSize();
    barrier->AddInput((*output)->Input(GRID_INPUT_BUFFER));
    (*output)->program()->InsertInstruction(*output, barrier);
    first = output;
  }
}

void Join(Program* program, const std::vector<Instruction*>& outputs) {
  const Instruction& model = *outputs.front();
  const Extent x(outputs, kOffsetX);
  const Extent y(outputs, kOffsetY);
  const Extent z(outputs, GRID_INPUT_Z);
  const auto fits = [&model](const Extent& offsets, int coordinate) {
    return offsets.count > 0 &&
           offsets.count <=
               model.ReadConstantInputOr(coordinate + GRID_SCALE, 0);
  };
  // Nothing has changed so far, so the outputs stay as they are if an extent is unknown or larger
  // than the scale. The fallback of 0 makes a scale that is not constant fail.
  if (!fits(x, GRID_INPUT_X) || !fits(y, GRID_INPUT_Y) || z.count == 0) return;

  Operand* const elements =
      program->GetSymbolOperand(model.Input(0)->ToString() + ".elements");
  const InstructionModifiers modifiers = WithWidth(
      InstructionModifiers::Unsigned16(), std::max<int32_t>(16, model.width()));
  // Index of the lowest element, taken off below so that the memory starts at 0. With x offsets 0
  // to 1, y offset 0 and components 1 to 2 it is (1 * 1 + 0) * 2 + 0 = 2, and offset 1 in
  // component 2 gets 5 - 2 = 3, the last of 4.
  const int64_t first = (z.first * y.count + y.first) * x.count + x.first;
  for (Instruction* output : outputs) {
    const Emitter s16(output, InstructionModifiers::Signed16());
    Operand* component = output->Input(GRID_INPUT_Z);
    // For such a component, BoundsOf took the range of the image, which the register itself need
    // not keep. The clamp holds the index inside the memory.
    if (std::isinf(program->inferred_values().GetBounds(component).Range())) {
      // The memory needs an end, too.
      component = s16(OPCODE_min, {s16(OPCODE_max, {component, z.first}),
                                   z.first + z.count - 1});
    }
    Operand* const row =
        s16(OPCODE_mad, {component, y.count, output->Input(kOffsetY)});
    Operand* const element =
        s16(OPCODE_sub,
            {s16(OPCODE_mad, {row, x.count, output->Input(kOffsetX)}), first});
    // A parameter gets the sign of whoever reads it.
    Emitter(output, WithWidth(output->modifiers(), modifiers.width()))
        .EmitInto(nullptr, OPCODE_store,
                  {elements, element, output->Input(GRID_INPUT_VALUE)});
  }

  // Must be read after the loop above, which can put stores in front of what was the first
  // instruction: the zeros have to come before these stores.
  Instruction* const begin = program->FirstInstruction();
  Instruction* const end = program->LastInstruction();
  // Undoes the index formula: with 2 x offsets and 3 y offsets, element 5 has x 5 % 2 = 1, y 5 / 2
  // % 3 = 2 and the first component. An element that no block has stored is output as 0.
  for (int64_t i = 0; i < x.count * y.count * z.count; ++i) {
    Emitter(begin, modifiers).EmitInto(nullptr, OPCODE_store, {elements, i, 0});
    Instruction* const output = CloneInstruction(&model);
    // The model may come from a loop, but its copies stand outside of the blocks.
    output->set_block_head(nullptr);
    SetInput(output, kOffsetX, CreateNumber(x.first + i % x.count));
    SetInput(output, kOffsetY, CreateNumber(y.first + i / x.count % y.count));
    SetInput(output, GRID_INPUT_Z,
             CreateNumber(z.first + i / (x.count * y.count)));
    SetInput(output, GRID_INPUT_VALUE,
             Emitter(end, modifiers)
                 .Into(OPERAND_REGISTER_Temp, OPCODE_load, {elements, i}));
    program->InsertInstruction(end, output);
  }
  // Comes last, as the model is one of these outputs and the places for insertion may be, too.
  for (Instruction* output : outputs) RemoveInstruction(output);
}

}  // namespace

void JoinOutputs(Program* program) {
  struct Image {
    std::vector<Instruction*> outputs;
    bool has_other_accesses = false;
  };
  std::map<std::string, Image> images;
  for (Instruction* access : program->instructions()) {
    if (!IsHighLevelLineBufferAccess(access)) continue;
    Image& image = images[access->Input(0)->ToString()];
    if (access->Opcode() == OPCODE_output) {
      image.outputs.push_back(access);
    } else {
      image.has_other_accesses = true;
    }
  }
  const auto may_need_joining = [](const Instruction* output) {
    return output->block_head() != nullptr || !HasFixedPlace(*output) ||
           !output->HasConstantInput(GRID_INPUT_Z);
  };
  bool has_bounds = false;
  for (const auto& [name, image] : images) {
    const std::vector<Instruction*>& outputs = image.outputs;
    if (!outputs.empty()) CheckIsOnePlace(outputs);
    // This also skips images without outputs, so the code below can rely on a front one.
    if (std::none_of(outputs.begin(), outputs.end(), may_need_joining)) {
      continue;
    }
    // A program whose outputs are all constant in place and component and outside of blocks does
    // without this work.
    if (!has_bounds) {
      InferBounds(program);
      program->RenumberInstructions();
    }
    has_bounds = true;
    CommonCodeElimination values(program);
    if (!image.has_other_accesses && NeedsJoining(outputs, &values)) {
      Join(program, outputs);
    } else {
      KeepOrder(outputs, &values);
    }
  }
  program->RenumberInstructions();
}

}  // namespace korvane::translation
