/*
 * Replaces slots of instruction words that name memory registers by loads and stores with numeric
 * addresses. Translate checks the capacity, then lowers vector accesses in one walk over the
 * program and moves in a second. For a vector access a new opcode is not enough: PatchAddress must
 * add the vector's address to a patch, which stands in the access itself or in an earlier
 * computation that it finds through the producers of operands. The map patched_ carries what was
 * added from one access to the next, so that a shared computation is changed once.
 */
#include "korvane/compiler/machine_specific/lower_memory_move.h"

#include <list>
#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/machine_specific/make_patchable.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

Operand* MemoryNumber(int64_t value) {
  return CreateConstantOperand(OPERAND_CONSTANT_MemImm, value);
}

// In a slot of a word, so that the word stays the one that its results know.
Instruction* CreateSlot(const Instruction* old_slot, Opcode opcode,
                        const std::vector<Operand*>& inputs) {
  Instruction* const slot = CreateInstruction(old_slot, opcode);
  slot->HandOverLinks();
  slot->set_modifiers(old_slot->modifiers());
  for (Operand* input : inputs) slot->AddInput(input);
  return slot;
}

// For loads. Stores get no outputs, since the memory register that they wrote has become an
// address among the inputs.
Instruction* WithOutputsOf(const Instruction* old_slot, Instruction* slot) {
  for (Operand* output : old_slot->Outputs()) slot->AddOutput(output);
  return slot;
}

// The registers must follow each other in memory as the stride says.
void CheckIsVector(const Instruction& instruction,
                   const std::vector<Operand*>& operands, size_t first,
                   int64_t stride) {
  const Operand& base = *operands.at(first);
  // The vector ends at the first operand that is not data. Null elements are skipped but keep
  // their place: with stride 1 and sheet4 first, the element at offset 2 must be sheet6 whatever
  // stands between.
  for (size_t i = first; i < operands.size() && operands[i]->IsData(); ++i) {
    const Operand& element = *operands[i];
    if (IsNull(&element)) continue;
    CHECK_EQ(element.RegisterType(), base.RegisterType()) << instruction;
    CHECK_EQ(element.Index(),
             base.Index() + static_cast<int64_t>(i - first) * stride)
        << instruction;
  }
}

// What computes a value: a slot of a word, and if that is a pair, its part.
struct Computation {
  Instruction* slot = nullptr;
  Instruction* part = nullptr;
};

Computation FindComputation(const Operand* value) {
  // An empty result makes PatchAddress stop with an error, as there is no computation to follow.
  if (value->producer() == nullptr) return {};
  Instruction* const slot = FindVliwSlotInstruction(value);
  switch (slot->Opcode()) {
    case OPCODE_BUNDLED:
      return {slot, FindBundleSlotInstruction(slot, value)};
    case OPCODE_FUSED:
      // The last instruction of a fused slot stands for its result.
      return {slot, slot->Children().back()};
    default:
      return {slot, slot};
  }
}

}  // namespace

void LowerMemoryMove::Translate() {
  CHECK_EQ(program_->Type(), PROGRAM_PISA);
  // This has to come first: afterwards the registers are plain numbers, and an index beyond the
  // sheets would look like the address of a spilled value.
  CheckCapacity();
  const auto replace_slots = [this](auto lower) {
    VisitInstructions([this, lower](Instruction* word) {
      // A copy, because ReplaceChild changes the word's own list during the loop.
      const std::list<Instruction*> slots = word->Children();
      for (Instruction* const slot : slots) {
        Instruction* const replacement = (this->*lower)(slot);
        if (replacement != nullptr) word->ReplaceChild(slot, replacement);
      }
    });
  };
  // First what looks for the computation of a place: that may have come through
  // memory, too.
  replace_slots(&LowerMemoryMove::LowerVectorAccess);
  replace_slots(&LowerMemoryMove::LowerMove);
}

