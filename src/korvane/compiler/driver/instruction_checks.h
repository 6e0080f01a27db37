#ifndef KORVANE_COMPILER_DRIVER_INSTRUCTION_CHECKS_H_
#define KORVANE_COMPILER_DRIVER_INSTRUCTION_CHECKS_H_

#include <string>

#include "korvane/compiler/representation/instruction.h"
#include "util/task/status.h"

namespace korvane::translation {

// The error of a program's author, with the instruction and its line.
util::Status Refuse(const Instruction& instruction, const std::string& fault);

// All bits count, whatever the instruction computes with.
bool IsZero(const Instruction& instruction, int input);

// What an instruction of a program's text can get wrong by itself.
util::Status CheckOperands(const Instruction& instruction);
// Numbers that would be others without their upper bits.
util::Status CheckNumbers(const Instruction& instruction);
// Integers for floats, and the other way round: no processor sees what a
// register holds.
util::Status CheckFormats(const Instruction& reader);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_INSTRUCTION_CHECKS_H_
