#include "korvane/compiler/translation/util/offset_signs.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <unordered_set>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

using Values = std::unordered_set<const Operand*>;

constexpr int kOffsets[] = {GRID_INPUT_X + GRID_OFFSET,
                            GRID_INPUT_Y + GRID_OFFSET};

bool HasPlainResult(const Instruction& instruction) {
  return instruction.Outputs().size() == 1 &&
         !instruction.Output(0)->IsPredicate() &&
         !instruction.HasModifier(INSTRUCTION_MODIFIER_sat) &&
         instruction.modifiers().fraction_bits() == 0;
}

// As "div st1 <- st0, __scale" does where that is 1.
bool GivesItsInput(const Instruction& instruction) {
  if (!HasPlainResult(instruction)) return false;
  switch (instruction.Opcode()) {
    case OPCODE_div:
      return instruction.IsConstantInt(1, 1);
    case OPCODE_and:
      return instruction.IsConstantInt(1, -1);
    case OPCODE_or:
    case OPCODE_xor:
    case OPCODE_shr:
      return instruction.IsConstantInt(1, 0);
    default:
      return false;
  }
}

// Whether all bits of the result are the same with and without a sign.
bool WrapsAlike(const Instruction& instruction) {
  switch (instruction.Opcode()) {
    case OPCODE_add:
    case OPCODE_sub:
    case OPCODE_mul:
    case OPCODE_mad:
    case OPCODE_mov:
    case OPCODE_sel:
      break;
    case OPCODE_shl:
      if (instruction.HasConstantInput(1)) break;
      return false;
    default:
      return false;
  }
  return HasPlainResult(instruction);
}

// Whether it computes with numbers that have a sign, whoever has made them.
bool ComputesWithSign(const Instruction& instruction) {
  return instruction.IsArithmetic() && !instruction.IsFloatingPoint() &&
         ReadsSign(instruction);
}

// What comes into a block may also come out of it, or into its next round.
const Instruction& OtherEnd(const Instruction& boundary) {
  return boundary.IsBlockStart() ? *GetBlockHandleTarget(&boundary)
                                 : *GetBlockHandleSource(&boundary);
}

// Whether it is where a loop with a sign begins or ends.
bool IsSignedBound(const Instruction& boundary, int input) {
  const Instruction& loop =
      boundary.IsBlockStart() ? boundary : OtherEnd(boundary);
  return loop.Opcode() == OPCODE_loop && loop.is_signed() &&
         (input == kLoopLimit ||
          (input == kLoopCounter && boundary.IsBlockStart()));
}

// The offsets of all accesses, the bounds of loops that may count them, and
// what these are computed from.
Values FindOffsets(const Program& program) {
  std::vector<const Operand*> open;
  for (const Instruction* instruction : program.instructions()) {
    if (IsImageAccess(instruction)) {
      for (const int offset : kOffsets) {
        open.push_back(instruction->Input(offset));
      }
    } else if (instruction->Opcode() == OPCODE_loop &&
               instruction->is_signed()) {
      open.push_back(instruction->Input(kLoopCounter));
      open.push_back(instruction->Input(kLoopLimit));
    }
  }
  Values offsets;
  while (!open.empty()) {
    const Operand* const value = open.back();
    open.pop_back();
    const Instruction* const producer = value->producer();
    if (producer == nullptr || !offsets.insert(value).second) continue;
    if (IsBlockBoundary(producer)) {
      // A block gives what came into it or what it has made of that.
      const int place = FindOutputIndex(producer, value);
      open.push_back(producer->Input(place));
      open.push_back(OtherEnd(*producer).Input(place));
    } else if (WrapsAlike(*producer) || ComputesWithSign(*producer)) {
      open.insert(open.end(), producer->Inputs().begin(),
                  producer->Inputs().end());
    }
  }
  return offsets;
}

bool HidesSign(const Operand* value, int32_t width, Values* seen);

// Whether a reader of the value cannot tell if it has a sign: it reads no more
// bits than there are, or an offset. Blocks hand the value on.
bool HidesSign(const Operand* value, int32_t width, const Instruction& reader,
               Values* seen) {
  const bool is_access = IsImageAccess(&reader);
  const bool is_boundary = IsBlockBoundary(&reader);
  if (!is_access && !is_boundary) {
    return reader.IsArithmetic() && !reader.IsFloatingPoint() &&
           BitsRead(reader, value) <= width;
  }
  for (int i = 0; i < static_cast<int>(reader.Inputs().size()); ++i) {
    if (reader.Input(i) != value) continue;
    const bool is_hidden =
        is_access ? i == kOffsets[0] || i == kOffsets[1]
                  : (IsSignedBound(reader, i) && reader.width() <= width) ||
                        (i >= GetBlockImportIndex(&reader) &&
                         HidesSign(reader.Output(i), width, seen) &&
                         HidesSign(OtherEnd(reader).Output(i), width, seen));
    if (!is_hidden) return false;
  }
  return true;
}

