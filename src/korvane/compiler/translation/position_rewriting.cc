/*
 * Replaces the positions that instructions read, from a given place on, with values that a
 * callback computes, and reads rates from a program's properties. One walk in program order asks
 * the callback at the first reader of a position and keeps the answer for later readers.
 */
#include "korvane/compiler/translation/position_rewriting.h"

#include <map>
#include <utility>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {
namespace {

// A lane's number is no place in the image.
constexpr int64_t kLaneNumber = 2;

bool SaysWhereToAccess(const Instruction& instruction, int input) {
  return IsHighLevelLineBufferAccess(&instruction) &&
         (input == GRID_INPUT_X || input == GRID_INPUT_Y);
}

}  // namespace

void RewritePositions(
    Program* program, const Instruction* place,
    absl::FunctionRef<Operand*(Operand* position, int32_t axis)> rewrite) {
  std::map<std::pair<bool, int64_t>, Operand*> positions;
  bool is_in_scope = false;
  for (Instruction* instruction : program->instructions()) {
    // Code that the callback puts before `place` already lies behind the walk, so positions it
    // reads itself are not replaced again.
    is_in_scope |= instruction == place;
    if (!is_in_scope) continue;
    for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
      Operand* const position = instruction->Input(i);
      if (!position->IsPosition() || SaysWhereToAccess(*instruction, i) ||
          (!position->IsScalar() && position->Index() == kLaneNumber)) {
        continue;
      }
      // Scalar and other positions with the same index are kept apart. The reference points into
      // the map, so the value stored below serves the next reader.
      Operand*& value = positions[{position->IsScalar(), position->Index()}];
      if (value == nullptr) value = rewrite(position, PositionAxis(position));
      SetInput(instruction, i, value);
      // The reader may be inside a block, which the value has to enter through the gates.
      if (program->has_block_gates()) ImportForConsumer(value, instruction);
    }
  }
}

int32_t GetRateProperty(const Program& program, std::string_view name) {
  if (!program.properties().HasIntegerProperty(name)) return 1;
  const int32_t rate = program.properties().GetIntegerProperty(name);
  // Log readers know the text as it is.
  CHECK_GT(rate, 0) << name << " can only be positve! " << program.name();
  return rate;
}

}  // namespace korvane::translation
