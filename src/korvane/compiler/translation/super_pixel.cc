/*
 * Rewrites a program so that one lane stands for a block of factor.x * factor.y pixels. If no
 * input or output divides its position, PixelLoops wraps the whole body in a loop over rows and
 * one over columns, and moves reads and writes out of them where it can. Otherwise the body runs
 * once per block, and only positions and scales are multiplied. CanUseSuperPixels tells the two
 * ways apart by the same test as Translate and has to be asked first, because the rewriting relies
 * on constants and plain fractions that it checks.
 */
#include "korvane/compiler/translation/super_pixel.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <string>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/program_properties.h"
#include "korvane/compiler/translation/dynamic_input_emulation.h"
#include "korvane/compiler/translation/mirrored_blocks.h"
#include "korvane/compiler/translation/position_rewriting.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

constexpr char kSupersampleRate[] = "__translator_option_supersample_rate";

Emitter EmitBefore(Instruction* instruction) {
  return {instruction, InstructionModifiers::Signed16()};
}

// Whether an access needs nothing that the program computes to find its
// element.
bool HasConstantPlace(const Instruction& access) {
  return access.HasConstantInput(GRID_INPUT_X + GRID_OFFSET) &&
         access.HasConstantInput(GRID_INPUT_Y + GRID_OFFSET) &&
         access.HasConstantInput(GRID_INPUT_Z);
}

bool IsInputOrOutput(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_input ||
         instruction->Opcode() == OPCODE_output;
}

// A divisor that is no constant counts as a division as well. One such access is enough to choose
// the way without loops for the whole program.
bool DividesPositions(const Instruction* access) {
  return IsInputOrOutput(access) &&
         !(access->IsConstantInt(GRID_INPUT_X + GRID_DIVISOR, 1) &&
           access->IsConstantInt(GRID_INPUT_Y + GRID_DIVISOR, 1));
}

// On each axis, either nothing is divided or the position alone is: 3 * x + 1 and x / 4 pass, (x +
// 1) / 4 and 2 * x / 4 don't.
bool HasPlainFractions(const Instruction& access) {
  for (const int coordinate : {GRID_INPUT_X, GRID_INPUT_Y}) {
    if (!access.IsConstantInt(coordinate + GRID_DIVISOR, 1) &&
        !(access.IsConstantInt(coordinate + GRID_SCALE, 1) &&
          access.IsConstantInt(coordinate + GRID_OFFSET, 0))) {
      return false;
    }
  }
  return true;
}

// Whether all pixels of a block write the same element.
bool WritesOncePerBlock(const Instruction& output, const PixelFactor& factor) {
  // Only the first pixel of a block is computed without loops, so the others must not have
  // elements of their own. With factor 2, x / 4 passes, as pixels 2 * p and 2 * p + 1 both write
  // element p / 2; x / 1 doesn't.
  return output.ReadConstantInput(GRID_INPUT_X + GRID_DIVISOR) % factor.x ==
             0 &&
         output.ReadConstantInput(GRID_INPUT_Y + GRID_DIVISOR) % factor.y == 0;
}

// Whether lanes find all that the pixels of a block read. What loops carry, or
// lanes choose, is no longer as easy to count once those of the whole block are
// added.
bool CanReadForBlock(const Instruction& input, const PixelFactor& factor) {
  if (HasConstantPlace(input)) return true;
  if (!input.Input(GRID_INPUT_Z)->IsScalar()) return false;
  const auto is_known = [&input](int coordinate) {
    const Operand* const offset = input.Input(coordinate + GRID_OFFSET);
    return offset->IsConstant() ||
           std::isfinite(
               input.program()->inferred_values().GetBounds(offset).Range());
  };
  // Elements that a block reaches along one axis. Offsets from -1 to 1 at scale 1 and 4 pixels
  // make 3 + 3 = 6. Counting in double keeps wide ranges of offsets from overflowing.
  const auto count = [](const BufferAxis& axis, int32_t pixels) {
    return static_cast<double>(axis.max_offset) -
           static_cast<double>(axis.min_offset) + 1 +
           static_cast<double>(axis.scale) * (pixels - 1);
  };
  const ProgramBuffer& buffer = GetIoBufferRecord(&input);
  return is_known(GRID_INPUT_X) && is_known(GRID_INPUT_Y) &&
         DynamicInputEmulation::CanSelect(count(buffer.x, factor.x),
                                          count(buffer.y, factor.y));
}

// --- Without loops