bool HidesSign(const Operand* value, int32_t width, Values* seen) {
  if (!seen->insert(value).second) return true;
  const auto& readers = value->consumers();
  return std::all_of(readers.begin(), readers.end(),
                     [&](const Instruction* reader) {
                       return HidesSign(value, width, *reader, seen);
                     });
}

// Its inputs, with -1 for 65535: the same 16 bits. No pixel is that far away,
// but one may be 255 columns away.
std::vector<Operand*> SignNumbers(const Instruction& instruction) {
  const int32_t width = instruction.width();
  std::vector<Operand*> inputs = instruction.Inputs();
  for (int i = 0; i < instruction.GetNumDataInputs(); ++i) {
    const int64_t number = instruction.ReadConstantInputOr(i, 0);
    if (width < 16 || number >> (width - 1) != 1) continue;
    inputs[i] = instruction.program()->GetConstantOperand(
        number - (int64_t{1} << width));
  }
  return inputs;
}

// What the instruction would compute with more bits.
Bounds InferExactResult(Program* program, Instruction* instruction,
                        const std::vector<Operand*>& inputs) {
  const std::unique_ptr<Instruction> exact(
      Emitter(instruction, InstructionModifiers::Signed32())
          .Make(instruction->Opcode(), inputs));
  exact->AddOutput(CreateOperandLike(instruction->Output(0)));
  return InferBoundsOf(program, exact->Output(0));
}

// Whoever can tell the difference keeps the old value.
void AddSign(Instruction* instruction) {
  Operand* const value = instruction->Output(0);
  // A late number may get other upper bits with the sign.
  const bool has_late_number =
      std::any_of(instruction->Inputs().begin(), instruction->Inputs().end(),
                  HasSignOfReader);
  const int32_t width = has_late_number ? std::min(instruction->width(), 16)
                                        : instruction->width();
  Values seen;
  if (HidesSign(value, width, &seen)) {
    instruction->AddModifier(INSTRUCTION_MODIFIER_s);
    return;
  }
  Operand* const offset = CreateOperandLike(value);
  Instruction* const twin =
      Emitter(instruction).Make(instruction->Opcode(), instruction->Inputs());
  twin->AddModifier(INSTRUCTION_MODIFIER_s);
  twin->AddOutput(offset);
  instruction->program()->AttachInstruction(instruction, twin);
  ReplaceOperandIf(value, offset, [&](const Instruction* reader) {
    // Both ends of a block know what it takes in by the same name.
    return !IsImportedBy(reader, value) &&
           HidesSign(value, width, *reader, &seen);
  });
  // A loop that no longer ends at the old value may still compute with it.
  for (Operand* result : {value, offset}) ImportForAllConsumers(result);
}

}  // namespace

void SignOffsets(Program* program) {
  // Other passes do so when images have their regions already.
  const std::vector<Instruction*> instructions(program->instructions().begin(),
                                               program->instructions().end());
  for (Instruction* instruction : instructions) {
    if (GivesItsInput(*instruction)) {
      ReplaceBy(instruction, OPCODE_mov, {instruction->Input(0)});
    }
  }
  const Values offsets = FindOffsets(*program);
  if (offsets.empty()) return;
  // What is known of values that get a sign was found without it.
  program->inferred_values().ClearBounds();
  for (Instruction* instruction : program->instructions()) {
    if (!WrapsAlike(*instruction) ||
        offsets.count(instruction->Output(0)) == 0) {
      continue;
    }
    const int32_t width = instruction->width();
    const std::vector<Operand*> inputs = SignNumbers(*instruction);
    const bool needs_sign =
        !instruction->is_signed() &&
        !InferExactResult(program, instruction, instruction->Inputs())
             .IsWithin(Bounds::ForBitWidth(width - 1, /*is_signed=*/false)) &&
        InferExactResult(program, instruction, inputs)
            .IsWithin(Bounds::ForBitWidth(width, /*is_signed=*/true));
    if (!needs_sign && !instruction->is_signed()) continue;
    for (size_t i = 0; i < inputs.size(); ++i) {
      SetInput(instruction, static_cast<int>(i), inputs[i]);
    }
    if (needs_sign) AddSign(instruction);
  }
}

}  // namespace korvane::translation
