/*
 * Rewrites integer instructions with 32 bits into ones with 16 bits that work on a low and a high
 * half. TryTranslate first splits the parameters and the values that cross blocks, then visits the
 * instructions, and Rewrite chooses a way for each. The pairs are kept in halves_ under the id of
 * the whole value: SetHalves stores a result there, and GetHalves finds it for a later reader or
 * makes the pair on the spot. Floating-point instructions stay whole, so values are packed and
 * unpacked around them. The first instruction that can't be emulated stops the rewriting with an
 * error.
 */
#include "korvane/compiler/machine_specific/emulate_32bit_arithmetic.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <iterator>
#include <unordered_set>
#include <vector>

#include "base/check.h"
#include "korvane/base/data_type.h"
#include "korvane/compiler/machine_specific/util/carried_halves.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

using common::software::DataType;

constexpr int32_t kWholeWidth = 32;
constexpr int32_t kHalfWidth = 16;

// Asks for a size first, as not each type has one. Integers and numbers with a point count alike
// here, as long as they take 4 bytes.
bool IsWholeParameter(const Program& program, const SymbolInfo& symbol) {
  const DataType type = program.symbol_table().GetExternalType(symbol.name);
  return symbol.store_in_buffer && common::software::HasSize(type) &&
         common::software::GetDataTypeSizeInBytes(type) == 4;
}

bool ReadsWholeParameter(const Instruction* instruction) {
  const Program& program = *instruction->program();
  return std::any_of(
      instruction->Inputs().begin(), instruction->Inputs().end(),
      [&program](const Operand* input) {
        return input->IsSymbol() && program.HasSymbol(input->ToString()) &&
               IsWholeParameter(program, program.symbol_table().GetSymbol(
                                             input->ToString()));
      });
}

// False for a value that nobody defines, which FindHalves then extends from 16 bits.
bool HasWholeDefinition(const Operand* value) {
  const Instruction* const definition = GetDefiningInstruction(value);
  return definition != nullptr && definition->width() == kWholeWidth;
}

// Whether 16 bits and a sign don't tell the value: behind blocks, it can be
// wide or not, signed or not. Numbers with a point stay whole. A loop's counter
// fits 16 bits, however wide the loop is, and so does a comparison's 1 or 0.
// What memory sends or receives has a sign only when it is moved to a register.
bool HasHalves(const Operand* value) {
  if (!value->IsRegister() || !value->IsData() || value->IsPredicate()) {
    return false;
  }
  bool can_be_signed = false;
  bool can_be_unsigned = false;
  for (const Operand* origin : GetOrigins(value)) {
    const Instruction* const definition = origin->producer();
    if (definition == nullptr || definition->IsFloatingPoint()) continue;
    // A block's own width says nothing about the value, and a predicate's number fits 16 bits;
    // these only count by their sign, below.
    if (definition->width() == kWholeWidth && !IsBlockBoundary(definition) &&
        (definition->Meta() & META_PREDICATE) == 0) {
      return true;
    }
    (definition->is_signed() ? can_be_signed : can_be_unsigned) = true;
  }
  return can_be_signed && can_be_unsigned &&
         (value->Meta() & OPERAND_SRAM) == 0;
}

std::unordered_set<const Operand*> FindValuesWithHalves(
    const Program& program) {
  std::unordered_set<const Operand*> values;
  for (const Instruction* instruction : program.instructions()) {
    std::copy_if(instruction->Outputs().begin(), instruction->Outputs().end(),
                 std::inserter(values, values.end()), HasHalves);
  }
  return values;
}

// Bit i stands for input i: which of them such an instruction passes on, half
// by half. None if it computes.
uint32_t PassedInputs(Opcode opcode) {
  switch (opcode) {
    case OPCODE_mov:
    case OPCODE_mmov:
    case OPCODE_set:
    case OPCODE_copy:
    case OPCODE_not:
    case OPCODE_rdnx:
    case OPCODE_rdny:
    case OPCODE_shift:
    case OPCODE_broadcast:
      return 0b1;
    case OPCODE_and:
    case OPCODE_or:
    case OPCODE_xor:
      return 0b11;
    case OPCODE_rdnxyi:
      // Input 1 isn't split: both halves get it as it is.
      return 0b101;
    case OPCODE_sel:
      // Input 0 goes to both halves unchanged, so both take the same one of the other two inputs.
      return 0b110;
    default:
      return 0;
  }
}