void ScaleCoordinate(Instruction* access, int coordinate, int64_t factor) {
  int64_t scale = access->ReadConstantInput(coordinate + GRID_SCALE) * factor;
  int64_t divisor = access->ReadConstantInput(coordinate + GRID_DIVISOR);
  // Only without an offset can the fraction be reduced: at factor 2, x / 4 becomes x / 2 and x / 2
  // becomes x. With offset 1, (2 * p + 1) / 4 is 0 at p = 1, but (p + 1) / 2 would be 1. A scale
  // of 0 takes the first branch, so the second never divides by 0.
  if (access->IsConstantInt(coordinate + GRID_OFFSET, 0)) {
    if (scale % divisor == 0) {
      scale /= divisor;
      divisor = 1;
    } else if (divisor % scale == 0) {
      divisor /= scale;
      scale = 1;
    }
  }
  SetInput(access, coordinate + GRID_SCALE, CreateNumber(scale));
  SetInput(access, coordinate + GRID_DIVISOR, CreateNumber(divisor));
}

// --- With a loop over the pixels of a block

class PixelLoops {
 public:
  PixelLoops(Program* program, const PixelFactor& factor)
      : program_(program), factor_(factor) {
    // A copy, since the loops created below add instructions to the program's own list, and these
    // must not be moved into themselves. A final terminate stays behind the loops.
    std::vector<Instruction*> body(program->instructions().begin(),
                                   program->instructions().end());
    if (body.back()->Opcode() == OPCODE_terminate) body.pop_back();
    CHECK(!body.empty()) << program->name();
    const auto create = [](Instruction* before, int32_t count) {
      return CreateLoop(before, CreateNumber(0), CreateNumber(count),
                        CreateNumber(1), InstructionModifiers::Signed16());
    };
    y_loop_ = create(body.front(), factor.y);
    x_loop_ = create(GetBlockHandleTarget(y_loop_), factor.x);
    Instruction* const end = GetBlockHandleTarget(x_loop_);
    // Moving one after the other to the end of the x loop keeps their order. Only instructions
    // from the top level get the x loop as their block; those in inner blocks keep their heads.
    for (Instruction* instruction : body) {
      program->MoveInstructionBefore(end, instruction);
      if (instruction->block_head() == nullptr) {
        instruction->set_block_head(x_loop_);
      }
    }
    last_output_ = GetBlockHandleTarget(y_loop_);
  }

  void Run() {
    Instruction* const first = program_->NextInstruction(x_loop_);
    const Emitter emit = EmitBefore(first);
    // Position 3 at factor 2 becomes 3 * 2 + counter, thus pixels 6 and 7. The new code goes
    // before the first instruction of the old body but inside both loops, since the counters
    // change there.
    RewritePositions(program_, first, [&](Operand* position, int32_t axis) {
      const int32_t factor = axis == 0 ? factor_.x : factor_.y;
      if (factor == 1) return position;
      return emit(OPCODE_add,
                  {emit(OPCODE_mul, {position, factor}), Counter(axis, first)});
    });
    // The place of the pixel in its block.
    Operand* const row = emit(OPCODE_mul, {Counter(1, first), factor_.x});
    // Has to number pixels as CreateAccess does, row by row: with factor_.x = 4, row 1 and column
    // 1 give pixel 5.
    pixel_ = emit(OPCODE_add, {row, Counter(0, first)});

    // Their last values come from where they are.
    std::set<std::string> written_in_place;
    for (Instruction* access = first; access != GetBlockHandleTarget(x_loop_);
         access = program_->NextInstruction(access)) {
      // An output in an inner block may run several times or not at all, and one with a computed
      // place has no fixed element, so neither can wait until the loops end. Its whole buffer then
      // stays in place: if other outputs to it were delayed, they could overwrite values that the
      // program writes later.
      if (access->Opcode() == OPCODE_output &&
          (access->block_head() != x_loop_ || !HasConstantPlace(*access))) {
        written_in_place.insert(access->Input(0)->ToString());
      }
    }
    Instruction* next;
    for (Instruction* access = first; access != GetBlockHandleTarget(x_loop_);
         access = next) {
      // Taken before the access is treated, as it may be removed from the program.
      next = program_->NextInstruction(access);
      if (!IsHighLevelLineBufferAccess(access)) continue;
      if (access->Opcode() == OPCODE_output &&
          written_in_place.count(access->Input(0)->ToString()) == 0) {
        // What can't be moved out of the loops stays where it is and only has its coordinates
        // shifted by the counters.
        WriteBehindLoops(access);
      } else if (access->Opcode() == OPCODE_input && ReadsOneElement(*access) &&
                 HasConstantPlace(*access)) {
        ReadBeforeLoops(access);
      } else {
        AddCounter(access, GRID_INPUT_X, 0);
        AddCounter(access, GRID_INPUT_Y, 1);
      }
    }
  }

