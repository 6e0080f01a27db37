/*
 * Replaces integer accesses to 32-bit buffers by pairs of 16-bit accesses, and gives the buffers
 * twice as many elements of half the width. Element i becomes elements 2 * i, the low half, and 2
 * * i + 1. Around the parts, values stay whole: an unpack splits what is stored, and a pack joins
 * what is loaded. A transfer leaves the halves of its operands in halves_, by the ids of the whole
 * ones, and the stall that waits for it is split with their help, so the transfer has to be
 * visited first.
 */
#include "korvane/compiler/machine_specific/emulate_32bit_io.h"

#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

constexpr int32_t kHalfWidth = 16;
constexpr char kOption[] = "__option_emulate_32bit_io";

// Without operands.
Instruction* CreatePart(const Instruction* whole) {
  Instruction* const part = CreateInstruction(whole, whole->Opcode());
  part->set_modifiers(WithWidth(whole->modifiers(), kHalfWidth));
  return part;
}

// Address 5 becomes 10 with offset 0 and 11 with offset 1.
Operand* ScaledAddress(Instruction* access, int address, int64_t offset) {
  return CreateAddressCalculation(access, access->Input(address), 2, offset,
                                  {kHalfWidth});
}

// What lies in memory stays there: loads bring sheets nowhere else.
Operand* CreateHalf(const Operand* value) {
  return value->IsRegister() ? CreateOperand(value->RegisterType())
                             : CreateTempOperand();
}

// Returns the low half first. The sign comes from the instruction that the unpack is made for, not
// from the value.
std::array<Operand*, 2> Unpack(Operand* value, Instruction* before) {
  Instruction* const unpack =
      Emitter(before, before->is_signed() ? InstructionModifiers::Signed16()
                                          : InstructionModifiers::Unsigned16())
          .EmitInto(CreateHalf(value), OPCODE_unpack, {value});
  unpack->AddOutput(CreateHalf(value));
  return {unpack->Output(0), unpack->Output(1)};
}

void Widen(ProgramBuffer* buffer) {
  // Several accesses can share a buffer, and each one asks for this. Without the check, the second
  // would double the range and the size again.
  if (buffer->element_width == kHalfWidth) return;
  buffer->element_width = kHalfWidth;
  buffer->element = WithWidth(buffer->element, kHalfWidth);
  // The last element has an upper half too, hence the 1: a range from 1 to 2 becomes 2 to 5.
  buffer->min_z = 2 * buffer->min_z;
  buffer->max_z = 2 * buffer->max_z + 1;
  if (!buffer->IsStreamed() && buffer->size > 0) buffer->size *= 2;
}

// Links them. Who waits for the whole waits for both parts.
void LinkParts(Instruction* whole, const std::array<Instruction*, 2>& parts) {
  Program* const program = whole->program();
  for (Instruction* const part : parts) {
    CopyDependencyInputs(whole, part, /*filter=*/false);
    program->InsertInstruction(whole, part);
  }
  // Dependencies come behind the data among the outputs, so this is the index of the first one. If
  // there is none, nobody waits and no memdep is needed.
  const int first = whole->GetNumDataOutputs();
  if (first == static_cast<int>(whole->Outputs().size())) return;
  // Has to be read before the outputs move to the memdep.
  const DependencyType type = whole->Output(first)->DependencyType();
  Instruction* const memdep = InsertMemdep(whole);
  MoveDependencyOutputs(whole, memdep);
  for (Instruction* const part : parts) AddDependency(type, part, memdep);
}

// Of the registers of a transfer, which part has a half. Sheets come one after
// the other, but the two halves of an element of a vector are neighbours.
class Partition {
 public:
  Partition(bool is_vector, int count)
      : is_vector_(is_vector), elements_((count + 1) / 2) {}

  // For a vector of 4, elements_ is 2: elements 0 and 1 go to the first part with both their
  // halves, 2 and 3 to the second. Of 3 elements, the first part takes 2. With sheets, the first
  // part gets all low halves and the second all upper ones.
  int PartOf(int element, int half) const {
    return is_vector_ ? element / elements_ : half;
  }
  // How far behind the first part the second one begins.
  int64_t Distance() const { return is_vector_ ? 2 * elements_ : 1; }

 private:
  const bool is_vector_;
  const int elements_;  // In each part of a vector.
};

}  // namespace

void Emulate32bitIO::Translate() {
  program_->SetOption(kOption);
  VisitInstructions([this](Instruction* i) {
    // Comes before the check of the width, because what counts for a stall is whether its transfer
    // was split.
    if (i->Opcode() == OPCODE_stall && halves_.count(i->Input(0)->id()) != 0) {
      return SplitStall(i);
    }
    if (i->width() != 2 * kHalfWidth || i->IsFloatingPoint()) return;
    switch (i->Opcode()) {
      case OPCODE_load:
      case OPCODE_ldc:
      case OPCODE_lut:
        return SplitLoad(i, 1);
      case OPCODE_input:
        return SplitLoad(i, 9);
      case OPCODE_store:
        return SplitStore(i, 1, 2);
      case OPCODE_output:
        return SplitStore(i, 9, 10);
      case OPCODE_ldvec:
      case OPCODE_ldsheet:
      case OPCODE_stsheet:
        return SplitTransfer(i);
      default:
        return;
    }
  });
}