// Of a value that nobody computes. Parameters have a sign of their own; others
// can be another number for another reader.
bool HasSign(const Operand* value, const Instruction* reader) {
  // Positions can be negative, whatever the reader's own sign.
  if (value->IsPosition()) return true;
  if (value->IsSymbol()) {
    switch (
        reader->program()->symbol_table().GetExternalType(value->ToString())) {
      case DataType::DATA_TYPE_INT8:
      case DataType::DATA_TYPE_INT16:
        return true;
      case DataType::DATA_TYPE_UINT8:
      case DataType::DATA_TYPE_UINT16:
        return false;
      default:
        // Types that don't settle it leave the sign to the reader, as for values that aren't
        // parameters.
        break;
    }
  }
  return reader->is_signed();
}

// Of a value with 16 bits.
OperandPair Extend(Operand* value, bool is_signed, Instruction* before) {
  OperandPair halves;
  halves.lo = value;
  // Shifting by 15 with a sign fills the high half with copies of the top bit: 0xFFFE gives
  // 0xFFFF, together -2. Without a sign the high half is 0, and the same bits mean 65534. The two
  // flags pass this on to later steps.
  halves.hi = is_signed ? Emitter(before, InstructionModifiers::Signed16())(
                              OPCODE_shr, {value, kHalfWidth - 1})
                        : CreateNumber(0);
  halves.extends_signed = is_signed;
  halves.extends_unsigned = !is_signed;
  return halves;
}

// Of what the processor has computed as a whole.
OperandPair Unpack(Operand* value, Instruction* before) {
  const Instruction* const unpack =
      Emitter(before, InstructionModifiers::Unsigned16())
          .Emit(OPCODE_unpack, {value});
  OperandPair halves;
  halves.lo = unpack->Output(0);
  halves.hi = unpack->Output(1);
  return halves;
}

// A scalar where all lanes have a register of their own gets one.
Operand* MatchLanes(Operand* half, const Operand* whole, Instruction* before) {
  if (half->IsScalar() == whole->IsScalar()) return half;
  return EmitMove(before, half, CreateTemp(whole->IsScalar()));
}

}  // namespace

// An unpack has a width of 16 bits and a narrow instruction can read a wide parameter, so the
// width alone would miss both.
bool Emulate32bitArithmetic::NeedsEmulation() const {
  return std::any_of(program_->instructions().begin(),
                     program_->instructions().end(), [](const Instruction* i) {
                       return i->width() == kWholeWidth ||
                              i->Opcode() == OPCODE_unpack ||
                              ReadsWholeParameter(i);
                     });
}

util::Status Emulate32bitArithmetic::TryTranslate() {
  SplitParameters();
  // The set is computed while the capture is made, before any block is changed, so the answers
  // rest on the widths and signs of the untouched program.
  CarryHalvesThroughBlocks(
      program_, [values = FindValuesWithHalves(*program_)](
                    const Operand* value) { return values.count(value) > 0; });
  VisitInstructions([this](Instruction* i) {
    // After a refusal the remaining instructions are left as they are. The program is then partly
    // rewritten and fit only for reporting the error.
    if (status_.ok()) Rewrite(i);
  });
  RETURN_IF_ERROR(status_);
  // Waits until the rewriting is done, because only then does each half have its final readers,
  // some of them in other blocks.
  for (const auto& [id, halves] : halves_) {
    ImportForAllConsumers(halves.lo);
    ImportForAllConsumers(halves.hi);
  }
  // The whole parameters go last, since the rewriting still looks for them by name.
  for (const std::string& name : split_parameters_) {
    program_->RemoveSymbol(name);
  }
  return util::OkStatus();
}

