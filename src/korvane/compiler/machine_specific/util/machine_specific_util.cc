/*
 * Answers how instructions fit into the words of the machine, and builds reads of far neighbours.
 * Some functions find the one operand that a word has room for, others say which lanes an
 * instruction takes or pack small numbers into 16 bits. CreateNeighborReads splits a distance into
 * steps, which EncodeNeighbour encodes by means of SetBitField. Numbers that do not fit their
 * field fail a CHECK there.
 */
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"

#include <cstdlib>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {
namespace {

constexpr int kDistanceBits = 4;
constexpr int kExtentBits = 5;

// The lanes of a word.
enum Resource : int {
  kScalarLane = 1 << 0,
  kMathLane = 1 << 1,
  kSecondMathLane = 1 << 2,
  kWideOperands = 1 << 3,
  kMemoryLane = 1 << 4,
};

// The step from one register of a vector to the next has no place in a word.
int GetStrideInput(Opcode opcode) {
  switch (opcode) {
    case OPCODE_vldu:
      return 1;
    case OPCODE_vlddm:
    case OPCODE_vldpm:
    case OPCODE_vstpm:
      return 3;
    default:
      return -1;
  }
}

// The last of the inputs for which there is only one place. They must be equal.
template <typename Predicate>
Operand* FindOnlyInput(const Instruction* instruction, const char* kind,
                       Predicate predicate) {
  Operand* found = nullptr;
  const int stride = GetStrideInput(instruction->Opcode());
  for (int i = 0; i < instruction->GetNumDataInputs(); ++i) {
    Operand* const input = instruction->Input(i);
    // The stride may be a constant beside another one, such as the 1 in vldu t1 <- t0, 1, and does
    // not count.
    if (i == stride || !predicate(input)) continue;
    // Equal operands share the place: 5 twice is one immediate, 5 and 6 fail.
    CHECK(found == nullptr ||
          AreOperandsEqual(instruction->program(), found, input) ||
          AreConstantsEqual(instruction->program(), found, input))
        << "Multiple " << kind << " operands in " << *instruction;
    found = input;
  }
  return found;
}

int32_t EncodeNeighbour(int32_t axis, int32_t distance, int32_t edge_mask) {
  uint16_t word = 0;
  // A negative distance keeps its low four bits: -3 becomes 13. With axis 1 and no edges the word
  // is 13 + 256 = 269.
  SetBitField(&word, 0, kDistanceBits, distance & ((1 << kDistanceBits) - 1));
  SetBitField(&word, 4, 4, edge_mask & 15);
  SetBitField(&word, 8, 1, axis);
  SetBitField(&word, 9, 1, edge_mask >> 4 & 1);
  return word;
}

}  // namespace

bool IsImmediateOperand(const Operand* operand) {
  return operand->IsSymbol() ||
         operand->ConstantType() == OPERAND_CONSTANT_Constant ||
         IsPatch(operand);
}

bool IsScalarRegisterOperand(const Operand* operand) {
  return operand->IsRegister() && operand->IsScalar() &&
         operand->RegisterType() != OPERAND_REGISTER_Bypass;
}

bool IsPatch(const Operand* operand) {
  return operand->Type() == OPERAND_TYPE_PLACEHOLDER;
}

bool SelectsAllLanes(const Instruction& access, int mask_input,
                     int32_t lane_group_size) {
  // 64 bits leave room for groups of 32 lanes. For 4 lanes this is 15, and a mask of 31 selects
  // them all as well.
  const int64_t all_lanes = (int64_t{1} << lane_group_size) - 1;
  return access.HasConstantInput(mask_input) &&
         (access.ReadConstantInput(mask_input) & all_lanes) == all_lanes;
}

Operand* GetBroadcastOperand(const Instruction* instruction) {
  if (instruction->IsScalar() || (instruction->Meta() & META_HIGH_LEVEL) != 0)
    return nullptr;
  // A scalar register and an immediate compete for one place here: both in one instruction fail
  // the CHECK unless they are equal.
  return FindOnlyInput(instruction, "broadcast", [](const Operand* input) {
    return IsScalarRegisterOperand(input) || IsImmediateOperand(input);
  });
}

Operand* GetImmediateOperand(const Instruction* instruction) {
  return FindOnlyInput(instruction, "immediate", IsImmediateOperand);
}

bool HasNamedPredicateInput(const Instruction* instruction, bool relaxed) {
  const Opcode opcode = instruction->Opcode();
  CHECK(opcode != OPCODE_BUNDLED && opcode != OPCODE_FUSED)
      << "not implemented for " << *instruction;
  return !relaxed && (opcode == OPCODE_sel || opcode == OPCODE_satu);
}

bool FusedHasNamedPredicateInput(const Instruction* fused) {
  CHECK(fused->Opcode() == OPCODE_FUSED && !fused->Children().empty())
      << *fused;
  // The first part answers for the whole, so there has to be one.
  return HasNamedPredicateInput(fused->Children().front());
}

bool HasNamedPredicateOutput(const Instruction* instruction, bool relaxed) {
  if (relaxed || !(instruction->HasModifier(INSTRUCTION_MODIFIER_co) ||
                   instruction->HasModifier(INSTRUCTION_MODIFIER_ov))) {
    return false;
  }
  CHECK_GE(instruction->Outputs().size(), 2u) << *instruction;
  CHECK(instruction->Output(1)->IsPredicate()) << *instruction;
  return true;
}

void ReplaceInputInParts(Instruction* instruction, Operand* old_operand,
                         Operand* new_operand) {
  ReplaceInput(instruction, old_operand, new_operand);
  // The parts have inputs of their own, which would otherwise still name the old operand.
  for (Instruction* const part : instruction->Children()) {
    ReplaceInputInParts(part, old_operand, new_operand);
  }
}

