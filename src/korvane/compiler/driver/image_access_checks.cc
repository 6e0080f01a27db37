/*
 * Checks on the constants of an image access whether a single stage can reach the place that it
 * names. CheckImageAccess tests both axes first, because its later steps, CheckRatio among them,
 * divide by divisors that CheckAxis has found to be constants of at least 1. CheckSameGrid then
 * compares two accesses of one image and relies on the same facts. The first fault ends a check,
 * as an error from Refuse. A scale that sits in a register has no known value here and is judged
 * as 1.
 */
#include "korvane/compiler/driver/image_access_checks.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>

#include "absl/strings/str_cat.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/driver/instruction_checks.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/translation/mirrored_blocks.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

// The operands of columns and rows lie at the same distances from GRID_INPUT_X and GRID_INPUT_Y,
// so one function serves both axes.
util::Status CheckAxis(const Instruction& access, int coordinate) {
  const bool is_column = coordinate == GRID_INPUT_X;
  const Operand& position = *access.Input(coordinate + GRID_POSITION);
  if (!position.IsPosition() || position.Index() != (is_column ? 0 : 1)) {
    return Refuse(access, is_column ? "A column without x, as in [x+st0],"
                                    : "A row without y, as in [y+st0],");
  }
  const int scale = coordinate + GRID_SCALE;
  const int offset = coordinate + GRID_OFFSET;
  if (!access.Input(scale)->IsScalar()) {
    return Refuse(access, "A scale that differs from pixel to pixel");
  }
  // A scale may stay unknown as long as it is the same for all pixels; the divisor may not, since
  // the checks that follow compute with it.
  if (access.ReadConstantInputOr(scale, 1) < 1) {
    return Refuse(access, "A scale below 1");
  }
  if (!access.HasConstantInput(coordinate + GRID_DIVISOR)) {
    return Refuse(access, "An unknown divisor");
  }
  const int64_t divisor = access.ReadConstantInput(coordinate + GRID_DIVISOR);
  if (divisor < 1) return Refuse(access, "A divisor below 1");
  // A divisor of 48 passes by the first test and 8 by the second; 24 meets neither and is refused.
  if (access.Opcode() == OPCODE_aadd && divisor % 16 != 0 &&
      !base::is_power_of_two(divisor)) {
    return Refuse(access,
                  "Cells that aren't 1, 2, 4, 8 or a multiple of 16 pixels "
                  "wide and high,");
  }
  // The scale must be the constant 1 here, so 4/2 is refused for an output, although it comes out
  // whole.
  if (access.Opcode() == OPCODE_output && divisor != 1 &&
      !access.IsConstantInt(scale, 1)) {
    return Refuse(access, "A fraction, which only input knows,");
  }
  constexpr int64_t kBlockSize = 16;
  const bool is_mirrored = access.HasModifier(
      is_column ? INSTRUCTION_MODIFIER_flip_x : INSTRUCTION_MODIFIER_flip_y);
  // An offset in a register isn't the constant 0 either, so it is refused along with known ones.
  if (is_mirrored && !access.IsConstantInt(offset, 0)) {
    return Refuse(access, "An offset in mirrored blocks");
  }
  // With mirrored blocks, a divisor of 2 passes at a scale of 1. It is refused at a scale of 3,
  // and a divisor of 3 at any scale.
  if (is_mirrored && (kBlockSize % divisor != 0 ||
                      (divisor != 1 && !access.IsConstantInt(scale, 1)))) {
    return Refuse(access, "A fraction in mirrored blocks");
  }
  if (divisor > UINT16_MAX) {
    return Refuse(access, "A divisor of more than 16 bits");
  }
  constexpr int64_t kMaxOffset = INT16_MAX;
  // The limit holds after the division, which drops the remainder: with a divisor of 4, an offset
  // of 131071 gives 32767 and passes, while 131072 gives 32768.
  if (std::abs(access.ReadConstantInputOr(offset, 0)) / divisor > kMaxOffset) {
    return Refuse(access, "An offset beyond any image");
  }
  return util::OkStatus();
}

// Lanes only keep so many elements for a position that lies between some.
util::Status CheckRatio(const Instruction& input) {
  constexpr int64_t kMaxRatio = 6;
  for (const int coordinate : {GRID_INPUT_X, GRID_INPUT_Y}) {
    const int64_t scale = input.ReadConstantInputOr(coordinate + GRID_SCALE, 1);
    const int64_t divisor = input.ReadConstantInput(coordinate + GRID_DIVISOR);
    // Whole ratios pass whatever their size, since CheckImageAccess limits those. Of the others,
    // 11/2 passes because 11 is below 6 * 2, and 13/2 is refused.
    if (scale % divisor == 0 || scale < kMaxRatio * divisor) continue;
    return Refuse(input, absl::StrCat("A fraction above ", kMaxRatio,
                                      ", which takes two stages,"));
  }
  return util::OkStatus();
}