// Collects the names before it defines anything, as new symbols would change the table during the
// loop over it.
void Emulate32bitArithmetic::SplitParameters() {
  for (const auto& [name, symbol] : program_->symbol_table().symbols()) {
    if (IsWholeParameter(*program_, symbol)) split_parameters_.insert(name);
  }
  for (const std::string& name : split_parameters_) {
    // A parameter "p" becomes "p.lo" and "p.hi". As they have 2 bytes and no buffer,
    // IsWholeParameter doesn't take them for wide ones.
    for (const char* const half : {".lo", ".hi"}) {
      program_->symbol_table().SetExternalType(
          name + half, common::software::DATA_TYPE_INT16);
      program_->DefineExternalSymbol(name + half, 0, SymbolInfo::kNoBuffer,
                                     SymbolInfo::kInvalidBufferIndex);
    }
  }
}

// The order of the tests matters. Packs and unpacks come first because their width would lead them
// to the wrong branch: an unpack has 16 bits, but needs both halves of its input.
void Emulate32bitArithmetic::Rewrite(Instruction* instruction) {
  const Opcode opcode = instruction->Opcode();
  if (opcode == OPCODE_pack) {
    RewritePack(instruction);
  } else if (opcode == OPCODE_unpack) {
    RewriteUnpack(instruction);
  } else if (instruction->width() != kWholeWidth) {
    // A narrow reader sees only the low 16 bits: of 0x12345 it gets 0x2345.
    UseLowHalves(instruction);
  } else if (IsBlockBoundary(instruction) || opcode == OPCODE_stall) {
    // The high halves have been given places of their own in CarryHalvesThroughBlocks, so the
    // original places go on with the low ones.
    UseLowHalves(instruction);
    SetWidth(instruction, kHalfWidth);
  } else if (instruction->IsFloatingPoint() || opcode == OPCODE_f2i) {
    // An integer result of f2i stays whole here. FindHalves unpacks it once an integer instruction
    // reads it.
    UseWhole(instruction);
  } else if (opcode == OPCODE_dump) {
    RewriteDump(instruction);
  } else {
    RewriteArithmetic(instruction);
  }
}

// Needs no new instruction: the two inputs already are the halves. They are registered before the
// pack goes, as SetHalves reads its output and may emit a move in front of it.
void Emulate32bitArithmetic::RewritePack(Instruction* pack) {
  OperandPair halves;
  halves.lo = LowHalf(pack->Input(0));
  halves.hi = LowHalf(pack->Input(1));
  SetHalves(pack, halves);
  RemoveInstruction(pack);
}

void Emulate32bitArithmetic::RewriteUnpack(Instruction* unpack) {
  const OperandPair halves = GetHalves(unpack->Input(0), unpack);
  for (Operand* const half : {halves.lo, halves.hi}) {
    // Takes the first output twice, since the high one moves up when the low one is gone. Moves
    // into the old operands spare their readers a change. An output that isn't a register gets no
    // move.
    Operand* const output = unpack->RemoveOutputAt(0);
    if (output->IsRegister()) EmitMove(unpack, half, output);
  }
  RemoveInstruction(unpack);
}

// Each data input becomes two neighbors, low half first: a, b turn into a.lo, a.hi, b.lo, b.hi.
// Other inputs keep their order among them.
void Emulate32bitArithmetic::RewriteDump(Instruction* dump) {
  std::vector<Operand*> inputs;
  for (Operand* const input : dump->Inputs()) {
    if (!input->IsData()) {
      inputs.push_back(input);
      continue;
    }
    const OperandPair halves = GetHalves(input, dump);
    inputs.push_back(halves.lo);
    // Gives the high half as many lanes as the low one has.
    inputs.push_back(MatchLanes(halves.hi, halves.lo, dump));
  }
  const Emitter emit(dump, WithWidth(dump->modifiers(), kHalfWidth));
  ReplaceInstruction(dump, emit.Make(OPCODE_dump32, inputs),
                     /*move_outputs=*/false);
}

