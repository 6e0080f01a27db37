#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_LOOP_UTIL_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_LOOP_UTIL_H_

#include <cstdint>
#include <vector>

#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

// Loops, and the values that they carry from round to round. block_util.h tells
// where loop and endloop have them.
namespace korvane::translation {

// --- Carried values

// Null if no endloop reads the value.
Operand* GetLoopTopValue(const Operand* bottom);
Operand* GetLoopBottomValue(const Operand* top);
Operand* GetLoopExitValue(const Instruction* loop, const Operand* initial);
Operand* GetLoopOutputForInput(const Instruction* loop, const Operand* input);
Operand* GetLoopInputForOutput(const Instruction* loop, const Operand* output);

struct LoopCarriedValue {
  Operand* top;
  Operand* bottom;  // The caller must produce it in the loop.
};
// With a new exit value, or the given one.
LoopCarriedValue AddLoopCarriedValue(Instruction* loop, Operand* initial,
                                     Operand* exit = nullptr);

// The first reader of a value, behind the ends of blocks that it passes.
Instruction* GetFirstConsumerAcrossLoop(const Operand* operand);

// --- New loops, and what they count

// An empty loop just before an instruction. Returns its start.
Instruction* CreateLoop(Instruction* before, Operand* start, Operand* limit,
                        Operand* step);
Instruction* CreateLoop(Instruction* before, Operand* start, Operand* limit,
                        Operand* step, const InstructionModifiers& modifiers);

// As they were before they were moved.
Operand* GetLoopStart(const Instruction* loop);
Operand* GetLoopEnd(const Instruction* loop);

// Whether the body writes the counter, the limit or the step, to skip or end
// rounds.
bool ChangesItsRounds(const Instruction* loop);

struct LoopBounds {
  int32_t start;
  int32_t limit;
  int32_t step;
};
// False for what is no loop, and where the body changes them.
bool HasConstantLoopBounds(const Instruction* instruction);
LoopBounds GetConstantLoopBounds(const Instruction* loop);
// How often the body runs.
int64_t CountRounds(const LoopBounds& bounds);
// Whether start and limit are inferred to have one value each.
bool HasExactLoopBounds(const Instruction* instruction);

// --- Loops over the image

// The one that walks along an axis; null if the program has none.
Instruction* FindTraversalLoop(const Program& program, int32_t axis);
// The loops around accesses to sheets at their counter, once for each access.
std::vector<Instruction*> CollectSheetAccessLoops(const Program& program);
// The loops whose counter leads to a sheet in a few steps.
std::vector<Instruction*> CollectSheetLoadLoops(const Program& program);

// --- Dependence

// Whether a value may differ from round to round.
bool IsLoopDependent(const Instruction* loop, const Operand* operand);
// Whether an instruction could stand before its block: alone, or together with
// the instructions that it depends on.
bool IsHoistable(const Instruction* instruction, bool with_producers);

// scale * base + offset, whose offset is only known to lie between bounds.
struct AffineExpression {
  Operand* base = nullptr;
  int32_t scale = 1;
  Bounds offset = Bounds(0);
};
// Whether the operand is such a function of the expression's base. Then the
// rest is filled in.
bool MatchAffineExpression(const Program& program, const Operand* operand,
                           AffineExpression* expression);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_LOOP_UTIL_H_
