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
//
// A loop is a block between a loop and an endloop:
//
//   place  loop input     loop output   endloop input   endloop output
//   0      null           handle        handle          null
//   1      start          counter       counter         counter behind the loop
//   2      limit          null          limit           null
//   3      step           null          step            null
//   4...   initial value  top value     bottom value    exit value
//
// A round sees the top value, and leaves the bottom value for the next one.
namespace korvane {

inline constexpr int kLoopCounter = 1;
inline constexpr int kLoopLimit = 2;
inline constexpr int kLoopStep = 3;

bool IsBlockBoundary(const Instruction* instruction);
// The end of the block that this instruction starts, and the other way round.
// Null for null.
Instruction* GetBlockHandleTarget(const Instruction* start);
Instruction* GetBlockHandleSource(const Instruction* end);
Operand* GetBlockHandle(const Instruction* boundary);

// --- Imports and exports

// Where they begin among the inputs and outputs of a boundary.
int GetBlockImportIndex(const Instruction* boundary);
int GetBlockExportIndex(const Instruction* boundary);
// The input at the output's place; null if the instruction doesn't write it.
Operand* GetInputForOutput(const Instruction* instruction,
                           const Operand* output);
// Whether a placeholder, or nothing, stands for the export of this input.
bool IsBlockExportUnused(const Instruction* boundary, int input);
// Whether that is so at both ends of its block: then it only lets the value
// through.
bool IsImportUnnamed(const Instruction* boundary, int input);

// Adds a value with a name of its own behind the boundary.
void AddBlockImportExport(Instruction* boundary, Operand* input,
                          Operand* output);
// Lets a value through both ends of a block, unless its start does so already.
void ImportIntoBlock(Instruction* start, Operand* operand);
// Makes a value visible where these instructions read it: every block between
// has to let it through.
void ImportForConsumer(Operand* operand, const Instruction* consumer);
void ImportForAllConsumers(Operand* operand);

// Removes a value's first import and its export from both ends of the block.
void RemoveBlockImport(Instruction* start, const Operand* operand);
// Removes what nobody reads in the block nor behind it. False if there is none.
bool PruneUnusedBlockImports(Instruction* start);

// Whether all rounds of the loop are one step apart. Its block may write the
// counter and the step, too.
bool KeepsItsStep(const Instruction& loop);

// --- Places

// Whether the inner block lies in the outer one, at any depth. Null stands for
// the program, which is around everything. The outer one must be a start.
bool IsSurroundingBlock(const Instruction* outer, const Instruction* inner);
bool IsSurroundingOrSameBlock(const Instruction* outer,
                              const Instruction* inner);
// The block where a value is defined. What a start exports is defined inside,
// what an end exports outside. The operand must have a producer.
Instruction* GetProducerBlock(const Operand* operand);
// The instruction itself or the block around it that lies directly in this
// block; null if none does.
Instruction* GetAncestorInBlock(Instruction* instruction,
                                const Instruction* block);
bool ContainsNestedBlock(const Instruction* start);
// Moves an instruction to just before the block around it.
void HoistOutOfBlock(Instruction* instruction);
// Deletes a block and all that is in it, which nobody outside may read.
void RemoveBlock(Instruction* start);

// --- How boundaries use a value

bool HasBlockStartConsumer(const Operand* operand);
bool HasBlockEndConsumer(const Operand* operand);
bool HasBlockBoundaryConsumer(const Operand* operand);
// Whether it is a boundary that lets the value through, also if that is a limit
// of its loop, too.
bool IsImportedBy(const Instruction* consumer, const Operand* operand);
// Whether a block takes in both. One cannot replace the other then: its loop
// may change only one of them.
bool AreImportedTogether(const Operand* a, const Operand* b);
// Whether the block gives the value no name of its own.
bool ImportsOnlyAsPlaceholder(const Instruction* boundary,
                              const Operand* operand);
// Whether some start, or end, does.
bool HasLiveStartImport(const Operand* operand);
bool HasLiveEndImport(const Operand* operand);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_BLOCK_UTIL_H_