void LowerMemoryMove::CheckCapacity() const {
  const auto check = [this](const Instruction& word,
                            const std::vector<Operand*>& operands) {
    for (const Operand* const operand : operands) {
      if (operand->RegisterType() == OPERAND_REGISTER_Sheet) {
        CHECK_LT(operand->Index(), sheet_entries_) << word;
      } else if (operand->RegisterType() == OPERAND_REGISTER_Spill) {
        // Spilled values are compared by address rather than index, since they share the memory
        // with the sheets before them.
        CHECK_LT(AddressOf(operand), processor_.private_memory_entries) << word;
      }
    }
  };
  for (const Instruction* const word : program_->instructions()) {
    check(*word, word->Inputs());
    check(*word, word->Outputs());
  }
}

int64_t LowerMemoryMove::AddressOf(const Operand* operand) const {
  const bool is_behind_sheets =
      operand->RegisterType() == OPERAND_REGISTER_Spill;
  // With 64 entries for sheets, spill3 lies at 67 and sheet3 at 3. Scalar spill registers are of
  // another type and keep their index, so sspill3 is at 3.
  return operand->Index() + (is_behind_sheets ? sheet_entries_ : 0);
}

Instruction* LowerMemoryMove::LowerVectorAccess(Instruction* access) {
  switch (access->Opcode()) {
    case OPCODE_vlddm:
    case OPCODE_vldpm:
      return LowerVectorLoad(access);
    case OPCODE_vstpm:
      return LowerVectorStore(access);
    case OPCODE_vldu:
      return LowerScalarVectorLoad(access);
    default:
      return nullptr;
  }
}

Instruction* LowerMemoryMove::LowerMove(Instruction* move) {
  if (move->Opcode() != OPCODE_mov && move->Opcode() != OPCODE_mmov) {
    return nullptr;
  }
  Operand* const value = move->Input(0);
  const Operand* const target = move->Output(0);
  // Must come before the test for mov below, as either opcode can write these registers. With a
  // register base of 1024, shg33 becomes 1057.
  if (target->RegisterType() == OPERAND_REGISTER_SheetGenerator) {
    return CreateSlot(
        move, OPCODE_stu,
        {MemoryNumber(target->Index() + processor_.transaction_register_base),
         value});
  }
  if (move->Opcode() == OPCODE_mov) return nullptr;
  // The target decides first. A value that is in memory as well would end up as an input of the
  // store, so LowerMemoryCopy has to split such moves beforehand.
  if (IsInMemory(target)) {
    if (move->IsScalar()) {
      return CreateSlot(move, OPCODE_stu,
                        {CreateNumber(AddressOf(target)), value});
    }
    // A scalar comes by the broadcast register.
    const bool is_vector = !value->IsScalar() || move->IsConstantInt(0, 0);
    // The constant 0 is stored like a value of the lanes and needs no broadcast register.
    return CreateSlot(move, is_vector ? OPCODE_stia : OPCODE_stp,
                      {MemoryNumber(AddressOf(target)), value});
  }
  if (!IsInMemory(value)) return nullptr;
  return WithOutputsOf(
      move, CreateSlot(move, move->IsScalar() ? OPCODE_ldu : OPCODE_ldp,
                       {MemoryNumber(AddressOf(value))}));
}

Instruction* LowerMemoryMove::LowerVectorLoad(Instruction* load) {
  constexpr int kFirstElement = 4;
  const bool is_shared = load->Opcode() == OPCODE_vlddm;
  CheckIsVector(*load, load->Inputs(), kFirstElement,
                load->ReadConstantInput(3));
  // With eight lanes in a group, the mask 255 selects them all. Then the shorter opcodes do, and
  // both the mask and the input before it are dropped.
  const bool is_full = SelectsAllLanes(*load, 1, processor_.lane_group_size());
  std::vector<Operand*> inputs;
  if (!is_full) {
    inputs = {load->Input(0), MemoryNumber(load->ReadConstantInput(1))};
  }
  // The place is the last input in either form, at index 0 or 2, and PatchAddress below relies on
  // that.
  inputs.push_back(load->Input(2));
  // For shared memory the address is multiplied by the size of the group: spill3 at 67 becomes 67
  // * 8 = 536 with eight lanes.
  const Opcode opcode = is_shared ? (is_full ? OPCODE_ldd : OPCODE_lddm)
                                  : (is_full ? OPCODE_ldp : OPCODE_ldpm);
  Instruction* const result =
      WithOutputsOf(load, CreateSlot(load, opcode, inputs));
  // Lanes of a group count each other's entries, too.
  PatchAddress(result, static_cast<int>(inputs.size()) - 1,
               AddressOf(load->Input(kFirstElement)) *
                   (is_shared ? processor_.lane_group_size() : 1));
  return result;
}