 private:
  Operand* Counter(int32_t axis, const Instruction* reader) const {
    Operand* const counter =
        (axis == 0 ? x_loop_ : y_loop_)->Output(kLoopCounter);
    // The reader may stand in a block within the loops, so the counter is made available there
    // first.
    ImportForConsumer(counter, reader);
    return counter;
  }

  int32_t PixelCount() const { return factor_.x * factor_.y; }

  // No pixel of the block is read for others, too.
  static bool ReadsOneElement(const Instruction& input) {
    const ProgramBuffer& buffer = GetIoBufferRecord(&input);
    // At scale 2, offsets 0 and 1 belong to one pixel alone. Offsets from -1 to 1 at scale 1 reach
    // into its neighbours, so loading them per pixel would fetch the same elements again.
    return buffer.x.max_offset - buffer.x.min_offset < buffer.x.scale &&
           buffer.y.max_offset - buffer.y.min_offset < buffer.y.scale;
  }

  // The access of one pixel, outside the loops. It still needs its value.
  Instruction* CreateAccess(const Instruction& access, int32_t pixel) const {
    // Copies the inputs up to the channel and leaves off an output's value. Scale and offset must
    // be constants. Scale 1, offset 3 and factor 2 give 2 * p + 4 for the second pixel, the
    // element that position 2 * p + 1 had. The caller has to insert the instruction.
    std::vector<Operand*> inputs(access.Inputs().begin(),
                                 access.Inputs().begin() + GRID_INPUT_Z + 1);
    const auto place = [&](int coordinate, int64_t factor, int64_t pixels) {
      const int64_t scale = access.ReadConstantInput(coordinate + GRID_SCALE);
      const int64_t offset = access.ReadConstantInput(coordinate + GRID_OFFSET);
      inputs[coordinate + GRID_SCALE] = CreateNumber(scale * factor);
      inputs[coordinate + GRID_OFFSET] = CreateNumber(offset + pixels * scale);
    };
    place(GRID_INPUT_X, factor_.x, pixel % factor_.x);
    place(GRID_INPUT_Y, factor_.y, pixel / factor_.x);
    return Emitter(y_loop_, access.modifiers()).Make(access.Opcode(), inputs);
  }

  void ReadBeforeLoops(Instruction* input) {
    Instruction* const before =
        program_->PreviousInstruction(y_loop_);  // The counter's first value.
    // One read per pixel, in the order of pixel_, which serves as index into them.
    RegisterVector block;
    for (int32_t pixel = 0; pixel < PixelCount(); ++pixel) {
      Instruction* const read = CreateAccess(*input, pixel);
      read->AddOutput(CreateSpillOperand());
      program_->InsertInstruction(before, read);
      block.Add(read->Output(0));
    }
    Instruction* const choice =
        block.MakeLoadOrZero(input, input->modifiers(), pixel_);
    program_->InsertInstruction(input, choice);
    // The values come from outside both loops and have to be made available where the choice
    // stands. The choice then takes over the old result operand, so its readers need no change.
    for (Operand* value : choice->Inputs()) ImportForConsumer(value, choice);
    SetOutput(choice, 0, input->RemoveOutputAt(0));
    RemoveInstruction(input);
  }

  void WriteBehindLoops(Instruction* output) {
    RegisterVector block, changed;
    // Gives the values a definition before the loops, which carried values need. What they hold at
    // first is not written: the output stands directly in the x loop, so its rounds replace them
    // one by one.
    Instruction* const def =
        Emitter(program_->PreviousInstruction(y_loop_), output->modifiers())
            .EmitInto(nullptr, OPCODE_def, {});
    for (int32_t pixel = 0; pixel < PixelCount(); ++pixel) {
      Operand* const value = CreateSpillOperand();
      def->AddOutput(value);
      // Through both loops.
      const LoopCarriedValue of_row = AddLoopCarriedValue(y_loop_, value);
      // The x loop starts from what the row has so far, and its last value becomes the row's, so
      // that pixels stored in one row outlast the next.
      const LoopCarriedValue of_pixel =
          AddLoopCarriedValue(x_loop_, of_row.top, of_row.bottom);
      block.Add(of_pixel.top);
      changed.Add(of_pixel.bottom);

      Instruction* const write = CreateAccess(*output, pixel);
      // Each write goes behind the previous one, also across outputs. Two outputs to the same
      // element thus keep their order, and the later one still wins.
      program_->AttachInstruction(last_output_, write);
      write->AddInput(
          EmitMove(write, GetLoopExitValue(y_loop_, value), CreateTemp(false)));
      last_output_ = write;
    }
    // Takes the place of the output, so the value is kept as it is at that point. Only the
    // register that pixel_ selects changes; the others pass on what they had.
    Instruction* const store =
        block.MakeStore(output, output->modifiers(), changed, pixel_,
                        output->Input(GRID_INPUT_VALUE));
    program_->InsertInstruction(output, store);
    RemoveInstruction(output);
  }

