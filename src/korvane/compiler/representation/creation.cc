/*
 * Creates operands and instructions for the passes and sorts existing ones into families by
 * opcode, register type and meta bits. The helpers for single register types end up in
 * CreateOperand(), which maps the type to a kind of operand and, if asked, takes a number from a
 * counter of that type. These counters are shared by the whole process and are atomic, so that
 * threads can create operands side by side. Instructions come from a switch that a macro fills
 * with a case per mnemonic.
 */
#include "korvane/compiler/representation/creation.h"

#include <atomic>

#include "base/check.h"

namespace korvane {
namespace {

// Numbers below this that callers choose themselves, such as 0 for bypass0, can't collide with
// counted ones.
constexpr int64_t kFirstNumber = 1000;

// Bit of the neighbour that rdnxyi reads in its input 1.
constexpr int64_t kNeighbourAlongY = 0x100;

// Gives every number once.
class Counter {
 public:
  // The atomic increment returns the old value, so the first call gives 1000 and two threads can't
  // get the same number.
  int64_t Next() { return value_++; }

 private:
  std::atomic<int64_t> value_{kFirstNumber};
};

// Indexed by type, so numbers are unique only within one: a Temp and a Shift can both be 1000.
Counter register_counters[OPERAND_REGISTER_LAST];
// Resource is itself a valid index, hence the one more.
Counter dependency_counters[OPERAND_DEPENDENCY_Resource + 1];

template <typename... Opcodes>
bool IsOneOf(const Instruction* instruction, Opcodes... opcodes) {
  return ((instruction->Opcode() == opcodes) || ...);
}

}  // namespace

Operand* CreateOperand(RegisterType type, int64_t number) {
  // Also keeps the index into the counters within bounds.
  CHECK(type > OPERAND_REGISTER_NONE && type < OPERAND_REGISTER_LAST)
      << "Unreachable code " << static_cast<int32_t>(type);
  if (number == kNextNumber) number = register_counters[type].Next();
  // Relies on both enums listing the registers in the same order: the type two after Temp becomes
  // the kind two after SIMPLE_OPERAND_Temp.
  return new SimpleOperand(
      static_cast<SimpleOperandKind>(SIMPLE_OPERAND_Temp + type -
                                     OPERAND_REGISTER_Temp),
      number);
}

Operand* CreateTempOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_Temp, number);
}

Operand* CreateShiftOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_Shift, number);
}

Operand* CreatePredicateOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_Predicate, number);
}

Operand* CreateScalarTempOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_ScalarTemp, number);
}

Operand* CreateScalarPredicateOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_ScalarPredicate, number);
}

Operand* CreateInterlockOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_Interlock, number);
}

Operand* CreateSpillOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_Spill, number);
}

Operand* CreateScalarSpillOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_ScalarSpill, number);
}

Operand* CreateSheetOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_Sheet, number);
}

Operand* CreateSheetGeneratorOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_SheetGenerator, number);
}

Operand* CreateHandleOperand(int64_t number) {
  return CreateOperand(OPERAND_REGISTER_Handle, number);
}

Operand* CreateTemp(bool scalar) {
  return CreateOperand(scalar ? OPERAND_REGISTER_ScalarTemp
                              : OPERAND_REGISTER_Temp);
}

Operand* CreatePredicate(bool scalar) {
  return CreateOperand(scalar ? OPERAND_REGISTER_ScalarPredicate
                              : OPERAND_REGISTER_Predicate);
}

Operand* CreateConstantOperand(ConstantType type, int64_t value) {
  CHECK(type > OPERAND_CONSTANT_NONE && type < OPERAND_CONSTANT_Symbol)
      << "Unreachable code " << static_cast<int32_t>(type);
  // The same shift between two enums, here counted from Null. Symbol is beyond the range that the
  // check lets through.
  return new SimpleOperand(
      static_cast<SimpleOperandKind>(SIMPLE_OPERAND_Null + type -
                                     OPERAND_CONSTANT_Null),
      value);
}

Operand* CreateNumber(int64_t value) {
  return CreateConstantOperand(OPERAND_CONSTANT_Constant, value);
}

Operand* CreateNull() { return CreateConstantOperand(OPERAND_CONSTANT_Null); }

// There is no way to choose the number, so each call makes a distinct dependency of its type.
Operand* CreateDependency(DependencyType type) {
  CHECK(type > OPERAND_DEPENDENCY_NONE && type <= OPERAND_DEPENDENCY_Resource)
      << "Unreachable code " << static_cast<int32_t>(type);
  return new ImpliedDependency(type, dependency_counters[type].Next());
}

Operand* CreateOperandLike(const Operand* operand) {
  // Memory has to be tested first, since its own register type would give another operand in
  // memory: for a Spill the answer is a Temp.
  return IsInMemory(operand) ? CreateRegisterForMemoryOperand(operand)
                             : CreateOperand(operand->RegisterType());
}

