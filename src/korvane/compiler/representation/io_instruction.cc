/*
 * Answers questions about buffer accesses and builds new ones. The queries trace the buffer id
 * back through moves to a constant or to a tree of sel instructions, and go from the resulting
 * index to the buffer records of the program. The builders pair an access with the stall that
 * waits for its interlock, chain one instruction per lane, or address a row of registers like
 * memory. MakeIoInstruction inserts what it builds; MakeLaneMaskedChain leaves its last
 * instruction, and RegisterVector its result, for the caller to insert.
 */
#include "korvane/compiler/representation/io_instruction.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane {
namespace {

constexpr int64_t kAllLanes = 255;

int64_t ReadConstant(const Instruction* instruction, const Operand* operand) {
  return operand->Read(instruction->program()->ConstantContext());
}

// Works because the interlock is the first input of a stall, so its producer is the access itself.
const Instruction* SkipStall(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_stall
             ? CHECK_NOTNULL(ProducerOfFirstInput(instruction))
             : instruction;
}

// Where the buffer id comes from, before any moves.
const Operand* GetBufferId(const Instruction* instruction) {
  const Operand* id = instruction->Input(IO_INPUT_BUFFER);
  while (id->producer() != nullptr && IsMove(id->producer())) {
    id = id->producer()->Input(0);
  }
  return id;
}

// What a tree of sel instructions chooses between, from left to right.
void AppendCandidates(const Instruction* select,
                      std::vector<int64_t>* indices) {
  // Input 0 isn't a candidate, only the two values are. For sel(p, sel(q, 3, 5), 3) the result is
  // 3, 5, 3: order and duplicates are kept.
  for (const int input : {1, 2}) {
    const Operand* const value = select->Input(input);
    if (!value->IsData()) continue;
    const Instruction* const producer = value->producer();
    if (producer != nullptr && producer->Opcode() == OPCODE_sel) {
      AppendCandidates(producer, indices);
    } else {
      // A leaf has to be a constant; a register written by anything other than sel ends here.
      CHECK(value->IsConstant()) << *select << " " << *value;
      indices->push_back(ReadConstant(select, value));
    }
  }
}

// A flag that isn't a constant doesn't count as off, so the callers treat it as possibly set.
bool IsFlagOff(const Instruction* instruction, int flag) {
  return instruction->IsConstantInt(IO_INPUT_FLAGS + flag, 0);
}

Instruction* CreateLike(const Instruction* reference, Opcode opcode) {
  return CHECK_NOTNULL(CreateInstruction(reference, opcode));
}

}  // namespace

bool IsSheetIo(const Instruction* instruction) {
  switch (instruction->Opcode()) {
    case OPCODE_ldvec:
    case OPCODE_stvec:
    case OPCODE_ldsheet:
    case OPCODE_stsheet:
    case OPCODE_consume:
    case OPCODE_commit:
      return true;
    default:
      return false;
  }
}

int64_t GetIoBufferIndex(const Instruction* instruction) {
  instruction = SkipStall(instruction);
  CHECK(IsHighLevelLineBufferAccess(instruction) ||
        IsLocalMemoryAccess(instruction) || instruction->IsLineBufferAccess())
      << *instruction;
  // Reads a single constant index. For an id chosen by sel, use GetCandidateBufferIndices instead.
  return ReadConstant(instruction, GetBufferId(instruction));
}

ProgramBuffer& GetIoBufferRecord(const Instruction* instruction) {
  return instruction->program()->GetBuffer(GetIoBufferIndex(instruction));
}

std::vector<Instruction*> FindHighLevelAccesses(const Program& program,
                                                std::string_view buffer_name) {
  std::vector<Instruction*> accesses;
  for (Instruction* instruction : program.instructions()) {
    // The kind is tested first, since looking up the record fails its check on instructions that
    // aren't accesses.
    if (IsHighLevelLineBufferAccess(instruction) &&
        GetIoBufferRecord(instruction).name == buffer_name) {
      accesses.push_back(instruction);
    }
  }
  return accesses;
}

bool HasDynamicBufferId(const Instruction* instruction) {
  // Other instructions get a plain no instead of a failed check, so this can be asked of anything.
  if (!IsHighLevelLineBufferAccess(instruction) &&
      !instruction->IsLineBufferAccess()) {
    return false;
  }
  // For these opcodes the answer is no without a look at the id.
  switch (instruction->Opcode()) {
    case OPCODE_startio:
    case OPCODE_commit:
    case OPCODE_consume:
      return false;
    default:
      break;
  }
  const Operand* const id = GetBufferId(instruction);
  if (id->IsSymbol() || id->IsConstant()) return false;
  // What is neither symbol nor constant has to come from a sel, as GetCandidateBufferIndices
  // relies on when it walks the tree.
  CHECK(id->producer() != nullptr)
      << "Dynamic buffer id operand has no producer: " << *instruction;
  CHECK_EQ(id->producer()->Opcode(), OPCODE_sel)
      << "Dynamic buffer id operand doesn't have sel producer: " << *instruction
      << ", producer: " << *id->producer();
  return true;
}

