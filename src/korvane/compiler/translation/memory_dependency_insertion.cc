/*
 * Adds dependency edges between memory accesses. For sheets, the reads and the writes of each
 * buffer are taken separately, split by phase and then chained from round to round by OrderRounds.
 * For the scalar and the private memory, OrderMemory walks through the program once each, with a
 * pair of predicates that tells which instructions count.
 */
#include "korvane/compiler/translation/memory_dependency_insertion.h"

#include <cstdint>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/analysis/traversal_info.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/translation/util/dependency_edges.h"

namespace korvane::translation {
namespace {

// All accesses of a round follow all of the round before.
void OrderRounds(const TraversalInfo& info,
                 const std::vector<Instruction*>& accesses) {
  // Only neighbouring rounds get edges. For rounds 0, 0, 1, 2 the third access follows the first
  // two, and the fourth follows the third alone, which puts it behind the others as well. This
  // needs accesses that are sorted by round.
  std::vector<Instruction*> previous, current;
  for (Instruction* access : accesses) {
    const int32_t round = info.BaseIterationOf(access);
    if (!current.empty()) {
      const int32_t current_round = info.BaseIterationOf(current.front());
      CHECK_GE(round, current_round) << *access;
      if (round > current_round) {
        previous.swap(current);
        current.clear();
      }
    }
    for (Instruction* earlier : previous) AddGenericDependency(earlier, access);
    current.push_back(access);
  }
}

struct Memory {
  bool (*is_load)(const Instruction*);
  bool (*is_store)(const Instruction*);
};
constexpr Memory kScalarMemory = {IsLduFamily, IsStuFamily};
constexpr Memory kPrivateMemory = {IsLdpFamily, IsStpFamily};

void OrderMemory(const Program& program, const Memory& memory) {
  Instruction* last_store = nullptr;
  std::vector<Instruction*> loads;  // Since then.
  for (Instruction* instruction : program.instructions()) {
    if (memory.is_load(instruction)) {
      AddGenericDependency(last_store, instruction);
      // Loads get no edges among themselves here, only to the stores around them.
      loads.push_back(instruction);
    } else if (memory.is_store(instruction)) {
      AddGenericDependency(last_store, instruction);
      for (Instruction* load : loads) AddGenericDependency(load, instruction);
      // Later stores follow these loads through this one.
      loads.clear();
      last_store = instruction;
    }
  }
}

}  // namespace

void MemoryDependencyInsertion::Translate() {
  const TraversalInfo info(program_);
  using Phase = TraversalInfo::Phase;
  for (size_t buffer = 0; buffer < program_->buffers().size(); ++buffer) {
    for (const auto* accesses : {&info.Reads(buffer), &info.Writes(buffer)}) {
      for (const Phase phase :
           {Phase::kBeforeLoop, Phase::kInLoop, Phase::kBehindLoop}) {
        OrderRounds(info, info.Select(*accesses, phase));
      }
    }
  }
  OrderMemory(*program_, kScalarMemory);
  OrderMemory(*program_, kPrivateMemory);
}

}  // namespace korvane::translation