void Emulate32bitIO::WidenBuffers(const Instruction* access) {
  if (!HasDynamicBufferId(access)) {
    return Widen(&program_->GetBuffer(access->ReadConstantInput(0)));
  }
  // The access may reach any of the candidates, and its scaled address must be right for whichever
  // it is.
  for (ProgramBuffer* buffer : GetCandidateBuffers(access)) Widen(buffer);
}

void Emulate32bitIO::SplitLoad(Instruction* load, int address) {
  WidenBuffers(load);
  std::vector<Operand*> halves;
  Parts parts;
  for (int half = 0; half < 2; ++half) {
    Instruction* const part = parts[half] = CreatePart(load);
    for (int i = 0; i < load->GetNumDataInputs(); ++i) {
      part->AddInput(i == address ? ScaledAddress(load, address, half)
                                  : load->Input(i));
    }
    part->AddOutput(CreateHalf(load->Output(0)));
    halves.push_back(part->Output(0));
  }
  LinkParts(load, parts);
  // The pack takes the place of the load, so readers of the result still find a whole number.
  ReplaceBy(load, OPCODE_pack, halves);
}

void Emulate32bitIO::SplitStore(Instruction* store, int address, int data) {
  WidenBuffers(store);
  // An unpack needs a number to split. The input is replaced in the store, so it must be read
  // again afterwards.
  if (store->Input(data)->IsPredicate()) UsePredicateAsNumber(store, data);
  const Halves halves = Unpack(store->Input(data), store);
  Parts parts;
  for (int half = 0; half < 2; ++half) {
    parts[half] = CreatePart(store);
    for (int i = 0; i < store->GetNumDataInputs(); ++i) {
      parts[half]->AddInput(i == address ? ScaledAddress(store, address, half)
                            : i == data  ? halves[half]
                                         : store->Input(i));
    }
  }
  LinkParts(store, parts);
  RemoveInstruction(store);
}

void Emulate32bitIO::SplitTransfer(Instruction* transfer) {
  WidenBuffers(transfer);
  const bool is_vector = transfer->Opcode() == OPCODE_ldvec;
  const int address = is_vector ? IO_INPUT_X : IO_INPUT_Z;
  // Output 0 is not data but what the stall waits for.
  const int count = transfer->GetNumDataOutputs() - 1;
  const Partition partition(is_vector, count);
  for (int i = IO_INPUT_EXTRA; i < transfer->GetNumDataInputs(); ++i) {
    Operand* const value = transfer->Input(i);
    // Kept by id for the loop below, and for a stall that names the stored registers again.
    halves_[value->id()] = Unpack(value, transfer);
  }
  Parts parts;
  for (int half = 0; half < 2; ++half) {
    parts[half] = CreatePart(transfer);
    for (int i = 0; i < transfer->GetNumDataInputs(); ++i) {
      Operand* const input = transfer->Input(i);
      // Only the last transfer moves on in the buffer.
      const bool is_early_flag =
          half == 0 && i >= IO_INPUT_FLAGS && i < IO_INPUT_SKIP_X;
      parts[half]->AddInput(
          i == address
              ? ScaledAddress(transfer, address, half * partition.Distance())
          : is_early_flag ? CreateConstantOperand(
                                OPERAND_CONSTANT_ScalarPredicateConstant, 0)
          : i >= IO_INPUT_EXTRA ? halves_.at(input->id())[half]
                                : input);
    }
  }
  for (int i = 0; i <= count; ++i) {
    const Operand* const output = transfer->Output(i);
    for (int half = 0; half < 2; ++half) {
      // Each part has its own output 0, and a stall for each will wait for it. The others must be
      // added in this order, low before upper, because the registers of a vector follow its
      // neighbours in memory.
      const int part = i == 0 ? half : partition.PartOf(i - 1, half);
      parts[part]->AddOutput(CreateHalf(output));
      halves_[output->id()][half] = parts[part]->Outputs().back();
    }
  }
  LinkParts(transfer, parts);
  RemoveInstruction(transfer);
}

void Emulate32bitIO::SplitStall(Instruction* stall) {
  const int count = stall->GetNumDataInputs() - 1;
  const Instruction* const transfer =
      halves_.at(stall->Input(0)->id()).front()->producer();
  // Must divide the registers just as SplitTransfer did, or a part of the stall would wait for one
  // transfer and name registers of the other.
  const Partition partition(transfer->Opcode() == OPCODE_ldvec, count);
  const Parts parts = {CreatePart(stall), CreatePart(stall)};
  for (int i = 0; i <= count; ++i) {
    const Halves& halves = halves_.at(stall->Input(i)->id());
    for (int half = 0; half < 2; ++half) {
      parts[i == 0 ? half : partition.PartOf(i - 1, half)]->AddInput(
          halves[half]);
    }
  }
  std::vector<Instruction*> packs;
  for (int i = 0; i < stall->GetNumDataOutputs(); ++i) {
    Instruction* const pack = CreateInstruction(stall, OPCODE_pack);
    pack->set_modifiers({INSTRUCTION_MODIFIER_b32});
    for (int half = 0; half < 2; ++half) {
      Instruction* const part = parts[partition.PartOf(i, half)];
      part->AddOutput(CreateHalf(stall->Output(i)));
      pack->AddInput(part->Outputs().back());
    }
    packs.push_back(pack);
  }
  LinkParts(stall, parts);
  for (Instruction* const pack : packs) {
    // The index stays 0 because each move takes an output away and the next one follows up. The
    // packs were made in the order of the outputs, so they match.
    MoveOutput(stall, 0, pack);
    program_->InsertInstruction(stall, pack);
  }
  RemoveInstruction(stall);
}

}  // namespace korvane::translation