std::vector<int64_t> GetCandidateBufferIndices(const Instruction* instruction) {
  CHECK(IsHighLevelLineBufferAccess(instruction) ||
        instruction->IsLineBufferAccess())
      << *instruction;
  const Operand* const id = GetBufferId(instruction);
  std::vector<int64_t> indices;
  if (HasDynamicBufferId(instruction)) {
    AppendCandidates(id->producer(), &indices);
  } else {
    // Not dynamic doesn't yet mean constant: the id may be a symbol, or belong to an opcode whose
    // id wasn't examined.
    CHECK(id->IsConstant()) << "Invalid buffer ID: " << *id;
    indices.push_back(ReadConstant(instruction, id));
  }
  return indices;
}

// The pointers lead to the program's own records, in the order of the candidates, and a buffer
// named twice appears twice.
std::vector<ProgramBuffer*> GetCandidateBuffers(
    const Instruction* instruction) {
  std::vector<ProgramBuffer*> buffers;
  for (const int64_t index : GetCandidateBufferIndices(instruction)) {
    buffers.push_back(&instruction->program()->GetBuffer(index));
  }
  return buffers;
}

ProgramBuffer& GetIoBufferConfiguration(const Instruction* instruction) {
  instruction = SkipStall(instruction);
  if (!HasDynamicBufferId(instruction)) return GetIoBufferRecord(instruction);
  const std::vector<ProgramBuffer*> buffers = GetCandidateBuffers(instruction);
  // One record has to speak for all candidates, so their configurations must agree. Anything
  // outside the configuration, such as the name, is that of the first candidate only.
  for (const ProgramBuffer* buffer : buffers) {
    CHECK(buffer->HasSameConfigurations(*buffers.front()))
        << *buffer << " and " << *buffers.front();
  }
  return *buffers.front();
}

IoRectangle GetIoRectangle(const Instruction* instruction,
                           int32_t default_width, int32_t default_height) {
  instruction = SkipStall(instruction);
  CHECK(instruction->IsLineBufferAccess()) << *instruction;
  // An input that isn't a constant gives the fallback, and the caller can't tell the difference: a
  // skip held in a register reads as 0.
  const auto read = [instruction](int input, int32_t fallback) {
    return static_cast<int32_t>(
        instruction->ReadConstantInputOr(input, fallback));
  };
  return {read(IO_INPUT_SKIP_X, 0), read(IO_INPUT_SKIP_Y, 0),
          read(IO_INPUT_WIDTH, default_width),
          read(IO_INPUT_HEIGHT, default_height)};
}

bool HasNonZeroIoFlags(const Instruction* instruction) {
  CHECK(instruction->IsLineBufferAccess())
      << "Only call with startio related instructions: " << *instruction;
  return !IsFlagOff(instruction, 0) || !IsFlagOff(instruction, 1) ||
         !IsFlagOff(instruction, 2);
}

// The last two flags must be known to be zero, while the first passes as long as it isn't a
// constant zero.
bool HasOnlyFirstIoFlag(const Instruction* instruction) {
  return IsSheetIo(instruction) && !IsFlagOff(instruction, 0) &&
         IsFlagOff(instruction, 1) && IsFlagOff(instruction, 2);
}

bool HasFirstTwoIoFlags(const Instruction* instruction) {
  return IsSheetIo(instruction) && !IsFlagOff(instruction, 0) &&
         !IsFlagOff(instruction, 1) && IsFlagOff(instruction, 2);
}

Instruction* ProducerOfFirstInput(const Instruction* instruction) {
  return instruction->Input(0)->producer();
}

Instruction* FirstConsumer(const Instruction* instruction) {
  const Operand* const output = instruction->Output(0);
  CHECK(!output->consumers().empty()) << "Nobody reads " << *instruction;
  return output->consumers().front();
}