void Emulate32bitArithmetic::RewriteArithmetic(Instruction* instruction) {
  // Inputs that are merely passed on need no carry between the halves, so the same instruction
  // twice is enough.
  if (const uint32_t inputs = PassedInputs(instruction->Opcode())) {
    RewriteHalfByHalf(instruction, inputs);
    return;
  }
  OperandPair operands[3];
  int count = 0;
  for (int i = 0; i < instruction->GetNumDataInputs(); ++i) {
    // The emulation takes three operands at most.
    if (count == 3) return Refuse(*instruction);
    if (instruction->Input(i)->IsPredicate()) {
      // Changes the input in place, which is why the next line reads it again.
      UsePredicateAsNumber(instruction, i);
    }
    operands[count++] = GetHalves(instruction->Input(i), instruction);
  }
  // Operands that the instruction doesn't have stay empty pairs.
  const OperandPair result = EmulateWideArithmetic(
      instruction, {operands[0], operands[1], operands[2]}, options_);
  if (result.lo == nullptr) return Refuse(*instruction);
  if (ShowsDebugOutput()) {
    std::printf("Emulated %s\n", instruction->ToString().c_str());
  }
  CHECK_EQ(instruction->GetNumDataOutputs(), 1) << *instruction;
  // Without a high half the result isn't a pair. The instruction's own output moves to the one
  // that computed it, so readers needn't be rewritten for it.
  if (result.hi == nullptr) {
    MoveOutput(instruction, 0, result.lo->producer(), 0);
  } else {
    SetHalves(instruction, result);
  }
  RemoveInstruction(instruction);
}

// Only notes the error and leaves the instruction in place. TryTranslate stops rewriting once it
// is set, so the first refusal is the one reported.
void Emulate32bitArithmetic::Refuse(const Instruction& instruction) {
  status_ = util::MakeInvalidArgumentStatus()
            << program_->name() << ": Don't know how to emulate " << instruction
            << ". It only goes with 16 bits";
}

// For example, 0x00012345 and 0x0000FFFF are combined as 0x2345 and 0xFFFF, then as 0x0001 and 0,
// which gives the halves 0x2345 and 0.
void Emulate32bitArithmetic::RewriteHalfByHalf(Instruction* instruction,
                                               uint32_t inputs) {
  std::vector<OperandPair> operands;
  for (size_t i = 0; i < instruction->Inputs().size(); ++i) {
    Operand* const input = instruction->Inputs()[i];
    OperandPair halves;
    halves.lo = halves.hi = LowHalf(input);
    // With inputs 0b110, bit 0 is clear, so input 0 serves both halves alike, while inputs 1 and 2
    // are split.
    operands.push_back((inputs >> i & 1) != 0 ? GetHalves(input, instruction)
                                              : halves);
  }
  const Emitter emit(instruction,
                     WithWidth(instruction->modifiers(), kHalfWidth));
  // Takes a pointer to a member, so that one body serves both the low and the high half.
  const auto rewrite = [&](Operand* OperandPair::*half) {
    std::vector<Operand*> halves;
    for (const OperandPair& operand : operands) {
      halves.push_back(operand.*half);
    }
    return emit
        .EmitInto(CreateOperandLike(instruction->Output(0)),
                  instruction->Opcode(), halves)
        ->Output(0);
  };
  OperandPair result;
  result.lo = rewrite(&OperandPair::lo);
  result.hi = rewrite(&OperandPair::hi);
  // Bits that are equal in all inputs are equal in the result.
  const auto extend_all = [&](bool OperandPair::*extends) {
    for (size_t i = 0; i < operands.size(); ++i) {
      if ((inputs >> i & 1) != 0 && !(operands[i].*extends)) return false;
    }
    return true;
  };
  result.extends_signed = extend_all(&OperandPair::extends_signed);
  // Inverting a high half of 0 gives 0xFFFF, so a value without a sign loses this property. Copies
  // of the sign bit stay copies when all bits are inverted.
  result.extends_unsigned = instruction->Opcode() != OPCODE_not &&
                            extend_all(&OperandPair::extends_unsigned);
  if (ShowsDebugOutput()) {
    std::printf("Emulated %s\n", instruction->ToString().c_str());
  }
  SetHalves(instruction, result);
  RemoveInstruction(instruction);
}

