#ifndef KORVANE_COMPILER_REPRESENTATION_CREATION_H_
#define KORVANE_COMPILER_REPRESENTATION_CREATION_H_

#include <cstdint>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"

// New operands and instructions for the passes of the compiler:
//
//   Instruction* shl = CreateInstruction(old_instruction, OPCODE_shl);
//   shl->AddInput(value);
//   shl->AddInput(CreateConstantOperand(OPERAND_CONSTANT_Constant, 2));
//   shl->AddOutput(CreateOperandLike(value));
//
// They belong to no program yet. Threads may create them side by side.
namespace korvane {

// Asks for a number that no other register of this type got this way. These
// begin with 1000, whatever program they are for.
inline constexpr int64_t kNextNumber = -1;

// All types from Temp to Vote.
Operand* CreateOperand(RegisterType type, int64_t number = kNextNumber);
Operand* CreateTempOperand(int64_t number = kNextNumber);
Operand* CreateShiftOperand(int64_t number = kNextNumber);
Operand* CreatePredicateOperand(int64_t number = kNextNumber);
Operand* CreateScalarTempOperand(int64_t number = kNextNumber);
Operand* CreateScalarPredicateOperand(int64_t number = kNextNumber);
Operand* CreateInterlockOperand(int64_t number = kNextNumber);
Operand* CreateSpillOperand(int64_t number = kNextNumber);
Operand* CreateScalarSpillOperand(int64_t number = kNextNumber);
Operand* CreateSheetOperand(int64_t number = kNextNumber);
Operand* CreateSheetGeneratorOperand(int64_t number = kNextNumber);
Operand* CreateHandleOperand(int64_t number = kNextNumber);

// A ScalarTemp or Temp, a ScalarPredicate or Predicate.
Operand* CreateTemp(bool scalar);
Operand* CreatePredicate(bool scalar);

// All types but symbols, which the program has: see
// Program::GetSymbolOperand().
Operand* CreateConstantOperand(ConstantType type, int64_t value = 0);
Operand* CreateNumber(int64_t value);  // Of the type Constant.
Operand* CreateNull();                 // Fills a place that is not used.
Operand* CreateDependency(DependencyType type);

// A register that can hold the operand's value. What lives in memory is
// answered with the type that it is loaded into: Temp, ScalarTemp or Shift.
Operand* CreateOperandLike(const Operand* operand);
Operand* CreateRegisterForMemoryOperand(const Operand* operand);

// Null for what is no mnemonic. About the reference, see Instruction.
Instruction* CreateInstruction(const Instruction* reference, Opcode opcode);
// Reads the same operands, but writes registers of its own.
Instruction* CloneInstruction(const Instruction* instruction);

// aadd without the buffer is add. NONE for what accumulates nothing.
Opcode NonAccumulatingOpcode(Opcode opcode);

// --- Kinds of operands

bool IsNull(const Operand* operand);
// Whether it lives in memory, not in a register file.
bool IsInMemory(const Operand* operand);

// --- Families of opcodes

bool IsMove(const Instruction* instruction);  // copy, mov, mmov, set
// What was moved to get here, but for moves of 8 bits, which may cut off some.
Operand* SkipMovesBackward(Operand* operand);
bool IsNeighbourRead(const Instruction* instruction);  // rdnx, rdny, rdnxyi
bool IsVote(const Instruction* instruction);           // voteand, voteor
bool IsLdpFamily(const Instruction* instruction);      // ldp, ldpm, ldd, lddm
bool IsLduFamily(const Instruction* instruction);      // ldu, ldw
bool IsStpFamily(const Instruction* instruction);      // stp, stpm, stdm, stia
bool IsStuFamily(const Instruction* instruction);      // stu, stw
// aadd and its kin, input, output.
bool IsHighLevelLineBufferAccess(const Instruction* instruction);
// Those that have coordinates. Sums in local memory have none.
bool IsImageAccess(const Instruction* instruction);
// load, store, ldc, lut.
bool IsLocalMemoryAccess(const Instruction* instruction);
// Whether the neighbour is above or below.
bool ReadsNeighbourY(const Instruction* instruction);
// A transfer whose end no stall waits for.
bool IsUnstalledIo(const Instruction* instruction);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_CREATION_H_