// Expects the interlock as output 0, as AddInterlockStall leaves it when it runs before other
// outputs are added. If the stall is in a later block, the search follows the interlock across
// block boundaries until it meets a real reader, which must be a stall.
Instruction* GetStallOfIoInstruction(const Instruction* instruction) {
  const Operand* interlock = instruction->Output(0);
  for (;;) {
    // A block that only lets the interlock through doesn't matter.
    const auto reader = std::find_if(
        interlock->consumers().begin(), interlock->consumers().end(),
        [interlock](const Instruction* consumer) {
          return !IsBlockBoundary(consumer) ||
                 !ImportsOnlyAsPlaceholder(consumer, interlock);
        });
    CHECK(reader != interlock->consumers().end())
        << "Nobody waits for " << *instruction;
    if (!IsBlockBoundary(*reader)) {
      CHECK_EQ((*reader)->Opcode(), OPCODE_stall) << **reader;
      return *reader;
    }
    // Inputs and outputs of a boundary match by position: an interlock that enters as input 2 goes
    // on as output 2.
    interlock = (*reader)->Output(FindInputIndex(*reader, interlock));
  }
}

// Call it before adding data outputs, so that the interlock is output 0 of the access and input 0
// of the stall; SkipStall and GetStallOfIoInstruction look for it there. The stall isn't inserted
// into the program here.
Instruction* AddInterlockStall(Instruction* instruction) {
  Operand* const interlock = CreateInterlockOperand();
  instruction->AddOutput(interlock);
  Instruction* const stall = CreateLike(instruction, OPCODE_stall);
  stall->AddInput(interlock);
  return stall;
}

// The inputs are added in the order that the IO_INPUT_ positions expect, so a missing operand is
// filled with a constant instead of being left out. Buffer, x and y are required.
StalledIo MakeIoInstruction(Instruction* reference, Opcode opcode,
                            const InstructionModifiers& modifiers,
                            const IoInstructionOperands& operands) {
  Instruction* const io = CreateLike(reference, opcode);
  const auto add_flag = [io](Operand* operand, int64_t fallback) {
    io->AddInput(operand != nullptr
                     ? operand
                     : CreateConstantOperand(
                           OPERAND_CONSTANT_ScalarPredicateConstant, fallback));
  };
  const auto add = [io](Operand* operand) {
    io->AddInput(operand != nullptr ? operand : CreateNumber(0));
  };
  io->AddInput(CHECK_NOTNULL(operands.buffer));
  io->AddInput(CHECK_NOTNULL(operands.x));
  io->AddInput(CHECK_NOTNULL(operands.y));
  add(operands.z);
  // An access is enabled unless told otherwise, whereas its flags are off by default.
  add_flag(operands.enable, 1);
  for (Operand* flag : operands.flags) add_flag(flag, 0);
  // These two opcodes end after the flags and take no rectangle, so only the others require a
  // width and a height.
  if (opcode != OPCODE_consume && opcode != OPCODE_commit) {
    add(operands.skip_x);
    add(operands.skip_y);
    io->AddInput(CHECK_NOTNULL(operands.width));
    io->AddInput(CHECK_NOTNULL(operands.height));
    add(operands.shift_x);
    add(operands.shift_y);
  }

  // Has to come before the loop over the data, which would otherwise take output 0 from the
  // interlock.
  Instruction* const stall = AddInterlockStall(io);
  for (Operand* input : operands.extra_inputs) io->AddInput(input);
  for (int32_t i = 0; i < operands.output_count; ++i) {
    Operand* const data = CreateOperand(operands.output_type);
    io->AddOutput(data);
    stall->AddInput(data);
    // A new operand with the same register index: the data keeps its register across the stall,
    // but readers behind it can name the stall as producer. With two outputs the stall reads the
    // interlock, d0, d1 and then the extra inputs.
    stall->AddOutput(CreateOperand(operands.output_type, data->Index()));
  }
  // Behind the data, as the stall passes on its first inputs.
  for (Operand* input : operands.extra_inputs) stall->AddInput(input);
  reference->program()->InsertInstructionListBefore(reference, {io, stall});
  io->set_modifiers(modifiers);
  stall->set_modifiers(modifiers);
  return {io, stall};
}

// Each link takes the result of the one before, a mask with one bit for its lane, and the value.
// For three lanes the masks are 1, 2 and 4; the first two instructions are inserted before the
// reference, and the third is returned without an output and not inserted, for the caller to
// finish. With no lanes the result is null.
Instruction* MakeLaneMaskedChain(int32_t lanes, Instruction* reference,
                                 Opcode opcode, Operand* value,
                                 const std::vector<Operand*>& extra_inputs) {
  constexpr int32_t kMaskBits = 32;
  if (lanes <= 0) return nullptr;
  Operand* result = CreateNumber(0);
  for (int32_t lane = 0;; ++lane) {
    Instruction* const instruction = CreateLike(reference, opcode);
    instruction->set_modifiers(reference->modifiers());
    instruction->AddInput(result);
    // Lane 31 still has a bit of its own, 1 << 31, computed in 64 bits to avoid overflow. From
    // lane 32 on no bit is left and the mask is 0.
    instruction->AddInput(
        CreateNumber(lane < kMaskBits ? int64_t{1} << lane : 0));
    instruction->AddInput(value);
    for (Operand* input : extra_inputs) instruction->AddInput(input);
    if (lane + 1 == lanes) return instruction;
    result = CreateOperand(value->RegisterType());
    instruction->AddOutput(result);
    reference->program()->InsertInstructionListBefore(reference, {instruction});
  }
}

