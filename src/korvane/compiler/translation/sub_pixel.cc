/*
 * Rewrites a program so that factor.x * factor.y lanes stand where one pixel stood. Translate
 * first divides the positions that the program computes with, then changes scale, offset and
 * divisor of its line buffer accesses, so that both agree on the pixel. CheckSubPixels goes over
 * the same accesses without changing them and has to come first, since the rewriting reads scales
 * as constants and stops at a CHECK for those it cannot split.
 */
#include "korvane/compiler/translation/sub_pixel.h"

#include <algorithm>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/program_properties.h"
#include "korvane/compiler/translation/mirrored_blocks.h"
#include "korvane/compiler/translation/position_rewriting.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

constexpr char kSubsampleRate[] = "__translator_option_subsample_rate";

Emitter EmitBefore(Instruction* instruction) {
  return {instruction, InstructionModifiers::Signed16()};
}

// A constant offset is folded into a new constant; any other needs a signed 16-bit mul before the
// access.
void MultiplyOffset(Instruction* access, int coordinate, int64_t factor) {
  const int input = coordinate + GRID_OFFSET;
  SetInput(
      access, input,
      access->HasConstantInput(input)
          ? CreateNumber(access->ReadConstantInput(input) * factor)
          : EmitBefore(access)(OPCODE_mul, {access->Input(input), factor}));
}

// (scale * p + offset) / divisor stays the same while p grows by the factor.
void AdjustCoordinate(Instruction* access, int coordinate, int64_t factor) {
  const int64_t scale = access->ReadConstantInput(coordinate + GRID_SCALE);
  const int64_t divisor = access->ReadConstantInput(coordinate + GRID_DIVISOR);
  // With factor 2, 4 * p + 1 becomes 2 * p + 1: position 2 * q then reaches element 4 * q + 1, as
  // pixel q did. A scale of 0 ends here too, so the remainder by scale below never divides by 0.
  if (scale % factor == 0) {
    SetInput(access, coordinate + GRID_SCALE, CreateNumber(scale / factor));
    return;
  }
  CHECK_LT(scale, factor) << *access;
  // Scale 1, offset -3 and factor 2 give (p - 6) / 2. A scale that divides the factor is
  // cancelled: scale 2 and factor 4 leave scale 1 and double offset and divisor, while scale 3 and
  // factor 4 keep the 3 and take both times 4.
  const int64_t common = factor % scale == 0 ? scale : 1;
  MultiplyOffset(access, coordinate, factor / common);
  SetInput(access, coordinate + GRID_SCALE, CreateNumber(scale / common));
  SetInput(access, coordinate + GRID_DIVISOR,
           CreateNumber(divisor * (factor / common)));
}

bool CanUseSubPixels(const Instruction& access, const PixelFactor& factor) {
  // Each pixel would count several times, and blocks of lanes are no longer
  // those of the image.
  if ((access.Meta() & META_ACCUMULATE) != 0 || MirrorsBlocks(access)) {
    return false;
  }
  const auto can_scale = [&access](int coordinate, int32_t lanes) {
    if (!access.HasConstantInput(coordinate + GRID_SCALE)) return false;
    if (lanes == 1) return true;
    const int64_t scale = access.ReadConstantInput(coordinate + GRID_SCALE);
    if (access.Opcode() == OPCODE_input) {
      // The two cases that AdjustCoordinate can handle. With 2 lanes, scales 1 and 2 pass, but 3
      // would fail its CHECK.
      return scale < lanes || scale % lanes == 0;
    }
    // Where several sheets write an element, that of the last one stays. It
    // would belong to another pixel.
    constexpr int64_t kSheetSize = 16;
    // With 2 lanes, x / 8 becomes x / 16, which still fits a sheet, while x / 16 would spread an
    // element over two.
    return scale == 1 &&
           access.ReadConstantInput(coordinate + GRID_DIVISOR) * lanes <=
               kSheetSize;
  };
  return can_scale(GRID_INPUT_X, factor.x) && can_scale(GRID_INPUT_Y, factor.y);
}

}  // namespace

void SubPixel::Translate() {
  VLOG(2) << "Sub-pixel for " << program_->name();
  CHECK(!program_->IsOptionSet(kOptionTraversalLoops)) << program_->name();
  CHECK(factor_.x >= 1 && factor_.y >= 1 && factor_.x * factor_.y > 1);
  Instruction* const first = program_->FirstInstruction();
  // The divisions go before the first instruction, so that the code behind it can read their
  // results. At factor 2, positions 6 and 7 both give pixel 3.
  RewritePositions(program_, first, [&](Operand* position, int32_t axis) {
    return EmitBefore(first)(OPCODE_div,
                             {position, axis == 0 ? factor_.x : factor_.y});
  });
  for (Instruction* instruction : program_->instructions()) {
    if (!IsHighLevelLineBufferAccess(instruction)) continue;
    AdjustCoordinate(instruction, GRID_INPUT_X, factor_.x);
    AdjustCoordinate(instruction, GRID_INPUT_Y, factor_.y);
  }
  program_->RenumberInstructions();
  VerifyProgram(*program_);
}

util::Status CheckSubPixels(const Program& program, const PixelFactor& factor) {
  const bool is_possible =
      std::all_of(program.instructions().begin(), program.instructions().end(),
                  [&factor](const Instruction* access) {
                    return !IsHighLevelLineBufferAccess(access) ||
                           CanUseSubPixels(*access, factor);
                  });
  if (is_possible) return util::OkStatus();
  return util::MakeInvalidArgumentStatus()
         << program.name()
         << ": subsample_rate doesn't suit sums, mirrored blocks, nor the "
            "scales at which the program reads and writes images";
}

int32_t GetSubsampleRate(const Program& program) {
  return GetRateProperty(program, kSubsampleRate);
}

// Once the property is gone, GetSubsampleRate gives 1.
void EraseSubsampleRate(Program* program) {
  program->properties().RemoveIntegerProperty(kSubsampleRate);
}

}  // namespace korvane::translation
