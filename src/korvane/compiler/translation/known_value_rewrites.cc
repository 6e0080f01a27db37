/*
 * Uses what is known about values and offsets to simplify a program or to widen its buffers. The
 * passes for remainders and clamps first infer alignments or bounds anew, and then rewrite the
 * instructions for which these suffice. The pass for buffers changes no instruction: it moves the
 * starts of their offset ranges down. None of the three needs another one to run first.
 */
#include "korvane/compiler/translation/known_value_rewrites.h"

#include <cstdint>
#include <cstdio>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/program_util.h"

namespace korvane::translation {
namespace {

// Whether a clamp to a constant leaves these values as they are.
bool IsRedundant(const Instruction& clamp, const Bounds& values) {
  const bool is_min = clamp.Opcode() == OPCODE_min;
  // Values outside the range of the clamp's type would wrap when it reads them, so their bounds
  // would tell nothing: -5 is 65531 for an unsigned min of 16 bits.
  if ((!is_min && clamp.Opcode() != OPCODE_max) || clamp.IsFloatingPoint() ||
      !clamp.HasConstantInput(1) ||
      !values.IsWithin(Bounds::ForBitWidth(clamp.width(), clamp.is_signed()))) {
    return false;
  }
  // The limit wraps in the same way. An unsigned max with -10 really compares with 65526, and so
  // it changes small values.
  const auto limit = static_cast<double>(
      clamp.ConvertInput(clamp.ReadConstantInput(1), clamp.width()));
  // Equality is enough: a min with 255 leaves values up to 255 alone.
  return is_min ? values.max <= limit : values.min >= limit;
}

// What decides about one axis of a buffer.
struct AxisOptions {
  // The start becomes a multiple of this.
  int alignment;
  // In positions, not elements. Ranges that span more count as wide.
  int32_t max_loop_range;
  bool is_reused;
};

// Then each position has a block of elements for itself.
void AlignWithPositions(BufferAxis* axis) {
  // Rounding down only adds elements: with a scale of 4, a start of -5 becomes -8.
  axis->min_offset = base::RoundDownToCongruent(
      axis->min_offset, static_cast<int32_t>(axis->scale), 0);
}

void AlignStart(const ProgramBuffer& buffer, const AxisOptions& options,
                bool is_forced, bool uses_repository, BufferAxis* axis) {
  const bool is_accumulator = buffer.type == IO_ACCUMULATOR;
  // The span is divided by the scale to compare positions with positions: offsets from -5 to 3
  // span 8 positions at scale 1, and 4 at scale 2.
  const bool is_wide = base::FloorOfRatio(axis->max_offset - axis->min_offset,
                                          axis->scale) > options.max_loop_range;
  // Force goes before all else, even for buffers with dynamic indices. Otherwise the repository
  // has to be in use, and one of the three reasons must hold.
  if (is_forced || (uses_repository && !buffer.is_indexed_dynamically &&
                    (is_wide || options.is_reused || is_accumulator))) {
    axis->min_offset =
        base::RoundDownToCongruent(axis->min_offset, options.alignment, 0);
  }
  // Comes last, so that the start of an accumulator ends up as a multiple of its scale in any
  // case.
  if (is_accumulator) AlignWithPositions(axis);
}

}  // namespace

void EliminateAlignmentChecks(Program* program) {
  InferAlignments(program);
  for (Instruction* instruction : program->instructions()) {
    if (instruction->Opcode() != OPCODE_rem ||
        !instruction->HasConstantInput(1)) {
      continue;
    }
    // As the instruction reads them: below 0 only with a sign.
    const auto read = [instruction](int64_t number) {
      return instruction->ConvertInput(number, instruction->width());
    };
    // Without a sign, -4 is 65532 here, and a remainder of 9 stays 9.
    const int64_t divisor = read(instruction->ReadConstantInput(1));
    const Alignment alignment =
        program->inferred_values().GetAlignment(instruction->Input(0));
    // Registers forget multiples of powers of two only.
    if (divisor == 0 || alignment.factor % divisor != 0 ||
        (!alignment.IsConstant() && !base::is_power_of_two(divisor))) {
      continue;
    }
    // A constant is known in full, so it can wrap as in the register: -11 without a sign is 65525,
    // which leaves 9 for 11.
    const int64_t offset =
        alignment.IsConstant() ? read(alignment.offset) : alignment.offset;
    // Only the dividend changes. It is already the remainder, so dividing it once more gives the
    // same number.
    SetInput(instruction, 0, CreateNumber(offset % divisor));
  }
}

void RemoveRedundantClamps(Program* program) {
  // Without those of what loops carry, which follow from the clamps.
  program->inferred_values().ClearBounds();
  RefineBounds(program);
  Instruction* next;
  for (Instruction* clamp = program->FirstInstruction(); clamp != nullptr;
       clamp = next) {
    // Read before the clamp changes, so that the walk does not depend on what becomes of it.
    next = program->NextInstruction(clamp);
    // IsRedundant() looks at the second input, the limit.
    if (clamp->Inputs().size() < 2) continue;
    const Bounds values = program->inferred_values().GetBounds(clamp->Input(0));
    if (!IsRedundant(*clamp, values)) continue;
    if (ShowsDebugOutput()) {
      std::printf("Removing clamp %s (bound %g - %g)\n",
                  clamp->ToString().c_str(), values.min, values.max);
    }
    // The mov keeps the output and its type, so the users of the clamp need no change.
    ReplaceBy(clamp, OPCODE_mov, {clamp->Input(0)});
  }
}

void AlignIoBufferStarts(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options) {
  const bool is_forced = options.force_input_alignment;
  const bool uses_repository = options.UseSheetRepository();
  // Else one sheet has to hold all offsets: it has no room for others.
  const bool is_reused = options.reuse_sheets && options.use_halo_emulation;
  for (ProgramBuffer& buffer : program->buffers()) {
    // Other buffers, such as outputs, keep their offsets even if alignment is forced.
    if (buffer.type != IO_INPUT && buffer.type != IO_ACCUMULATOR) continue;
    // Reuse of sheets counts along x only. Along y, a range has to be wide or belong to an
    // accumulator, unless alignment is forced.
    AlignStart(buffer,
               {options.support_alignment_x, processor.max_shift_x, is_reused},
               is_forced, uses_repository, &buffer.x);
    AlignStart(buffer,
               {options.support_alignment_y, processor.max_shift_y,
                /*is_reused=*/false},
               is_forced, uses_repository, &buffer.y);
    // This holds whatever the options say, and for inputs too.
    if (RepeatsWholeImage(*program, buffer)) {
      AlignWithPositions(&buffer.x);
      AlignWithPositions(&buffer.y);
    }
    if (!buffer.IsFractional()) continue;
    // Sheets of such images begin with whole elements.
    buffer.x.AlignOffsets();
    buffer.y.AlignOffsets();
  }
}

}  // namespace korvane::translation