bool HaveSameRatio(const Instruction& a, const Instruction& b) {
  const auto is_same = [&a, &b](int coordinate) {
    const int scale = coordinate + GRID_SCALE;
    const int divisor = coordinate + GRID_DIVISOR;
    // Multiplying crosswise avoids rounding: 2/4 equals 1/2 because 2 * 2 == 1 * 4. If either
    // scale is unknown, the ratios are taken to agree.
    return !a.HasConstantInput(scale) || !b.HasConstantInput(scale) ||
           a.ReadConstantInput(scale) * b.ReadConstantInput(divisor) ==
               b.ReadConstantInput(scale) * a.ReadConstantInput(divisor);
  };
  return is_same(GRID_INPUT_X) && is_same(GRID_INPUT_Y);
}

}  // namespace

util::Status CheckImageAccess(const Instruction& access) {
  RETURN_IF_ERROR(CheckAxis(access, GRID_INPUT_X));
  RETURN_IF_ERROR(CheckAxis(access, GRID_INPUT_Y));
  // Sheets skip no more elements along an axis, and lanes keep all elements of
  // their position at once.
  constexpr int64_t kMaxScale = 32;
  const auto has_fraction = [&access](int coordinate) {
    const int64_t scale =
        access.ReadConstantInputOr(coordinate + GRID_SCALE, 1);
    // 3/2 is a fraction, but 1/2 isn't counted as one. An unknown scale with a divisor above 1
    // does count, because the default of 1 leaves a remainder and the operand isn't the constant
    // 1.
    return scale % access.ReadConstantInput(coordinate + GRID_DIVISOR) != 0 &&
           !access.IsConstantInt(coordinate + GRID_SCALE, 1);
  };
  // Fractions need the sheets around these, too.
  const bool is_fractional =
      has_fraction(GRID_INPUT_X) || has_fraction(GRID_INPUT_Y);
  const int64_t max_elements = is_fractional ? 16 : 64;
  const auto count = [&access](int coordinate) {
    // Rounds down: 9/2 by 9/2 counts as 4 by 4, just the 16 that a fraction may have, whereas 11/2
    // by 11/2 counts as 25 and is refused.
    return access.ReadConstantInputOr(coordinate + GRID_SCALE, 1) /
           access.ReadConstantInput(coordinate + GRID_DIVISOR);
  };
  const int64_t columns = count(GRID_INPUT_X), rows = count(GRID_INPUT_Y);
  if (std::max(columns, rows) > kMaxScale) {
    return Refuse(access, absl::StrCat("More than ", kMaxScale,
                                       " elements along an axis for each "
                                       "position, which takes two stages,"));
  }
  if (columns * rows > max_elements) {
    return Refuse(access, absl::StrCat("More than ", max_elements,
                                       " elements for each position",
                                       is_fractional ? " at a fraction" : "",
                                       ", which takes two stages,"));
  }
  if (access.ReadConstantInputOr(GRID_INPUT_Z, 0) < 0) {
    return Refuse(access, "A component below 0");
  }
  if (access.Opcode() == OPCODE_input) {
    RETURN_IF_ERROR(CheckRatio(access));
    const Operand& pixels = *access.Output(0);
    if (pixels.IsScalar()) return Refuse(access, "One register for all pixels");
    if (pixels.IsPredicate()) return Refuse(access, "Pixels as a predicate");
  }
  // Beyond this line the component varies between pixels. That rules out outputs, and inputs at a
  // fraction; an aadd passes, as does an input at a whole ratio.
  if (access.Input(GRID_INPUT_Z)->IsScalar()) return util::OkStatus();
  if (access.Opcode() == OPCODE_output) {
    return Refuse(access, "A component that differs from pixel to pixel");
  }
  return is_fractional && access.Opcode() == OPCODE_input
             ? Refuse(access,
                      "A component that differs from pixel to pixel, at a "
                      "fraction that needs a stage of its own,")
             : util::OkStatus();
}

// The error is that of the later access and only points to the line of the first one, which set
// the grid.
util::Status CheckSameGrid(const Instruction& first,
                           const Instruction& access) {
  const std::string name = access.Input(GRID_INPUT_BUFFER)->ToString();
  if (!AreMirroredAlike(first, access)) {
    return Refuse(access,
                  absl::StrCat(name, " mirrored otherwise than in line ",
                               first.source_line(),
                               " (another stage can write a mirrored copy),"));
  }
  if (!HaveSameRatio(first, access)) {
    return Refuse(access,
                  absl::StrCat(name, " at two ratios, this and that of line ",
                               first.source_line(),
                               " (each needs an image of its own, such as a "
                               "copy that another stage writes),"));
  }
  return util::OkStatus();
}

}  // namespace korvane::translation