// Puts values that have been split together again, in front of this reader. Inputs without a pair,
// such as results of other floating-point instructions, are still whole and stay.
void Emulate32bitArithmetic::UseWhole(Instruction* instruction) {
  for (size_t i = 0; i < instruction->Inputs().size(); ++i) {
    Operand* const input = instruction->Inputs()[i];
    const auto found = halves_.find(input->id());
    if (found == halves_.end()) continue;
    const Emitter emit(instruction, {INSTRUCTION_MODIFIER_b32});
    SetInput(instruction, static_cast<int>(i),
             emit.Into(input->RegisterType(), OPCODE_pack,
                       {found->second.lo, found->second.hi}));
  }
}

void Emulate32bitArithmetic::UseLowHalves(Instruction* instruction) {
  for (size_t i = 0; i < instruction->Inputs().size(); ++i) {
    SetInput(instruction, static_cast<int>(i),
             LowHalf(instruction->Inputs()[i]));
  }
}

// Never emits anything. A value without a known pair is returned as it is, which suits readers
// with 16 bits.
Operand* Emulate32bitArithmetic::LowHalf(Operand* value) const {
  if (value->IsSymbol() && split_parameters_.count(value->ToString()) != 0) {
    return program_->GetSymbolOperand(value->ToString() + ".lo");
  }
  const auto found = halves_.find(value->id());
  return found == halves_.end() ? value : found->second.lo;
}

// Keeps the halves alive, because the reader may turn out to need only one of them or to be
// refused.
OperandPair Emulate32bitArithmetic::GetHalves(Operand* value,
                                              Instruction* reader) {
  const OperandPair halves = FindHalves(value, reader);
  KeepBoth(halves);
  return halves;
}

// May emit code, either in front of the reader or further up. Known pairs go first, so that a
// value is split only once.
OperandPair Emulate32bitArithmetic::FindHalves(Operand* value,
                                               Instruction* reader) {
  const auto found = halves_.find(value->id());
  if (found != halves_.end()) return found->second;
  if (value->IsSymbol() && split_parameters_.count(value->ToString()) != 0) {
    OperandPair halves;
    halves.lo = LowHalf(value);
    halves.hi = program_->GetSymbolOperand(value->ToString() + ".hi");
    return halves;
  }
  if (value->IsConstant()) {
    // 70000 is 0x11170, so its low half is 0x1170 and its high half 1.
    return OperandPair::Constant(value->Read(program_->ConstantContext()));
  }
  if (value->producer() == nullptr) {
    // Not stored in halves_, since the sign can depend on the reader and the next one may need
    // another high half.
    return Extend(value, HasSign(value, reader), reader);
  }
  // The pair is stored for later readers, too, so its code can't simply stand in front of the
  // first reader that happens to ask.
  Instruction* const behind = FirstPlaceToRead(value, reader);
  return halves_[value->id()] =
             HasWholeDefinition(value)
                 ? Unpack(value, behind)
                 : Extend(value, IsSignedValue(value), behind);
}

// Has to run while the instruction still exists: its output gives the key and the lanes, and a
// move may be emitted in front of it.
void Emulate32bitArithmetic::SetHalves(Instruction* instruction,
                                       OperandPair halves) {
  const Operand* const whole = instruction->Output(0);
  halves.lo = MatchLanes(halves.lo, whole, instruction);
  KeepBoth(halves);
  halves_[whole->id()] = halves;
}

// Between the removal of an instruction and the rewriting of its readers, nobody may read a half
// yet. Keeping it makes sure that it is still there when they ask for it.
void Emulate32bitArithmetic::KeepBoth(const OperandPair& halves) {
  program_->Keep(halves.lo);
  program_->Keep(halves.hi);
}

}  // namespace korvane::translation