void RegisterVector::Add(Operand* operand) {
  // The type is taken over while none is set, and later operands must match it. Null operands are
  // exempt from the check but still take a place, so that the positions of the others stay right.
  if (register_type_ == OPERAND_REGISTER_NONE) {
    register_type_ = operand->RegisterType();
  }
  if (!IsNull(operand)) {
    CHECK_EQ(register_type_, operand->RegisterType()) << *operand;
  }
  operands_.push_back(operand);
}

Instruction* RegisterVector::MakeLoad(const Instruction* reference,
                                      const InstructionModifiers& modifiers,
                                      Operand* default_value, int64_t lane_mask,
                                      Operand* address) const {
  // The result register is modelled on the first element, so there has to be one.
  CHECK(!operands_.empty());
  Operand* const result = CreateRegisterForMemoryOperand(operands_.front());
  if (address->IsConstant()) {
    // A known address needs no indexed load, just a move. With a stride of 4, address 8 means
    // element 2; with three elements, address 12 gives index 3 and fails the check.
    const int64_t index = ReadConstant(reference, address) / stride_;
    CHECK(index >= 0 && index < static_cast<int64_t>(operands_.size()))
        << index;
    Instruction* const move = CreateLike(reference, OPCODE_mmov);
    move->AddInput(operands_[static_cast<size_t>(index)]);
    move->AddOutput(result);
    move->set_modifiers(modifiers);
    return move;
  }
  Instruction* const load = CreateLike(reference, OPCODE_vldpm);
  load->AddInput(default_value);
  load->AddInput(CreateConstantOperand(OPERAND_CONSTANT_MemImm, lane_mask));
  load->AddInput(address);
  load->AddInput(
      CreateConstantOperand(OPERAND_CONSTANT_InternalConstant, stride_));
  load->AddOutput(result);
  load->set_modifiers(modifiers);
  // The elements follow four fixed inputs, so element i is input 4 + i.
  for (Operand* element : operands_) load->AddInput(element);
  return load;
}

Instruction* RegisterVector::MakeLoadOrZero(
    const Instruction* reference, const InstructionModifiers& modifiers,
    Operand* address) const {
  Operand* const zero = CreateConstantOperand(OPERAND_CONSTANT_Zero);
  Instruction* const load =
      MakeLoad(reference, modifiers, zero, kAllLanes, address);
  zero->DeleteIfUnused();  // Moves of a known element need no other value.
  return load;
}

Instruction* RegisterVector::MakeStore(const Instruction* reference,
                                       const InstructionModifiers& modifiers,
                                       const RegisterVector& target,
                                       Operand* address, Operand* value) const {
  // Old and new elements are paired by position: element i is read as input 4 + i and target
  // element i is written as output i.
  CHECK_EQ(target.operands_.size(), operands_.size());
  Instruction* const store = CreateLike(reference, OPCODE_vstpm);
  store->AddInput(CreateConstantOperand(OPERAND_CONSTANT_MemImm, kAllLanes));
  store->AddInput(address);
  store->AddInput(value);
  store->AddInput(
      CreateConstantOperand(OPERAND_CONSTANT_InternalConstant, stride_));
  store->set_modifiers(modifiers);
  for (Operand* element : operands_) store->AddInput(element);
  for (Operand* element : target.operands_) store->AddOutput(element);
  return store;
}

// Gives each element a new register, as a register has one producer, and then makes this vector
// stand for the new ones. Loads built earlier go on reading the old registers and those built
// later read the stored state, so build the accesses in program order.
Instruction* RegisterVector::MakeStoreInPlace(
    const Instruction* reference, const InstructionModifiers& modifiers,
    Operand* address, Operand* value) {
  RegisterVector renewed(stride_);
  for (size_t i = 0; i < operands_.size(); ++i) {
    renewed.Add(CreateOperand(register_type_));
  }
  // Must happen before the assignment below, since the store still reads the old registers from
  // this vector.
  Instruction* const store =
      MakeStore(reference, modifiers, renewed, address, value);
  *this = renewed;
  return store;
}

}  // namespace korvane
