/*
 * Rewrites operands so that they fit into the fields of an instruction word. A first visit gives
 * lanes their own copies of scalar predicates; it has to be complete before the second one, as the
 * copies can have too many numbers and scalars themselves. The second visit fills the memory
 * fields, then simplifies numbers, and at last copies to registers what still competes for the one
 * broadcast. Zeros must be known by then, since they take no part in that competition.
 */
#include "korvane/compiler/machine_specific/lower_immediates.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Lanes cannot read scalar predicates. Computes the same one for them.
void ComputePredicateForLanes(Instruction* instruction) {
  if ((instruction->Meta() & META_PREDICATE) == 0) return;
  Operand* const scalar = instruction->Output(0);
  if (scalar->RegisterType() != OPERAND_REGISTER_ScalarPredicate) return;
  // A copy, because ReplaceInput changes the consumers during the loop.
  const std::vector<Instruction*> readers(scalar->consumers().begin(),
                                          scalar->consumers().end());
  Operand* for_lanes = nullptr;
  for (Instruction* const reader : readers) {
    if (reader->IsScalar()) continue;
    // The first reader in the lanes causes the clone, and later ones share it. Scalar readers keep
    // the original.
    if (for_lanes == nullptr) {
      Instruction* const clone = CloneInstruction(instruction);
      for_lanes = CreatePredicateOperand();
      SetOutput(clone, 0, for_lanes);
      instruction->program()->AttachInstruction(instruction, clone);
    }
    ReplaceInput(reader, scalar, for_lanes);
    ImportForConsumer(for_lanes, reader);
  }
  // Nothing is left to read the original if all its readers were in the lanes.
  if (scalar->consumers().empty()) RemoveInstruction(instruction);
}

void ReadHaloFromRegister(Instruction* makehalo) {
  constexpr int kHalo = 1;
  Operand* const halo = makehalo->Input(kHalo);
  if (!halo->IsScalar()) return;
  // Numbers and scalars go through a shift register; a halo that is not scalar stays as it is.
  SetInput(makehalo, kHalo, EmitMove(makehalo, halo, CreateShiftOperand()));
}

// Builds the new instruction from the chosen inputs of the old one, in the given order. For ldpm
// t0 <- t1, 31, 9 the list {2} keeps only the address 9.
Instruction* Replace(Instruction* access, Opcode opcode,
                     std::initializer_list<int> inputs) {
  std::vector<Operand*> operands;
  for (const int input : inputs) operands.push_back(access->Input(input));
  return ReplaceBy(access, opcode, operands);
}

// The field for numbers already has the lanes. Accesses that complete each
// other share the address.
void ReadAddressFromRegister(Instruction* access, int input) {
  Operand* const address = access->Input(input);
  if (!IsPatch(address)) return;
  // Collected before the move is emitted: the move reads the address, too, and must not be made to
  // read its own result.
  const std::vector<Instruction*> accesses(address->consumers().begin(),
                                           address->consumers().end());
  Operand* const place = EmitMove(access, address, CreateTempOperand());
  for (Instruction* other : accesses) ReplaceInput(other, address, place);
}

void UseMemoryField(Instruction* access, int input) {
  // Registers stay where they are.
  if (!access->HasConstantInput(input)) return;
  SetInput(access, input,
           CreateConstantOperand(OPERAND_CONSTANT_MemImm,
                                 access->ReadConstantInput(input)));
}

// The number that the instruction finds in 16 bits. A pair has a sign if one of
// its operations has.
int64_t ReadAs16Bits(const Instruction& instruction, int64_t value) {
  const auto& parts = instruction.Children();
  const bool is_signed =
      ReadsSign(instruction) ||
      std::any_of(parts.begin(), parts.end(),
                  [](const Instruction* part) { return ReadsSign(*part); });
  // 65529 is -7 with a sign, and -7 is 65529 without one. Higher bits are dropped: 70000 becomes
  // 4464.
  return base::ExtendBits(value, 16, is_signed);
}

