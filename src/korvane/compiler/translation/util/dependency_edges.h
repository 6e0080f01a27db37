#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_DEPENDENCY_EDGES_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_DEPENDENCY_EDGES_H_

#include <cstdint>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"

// Says that one instruction must run after another although no value ties them,
// such as a load after a store to the same memory. Like values, dependencies
// cross the borders of blocks only through their ends; see block_util.h.
namespace korvane::translation {

// Between two instructions that see each other. What follows a block start
// follows the whole block. An instruction has one dependency of each type, for
// all that wait for it. Returns it; null if both are the same instruction.
Operand* AddDependency(DependencyType type, Instruction* producer,
                       Instruction* consumer);

// Between instructions anywhere in a program: the edge ties the blocks around
// them that lie side by side. Does nothing if one is null.
void AddDependencyAtCommonLevel(DependencyType type, Instruction* producer,
                                Instruction* consumer);
inline void AddGenericDependency(Instruction* producer, Instruction* consumer) {
  AddDependencyAtCommonLevel(OPERAND_DEPENDENCY_Generic, producer, consumer);
}

// For a consumer in the producer's block or deeper. Only the consumer waits,
// not the blocks around it.
void AddNestedDependency(DependencyType type, Instruction* producer,
                         Instruction* consumer);

// Puts something in front of the instruction that does nothing but wait, for
// dependencies that many share.
Instruction* InsertMemdep(Instruction* before);

// For instructions that use one resource in turn. If the producer lies in a
// block, memdeps lead the dependency through it.
void AddResourceDependency(Instruction* producer, Instruction* consumer);

// The ids of an instruction's dependencies. Equal for two accesses to memory
// that nothing has to run in between.
std::vector<int32_t> FindDependencies(const Instruction& instruction);

// Appends what an instruction waits for, looking through memdeps. If asked, it
// waits for none of them from then on.
void CollectDependencyProducers(Instruction* instruction,
                                std::vector<Instruction*>* producers,
                                bool detach);

// Lets a transfer wait only for those that it may get in the way of.
void RebuildIoDependencies(Instruction* instruction);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_DEPENDENCY_EDGES_H_
