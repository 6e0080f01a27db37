#ifndef KORVANE_COMPILER_REPRESENTATION_BLOCK_UTIL_H_
#define KORVANE_COMPILER_REPRESENTATION_BLOCK_UTIL_H_

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

// Blocks are parts of a program between two instructions: block_start and
// block_end, loop and endloop, or if and endif. A handle ties the two: the
// start writes it as output 0, the end reads it as input 0.
//
// Once a program has block gates, values cross a border only through these two.
// Behind some fixed operands, input k is an import and output k its export: the
// start takes values into the block, the end takes them out again.
//
//   if   handle0, null, t1 <- null, p0, t0;   // t0 is called t1 inside,
//     add t2 <- t1, 1;
//   endif null, null, t3 <- handle0, null, t2;  // and t3 after the block.
//
// Where a block only lets a value through, a placeholder stands for the export:
// a null or a null dependency. The value keeps its name then.
namespace korvane {

// The end of the block that this instruction starts, and the other way round.
// Null for null.
Instruction* GetBlockHandleTarget(const Instruction* start);
Instruction* GetBlockHandleSource(const Instruction* end);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_BLOCK_UTIL_H_