// Zeros, and numbers as the instruction reads them.
void SimplifyNumbers(Instruction* instruction) {
  for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
    const Operand* const input = instruction->Input(i);
    if (!input->IsData() || !IsImmediateOperand(input) ||
        !input->IsConstant()) {
      continue;
    }
    const int64_t value = instruction->ReadConstantInput(i);
    // Block boundaries keep their numbers whole; only a true 0 changes there.
    const int64_t number = IsBlockBoundary(instruction)
                               ? value
                               : ReadAs16Bits(*instruction, value);
    // Tested after the cut to 16 bits, so that -2162688, which is -33 * 65536, costs nothing
    // either.
    if (number == 0) {
      SetInput(instruction, i, CreateConstantOperand(OPERAND_CONSTANT_Zero));
    } else if (number != value) {
      SetInput(instruction, i, CreateNumber(number));
    }
  }
}

// The first one stays, and what has the same value.
void KeepOneBroadcast(Instruction* instruction) {
  const Program* const program = instruction->program();
  Operand* kept = nullptr;
  for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
    Operand* const input = instruction->Input(i);
    // Numbers compete in every instruction, scalar registers only where lanes read them.
    if (!IsImmediateOperand(input) &&
        (instruction->IsScalar() || !IsScalarRegisterOperand(input))) {
      continue;
    }
    if (kept == nullptr) {
      // Of 5 and 6 the 6 goes to a register, while 5 and 5 can share the field. A scalar register
      // in front displaces a number behind it in the same way.
      kept = input;
    } else if (input != kept && !AreConstantsEqual(program, kept, input)) {
      CopyInputToRegister(instruction, i);
    }
  }
}

}  // namespace

void LowerImmediates::Translate() {
  VisitInstructions(ComputePredicateForLanes);
  VisitInstructions([this](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_makehalo) {
      ReadHaloFromRegister(instruction);
    }
    // The access may have been replaced, so the steps below must go on with what is returned.
    instruction = LowerMemoryAccess(instruction);
    SimplifyNumbers(instruction);
    if (!IsBlockBoundary(instruction) &&
        (instruction->Meta() & META_HIGH_LEVEL) == 0) {
      KeepOneBroadcast(instruction);
    }
  });
}

Instruction* LowerImmediates::LowerMemoryAccess(Instruction* access) const {
  // The mask is input 1 of loads and input 0 of stores.
  const auto is_for_all_lanes = [&](int mask_input) {
    return SelectsAllLanes(*access, mask_input, lane_group_size_);
  };
  switch (access->Opcode()) {
    case OPCODE_ldpm:
    case OPCODE_lddm:
      // With some lanes only, the mask takes the memory field. With all of them the mask and input
      // 0 are not needed, and the address moves up to input 0.
      if (!is_for_all_lanes(1)) {
        UseMemoryField(access, 1);
        return access;
      }
      access = Replace(
          access, access->Opcode() == OPCODE_ldpm ? OPCODE_ldp : OPCODE_ldd,
          {2});
      UseMemoryField(access, 0);
      return access;
    case OPCODE_vldpm:
    case OPCODE_vlddm:
      if (!is_for_all_lanes(1)) ReadAddressFromRegister(access, 2);
      UseMemoryField(access, 1);
      return access;
    case OPCODE_vstpm:
      // Here the address gets the memory field, not the mask as in the loads above. A patch has to
      // go to its register first.
      if (!is_for_all_lanes(0)) ReadAddressFromRegister(access, 1);
      UseMemoryField(access, 1);
      return access;
    case OPCODE_stpm:
      if (!is_for_all_lanes(0)) {
        UseMemoryField(access, 0);
        return access;
      }
      // Each step may allow the next: stpm 15, 9 <- t1 becomes stp with 9 and t1, then stia, and
      // at last the 9 goes to the memory field.
      access = Replace(access, OPCODE_stp, {1, 2});
      [[fallthrough]];
    case OPCODE_stp:
      // An address in a register needs stp.
      if (!access->HasConstantInput(0)) return access;
      access = Replace(access, OPCODE_stia, {0, 1});
      [[fallthrough]];
    case OPCODE_ldp:
      UseMemoryField(access, 0);
      return access;
    default:
      return access;
  }
}

}  // namespace korvane::translation
