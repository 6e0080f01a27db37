#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_UTIL_MACHINE_SPECIFIC_UTIL_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_UTIL_MACHINE_SPECIFIC_UTIL_H_

#include <cstdint>
#include <utility>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// What the words of a stencil processor ask of an instruction: where its
// operands travel, and which lanes of the word it takes.
namespace korvane::translation {

// --- Operands

// Whether it goes into a word's field for immediate values.
bool IsImmediateOperand(const Operand* operand);
bool IsScalarRegisterOperand(const Operand* operand);
// Whether it is a PatchOperand.
bool IsPatch(const Operand* operand);

// Whether a memory access is for all lanes of a group. The input has a bit for
// each of them.
bool SelectsAllLanes(const Instruction& access, int mask_input,
                     int32_t lane_group_size);

// The input of a vector instruction that all lanes get from the scalar unit,
// and the one that is an immediate value. Null if there is none; a word has
// room for one value.
Operand* GetBroadcastOperand(const Instruction* instruction);
Operand* GetImmediateOperand(const Instruction* instruction);

// Predicates that must have the number of a data register: input 0 that of
// input 1, and output 1 that of output 0.
bool HasNamedPredicateInput(const Instruction* instruction,
                            bool relaxed = false);
bool FusedHasNamedPredicateInput(const Instruction* fused);
bool HasNamedPredicateOutput(const Instruction* instruction,
                             bool relaxed = false);

// Exchanges an input, also in the parts of a pair, which have their own lists.
void ReplaceInputInParts(Instruction* instruction, Operand* old_operand,
                         Operand* new_operand);

// --- Lanes of a word

// One bit for each. Two instructions that share one cannot be in the same word.
int GetSlotResources(const Instruction* instruction);

// --- Encodings

// The width and height of a region, up to 31 each, in one number.
int32_t PackXYExtent(int32_t x0, int32_t y0, int32_t x1, int32_t y1);
std::pair<int32_t, int32_t> UnpackXYExtent(int32_t extent);
void SetBitField(uint16_t* word, int32_t offset, int32_t length, int64_t value);

// Lanes see each other in a ring along each axis. The halo, if the value has
// one, belongs to it.
int32_t RingLength(
    const common::hardware::StencilProcessorDescription& processor,
    int32_t axis, bool has_halo);
// To the same lane, maybe the other way round.
int32_t ShorterWay(int32_t distance, int32_t ring_length);

struct NeighbourRead {
  int32_t axis;      // 0 for x, 1 for y.
  int32_t distance;  // In lanes, any.
  int32_t edge_mask = 0;
  Operand* source;
  Operand* fallback = nullptr;  // For the lanes that the mask names.
  Operand* result = nullptr;    // The caller adds it if there is none.
};
// New instructions that read another lane's value, in their order. They stand
// for the given one, and aren't linked. One reaches only as far as the
// processor can.
std::vector<Instruction*> CreateNeighborReads(
    const common::hardware::StencilProcessorDescription& processor,
    const Instruction* instruction, const NeighbourRead& read);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_UTIL_MACHINE_SPECIFIC_UTIL_H_