  void AddCounter(Instruction* access, int coordinate, int32_t axis) {
    const int32_t factor = axis == 0 ? factor_.x : factor_.y;
    if (factor == 1) return;
    const int64_t scale = access->ReadConstantInput(coordinate + GRID_SCALE);
    const Emitter emit = EmitBefore(access);
    // The element is scale * (factor * p + counter) + offset. Scale 2, offset 1 and factor 4 give
    // 8 * p + (2 * counter + 1), so the step needs the scale from before it is multiplied.
    Operand* const step = emit(OPCODE_mul, {Counter(axis, access), scale});
    SetInput(access, coordinate + GRID_OFFSET,
             emit(OPCODE_add, {step, access->Input(coordinate + GRID_OFFSET)}));
    SetInput(access, coordinate + GRID_SCALE, CreateNumber(scale * factor));
  }

  Program* const program_;
  const PixelFactor factor_;
  // The y loop is the outer one and holds the x loop, which holds the program's body.
  Instruction* y_loop_;
  Instruction* x_loop_;
  // Null until Run has set it, which must happen before accesses are moved out of the loops.
  Operand* pixel_ = nullptr;
  // The end of the y loop at first, then the latest write behind it.
  Instruction* last_output_;
};

}  // namespace

void SuperPixel::Translate() {
  VLOG(2) << "Super pixel for " << program_->name();
  CHECK(!program_->IsOptionSet(kOptionTraversalLoops)) << program_->name();
  CHECK(factor_.x >= 1 && factor_.y >= 1 && factor_.x * factor_.y > 1);
  const auto& instructions = program_->instructions();
  if (std::none_of(instructions.begin(), instructions.end(),
                   DividesPositions)) {
    PixelLoops(program_, factor_).Run();
  } else {
    Instruction* const first = program_->FirstInstruction();
    // Position p becomes p * factor, the first pixel of its block; no code is added for an axis
    // with factor 1.
    RewritePositions(program_, first, [&](Operand* position, int32_t axis) {
      const int32_t factor = axis == 0 ? factor_.x : factor_.y;
      return factor == 1 ? position
                         : EmitBefore(first)(OPCODE_mul, {position, factor});
    });
    for (Instruction* access : instructions) {
      if (!IsHighLevelLineBufferAccess(access)) continue;
      // Stops at fractions that ScaleCoordinate wouldn't keep right. Line buffer accesses of other
      // kinds are scaled without this check.
      CHECK(!IsInputOrOutput(access) || HasPlainFractions(*access))
          << *access << " is no plain fraction of its position";
      ScaleCoordinate(access, GRID_INPUT_X, factor_.x);
      ScaleCoordinate(access, GRID_INPUT_Y, factor_.y);
    }
  }
  program_->RenumberInstructions();
  VerifyProgram(*program_);
}

bool CanUseSuperPixels(const Program& program, const PixelFactor& factor) {
  const auto& buffers = program.buffers();
  if (std::any_of(buffers.begin(), buffers.end(), [](const auto& buffer) {
        return buffer.type == IO_BLOCK_CONSTANTS;
      })) {
    return false;
  }
  const auto& instructions = program.instructions();
  // One division anywhere changes what is asked of all inputs and outputs, so this has to be known
  // before looking at single accesses.
  const bool divides_positions =
      std::any_of(instructions.begin(), instructions.end(), DividesPositions);
  return std::all_of(
      instructions.begin(), instructions.end(), [&](const Instruction* access) {
        if (!IsInputOrOutput(access)) {
          return (access->Meta() & META_ACCUMULATE) == 0;
        }
        // Blocks of lanes are no longer those of the image.
        if (MirrorsBlocks(*access)) return false;
        // With loops, values of a block may wait in registers, hence the limit on width, and
        // inputs must find the elements of all its pixels.
        if (!divides_positions) {
          return access->width() != 32 && (access->Opcode() == OPCODE_output ||
                                           CanReadForBlock(*access, factor));
        }
        // Without loops nothing waits in registers, so the width doesn't matter. Inputs need only
        // the first pixel of a block, while outputs have to cover the whole block with one
        // element.
        return HasPlainFractions(*access) &&
               (access->Opcode() == OPCODE_input ||
                WritesOncePerBlock(*access, factor));
      });
}

int32_t GetSupersampleRate(const Program& program) {
  return GetRateProperty(program, kSupersampleRate);
}

}  // namespace korvane::translation