// Gives a set of bits from Resource. Opcodes named here are decided before the meta bits are
// looked at, so that FUSED takes no second math lane even if it multiplies.
int GetSlotResources(const Instruction* instruction) {
  constexpr int kMath = kScalarLane | kMathLane;
  constexpr int kWide = kMath | kSecondMathLane | kWideOperands;
  const uint32_t meta = instruction->Meta();
  switch (instruction->Opcode()) {
    case OPCODE_FUSED:
    case OPCODE_madnn:
    case OPCODE_msubnn:
      return kMath | kWideOperands;
    case OPCODE_BUNDLED:
      return kWide;
    // These write memory, or read it in other lanes. Two of them become stp or
    // stpm.
    case OPCODE_stp:
    case OPCODE_stpm:
    case OPCODE_vstpm:
    case OPCODE_stdm:
    case OPCODE_rdnx:
    case OPCODE_rdny:
    case OPCODE_quadrant:
      return kMemoryLane | kSecondMathLane;
    case OPCODE_mmov:
      // From a scalar to lanes, this takes the second math lane too; other mmovs go on to the
      // rules below.
      if (instruction->Input(0)->IsScalar() &&
          !instruction->Output(0)->IsScalar()) {
        return kMemoryLane | kSecondMathLane;
      }
      break;
    default:
      break;
  }
  if ((meta & (META_MULTIPLY | META_WIDE)) != 0) return kWide;
  return instruction->IsMemoryAccess() ? kMemoryLane : kMath;
}

void SetBitField(uint16_t* word, int32_t offset, int32_t length,
                 int64_t value) {
  CHECK_GE(value, 0);
  CHECK_LT(value, int64_t{1} << length);
  CHECK_LE(offset + length, 16);
  // Length 4 at offset 4 gives 0xF0. These bits are cleared first, so that a field can be written
  // again.
  const int32_t mask = ((1 << length) - 1) << offset;
  *word = static_cast<uint16_t>((*word & ~mask) | (value << offset));
}

// Only the differences are kept, from 0 to 31: (2, 3) to (5, 10) gives 3 + 7 * 32 = 227, from
// which UnpackXYExtent gets 3 and 7.
int32_t PackXYExtent(int32_t x0, int32_t y0, int32_t x1, int32_t y1) {
  uint16_t word = 0;
  SetBitField(&word, 0, kExtentBits, x1 - x0);
  SetBitField(&word, kExtentBits, kExtentBits, y1 - y0);
  return word;
}

std::pair<int32_t, int32_t> UnpackXYExtent(int32_t extent) {
  constexpr int32_t kMask = (1 << kExtentBits) - 1;
  return {extent & kMask, extent >> kExtentBits & kMask};
}

int32_t RingLength(
    const common::hardware::StencilProcessorDescription& processor,
    int32_t axis, bool has_halo) {
  const int32_t lanes =
      axis == 0 ? processor.simd_width : processor.simd_height;
  const int32_t halo = axis == 0 ? processor.halo_width : processor.halo_height;
  return lanes + (has_halo ? halo : 0);
}

// On a ring of 16, 13 steps one way are 3 the other, so 13 becomes -3, and -13 becomes 3. Exactly
// half, 8 or -8, keeps its direction.
int32_t ShorterWay(int32_t distance, int32_t ring_length) {
  distance %= ring_length;
  if (distance > ring_length / 2) return distance - ring_length;
  return distance < -ring_length / 2 ? distance + ring_length : distance;
}

std::vector<Instruction*> CreateNeighborReads(
    const common::hardware::StencilProcessorDescription& processor,
    const Instruction* instruction, const NeighbourRead& read) {
  // At most 7, as four bits hold -8 to 7. With zero the loop below would not come to an end.
  const int32_t farthest =
      read.axis != 0 ? processor.max_shift_y : processor.max_shift_x;
  // Distances are signed.
  CHECK(farthest > 0 && farthest < 1 << (kDistanceBits - 1)) << farthest;

  std::vector<Instruction*> reads;
  const auto add = [&](Operand* source, int32_t distance, int32_t edge_mask) {
    Instruction* const next = CreateInstruction(instruction, OPCODE_rdnxyi);
    next->set_modifiers(instruction->modifiers());
    next->AddInput(source);
    next->AddInput(
        CreateConstantOperand(OPERAND_CONSTANT_MemImm,
                              EncodeNeighbour(read.axis, distance, edge_mask)));
    reads.push_back(next);
    return next;
  };

  // Only its register type is used, for the values between the steps.
  const Operand* const like =
      read.result != nullptr ? read.result : instruction->Output(0);
  const int32_t step = read.distance < 0 ? -farthest : farthest;
  int32_t distance = read.distance;
  Operand* source = read.source;
  // A distance of 7 with at most 3 in a step gives 3, 3 and 1; -7 gives the same with minus signs.
  // Each read takes the result of the one before.
  for (; std::abs(distance) > farthest; distance -= step) {
    Instruction* const next = add(source, step, 0);
    source = CreateOperand(like->RegisterType());
    next->AddOutput(source);
  }
  // Edges and fallback belong to the last read alone, which also comes for distance 0. Without
  // read.result it is returned with no output.
  Instruction* const last = add(source, distance, read.edge_mask);
  if (read.fallback != nullptr) last->AddInput(read.fallback);
  if (read.result != nullptr) last->AddOutput(read.result);
  return reads;
}

}  // namespace korvane::translation
