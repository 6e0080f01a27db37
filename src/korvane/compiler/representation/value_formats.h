#ifndef KORVANE_COMPILER_REPRESENTATION_VALUE_FORMATS_H_
#define KORVANE_COMPILER_REPRESENTATION_VALUE_FORMATS_H_

#include <cstdint>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

// How instructions read and write values. A register doesn't tell: it has bits,
// and each reader makes of them what it needs.
namespace korvane {

// How many bits of a value, from the lowest one on, the instruction depends on.
// That need not be its own width:
//
//   output.b32 __out[x+t0][y][0] <- t1;   // 16 of t0, which is a place
//   unpack t2, t3 <- t1;                  // 32 of t1
//
// Who reads more bits than an instruction has written finds copies of the sign
// there, or zeros. A block reads all bits of what gets another name in it, and
// none of what it only lets through.
int32_t BitsRead(const Instruction& reader, const Operand* value);

// By the reader that needs most.
int32_t BitsRead(const Operand* value);

// Whether it takes numbers for ones with a sign. abs does so unasked.
bool ReadsSign(const Instruction& reader);

// Places, conditions and what i2f converts are integers.
bool ReadsFloat(const Instruction& reader, int input);
// What compares floats answers with 1 or 0.
bool WritesFloat(const Instruction& writer);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_VALUE_FORMATS_H_