Instruction* LowerMemoryMove::LowerVectorStore(Instruction* store) {
  CheckIsVector(*store, store->Outputs(), 0, store->ReadConstantInput(3));
  Operand* const address = store->Input(1);
  Operand* const value = store->Input(2);
  const bool is_full = SelectsAllLanes(*store, 0, processor_.lane_group_size());
  // A patch counts as known because PatchAddress turns it into a number below. Any other place is
  // computed at run time, and a full store then takes stp instead of stia.
  const bool is_known = IsPatch(address) || address->IsConstant();
  Instruction* const result =
      is_full ? CreateSlot(store, is_known ? OPCODE_stia : OPCODE_stp,
                           {address, value})
              : CreateSlot(store, OPCODE_stpm,
                           {MemoryNumber(store->ReadConstantInput(0)), address,
                            value});
  PatchAddress(result, is_full ? 0 : 1, AddressOf(store->Output(0)));
  return result;
}

Instruction* LowerMemoryMove::LowerScalarVectorLoad(Instruction* load) {
  constexpr int kFirstElement = 2;
  CheckIsVector(*load, load->Inputs(), kFirstElement,
                load->ReadConstantInput(1));
  // A single data output takes ldu, several take ldw; either way the address of the first element
  // is enough, as the elements follow each other.
  Instruction* const result = WithOutputsOf(
      load,
      CreateSlot(load, load->GetNumDataOutputs() == 1 ? OPCODE_ldu : OPCODE_ldw,
                 {load->Input(0)}));
  PatchAddress(result, 0, AddressOf(load->Input(kFirstElement)));
  return result;
}

void LowerMemoryMove::PatchAddress(Instruction* access, int input,
                                   int64_t address) {
  Operand* const place = access->Input(input);
  // The simple case: the access holds the patch itself. A patch of 2 and a vector that starts at
  // spill0, address 64, give 66.
  if (IsPatch(place)) {
    SetInput(access, input, MemoryNumber(place->Index() + address));
    return;
  }
  // Others on the way from the patch only pass its result on.
  Computation computation = FindComputation(place);
  while (true) {
    CHECK(computation.part != nullptr) << "Nothing computes " << *place;
    const Instruction& part = *computation.part;
    // A patched computation holds a plain number and no longer a patch, so it has to be recognized
    // by its id. Another access may share it only with the same address: one for sheet4 can't
    // serve sheet6.
    if (const auto found = patched_.find(part.id()); found != patched_.end()) {
      CHECK_EQ(found->second, address) << part;
      return;
    }
    // Neighbour reads pass on their first input. For the rest GetPatchInput names the input to
    // follow, and a negative answer means that the way ends without a patch.
    const int next = IsNeighbourRead(&part) ? 0 : GetPatchInput(part);
    CHECK_GE(next, 0) << part;
    Operand* const operand = part.Input(next);
    if (IsPatch(operand)) {
      patched_[part.id()] = address;
      // The sum must stay a 16-bit number of the instruction's sign. A patch of -8 and the address
      // 4 give -4 if it is signed and 65532 if not.
      ReplaceInputInParts(
          computation.slot, operand,
          CreateNumber(base::ExtendBits(operand->Index() + address, 16,
                                        part.is_signed())));
      return;
    }
    // Moves to and from memory are still in the program at this point, so the way also leads
    // through a place that was spilled.
    computation = FindComputation(operand);
  }
}

}  // namespace korvane::translation
