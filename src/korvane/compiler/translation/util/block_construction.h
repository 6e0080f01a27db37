#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_BLOCK_CONSTRUCTION_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_BLOCK_CONSTRUCTION_H_

#include <cstdint>
#include <string_view>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

// Makes blocks, and takes values across their borders. About blocks and their
// imports see block_util.h. Programs must be numbered where values get new
// names.
namespace korvane::translation {

// --- Blocks as people write them: "if <- p0; ... endif;", "loop st1 <- 0, 4,
// 1; ... endloop;". These complete both ends.

void LinkIf(Instruction* if_start, Instruction* if_end);
// Those who read the counter behind the loop get its last value.
void LinkLoop(Instruction* loop, Instruction* endloop);
// Ties two ends by a new handle.
void LinkBlockPair(Instruction* start, Instruction* end);

// --- New blocks

// An empty one just before the instruction. Returns the if.
Instruction* CreateIfBlock(Instruction* before, Operand* condition);
// The program's first block for this symbol; null if there is none.
Instruction* FindIfOnSymbol(const Program& program, std::string_view name);
Instruction* GetOrCreateIfOnSymbol(Program* program, Instruction* before,
                                   std::string_view name);

// --- Values across blocks

// Gives a value a name of its own inside a block, and uses it there. Returns
// that name; fixed operands of the block's start keep theirs.
Operand* ImportLiveIntoBlock(Instruction* start, Operand* operand);
// The same for a value that the block changes. What a fixed operand of its
// start holds is copied first: a condition or a limit stays what it was.
Operand* ImportVariableIntoBlock(Instruction* start, Operand* operand);

// Makes one variable of several definitions of a register. All readers get the
// latest definition that reaches them, whatever blocks lie between.
void ThreadValueThroughBlocks(const std::vector<Operand*>& versions);

// The last definition before a block's start that can be seen there, of a
// register with these OperandMeta flags and this number. Null if there is none.
Operand* FindVisibleDefinition(const Program& program, uint32_t meta,
                               int64_t number, const Instruction* start);
// The same for the scalar position on an axis.
Operand* FindScalarPositionDefinition(const Program& program, int64_t axis,
                                      const Instruction* start);

// Replaces scalar positions by registers. They begin with 0 if asked; else the
// program must write them before it reads them.
void ReplacePositionOperands(Program* program, bool starts_with_0);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_BLOCK_CONSTRUCTION_H_