Operand* CreateRegisterForMemoryOperand(const Operand* operand) {
  CHECK(IsInMemory(operand)) << *operand;
  switch (operand->RegisterType()) {
    case OPERAND_REGISTER_Spill:
      return CreateTempOperand();
    case OPERAND_REGISTER_ScalarSpill:
      return CreateScalarTempOperand();
    case OPERAND_REGISTER_Sheet:
      return CreateShiftOperand();
    default:
      // Ends the process. The return only satisfies the compiler.
      LOG(FATAL) << "Unreachable code " << *operand;
      return nullptr;
  }
}

Instruction* CreateInstruction(const Instruction* reference, Opcode opcode) {
  switch (opcode) {
// For the mnemonic add this becomes: case OPCODE_add: return new addInstruction(reference).
#define KORVANE_CASE(mnemonic, ...) \
  case OPCODE_##mnemonic:           \
    return new mnemonic##Instruction(reference);
    KORVANE_OPCODES(KORVANE_CASE)
#undef KORVANE_CASE
    default:
      return nullptr;
  }
}

// The opcode has to be one that CreateInstruction() knows, because the result is used without a
// test for null.
Instruction* CloneInstruction(const Instruction* instruction) {
  Instruction* const clone =
      CreateInstruction(instruction, instruction->Opcode());
  clone->set_modifiers(instruction->modifiers());
  for (Operand* input : instruction->Inputs()) clone->AddInput(input);
  // Outputs that are no registers, such as dependencies, are left out, so the clone can have fewer
  // than the original. Dependencies among the inputs are kept.
  for (const Operand* output : instruction->Outputs()) {
    if (output->IsRegister()) {
      clone->AddOutput(CreateOperand(output->RegisterType()));
    }
  }
  return clone;
}

bool IsNull(const Operand* operand) {
  return operand->ConstantType() == OPERAND_CONSTANT_Null;
}

bool IsInMemory(const Operand* operand) {
  return (operand->Meta() & OPERAND_SRAM) != 0;
}

Opcode NonAccumulatingOpcode(Opcode opcode) {
  switch (opcode) {
    case OPCODE_aadd:
      return OPCODE_add;
    case OPCODE_aaddfp:
      return OPCODE_addfp;
    default:
      return OPCODE_NONE;
  }
}

bool IsMove(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_copy, OPCODE_mov, OPCODE_mmov, OPCODE_set);
}

// Stops at the first producer that is no wider move, or where there is none. If st3 is a 16-bit
// move of st2, and st2 an 8-bit move of st1, the answer is st2.
Operand* SkipMovesBackward(Operand* operand) {
  while (operand->producer() != nullptr && IsMove(operand->producer()) &&
         operand->producer()->width() > 8) {
    operand = operand->producer()->Input(0);
  }
  return operand;
}

bool IsNeighbourRead(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_rdnx, OPCODE_rdny, OPCODE_rdnxyi);
}

bool IsVote(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_voteand, OPCODE_voteor);
}

bool IsLdpFamily(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_ldp, OPCODE_ldpm, OPCODE_ldd, OPCODE_lddm);
}

bool IsLduFamily(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_ldu, OPCODE_ldw);
}

bool IsStpFamily(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_stp, OPCODE_stpm, OPCODE_stdm,
                 OPCODE_stia);
}

bool IsStuFamily(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_stu, OPCODE_stw);
}

bool IsHighLevelLineBufferAccess(const Instruction* instruction) {
  return (instruction->Meta() & META_ACCUMULATE) != 0 ||
         IsOneOf(instruction, OPCODE_input, OPCODE_output);
}

// Names the two sums instead of testing META_ACCUMULATE, so other opcodes with that bit are not
// included.
bool IsImageAccess(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_input, OPCODE_output, OPCODE_aadd,
                 OPCODE_aaddfp);
}

bool IsLocalMemoryAccess(const Instruction* instruction) {
  return IsOneOf(instruction, OPCODE_load, OPCODE_store, OPCODE_ldc,
                 OPCODE_lut);
}

// rdny does so by its opcode, rdnxyi only if the bit is set: 0x101 in input 1 gives true, 0x001
// false. Where that input is no constant, the default of 0 makes the answer false.
bool ReadsNeighbourY(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_rdny ||
         (instruction->Opcode() == OPCODE_rdnxyi &&
          (instruction->ReadConstantInputOr(1, 0) & kNeighbourAlongY) != 0);
}

// Needs the interlock in output 0, and a transfer without one gives false. An interlock that has
// no reader, or whose first reader is not a stall, gives true.
bool IsUnstalledIo(const Instruction* instruction) {
  if (!instruction->IsLineBufferAccess()) return false;
  const Operand* const interlock = instruction->Output(0);
  if (interlock->RegisterType() != OPERAND_REGISTER_Interlock) return false;
  return interlock->consumers().empty() ||
         interlock->consumers().front()->Opcode() != OPCODE_stall;
}

}  // namespace korvane
