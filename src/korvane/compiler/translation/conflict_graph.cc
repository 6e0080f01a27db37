#include "korvane/compiler/translation/conflict_graph.h"

#include <algorithm>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {
namespace {

// The inputs of an instruction that matter here, each once.
std::vector<Operand*> Select(const std::vector<Operand*>& operands,
                             const std::set<RegisterType>& kinds) {
  std::vector<Operand*> selected;
  for (Operand* operand : operands) {
    if (operand->IsRegister() && operand->producer() != nullptr &&
        (kinds.empty() || kinds.count(operand->RegisterType()) > 0) &&
        std::find(selected.begin(), selected.end(), operand) ==
            selected.end()) {
      selected.push_back(operand);
    }
  }
  return selected;
}

// What a value needs. An allocator may take a register with a halo for one that
// can do without, and the other way round.
uint32_t NeedsOf(const Operand* operand) {
  return operand->Meta() & ~static_cast<uint32_t>(OPERAND_HALO);
}

}  // namespace

OutputReference::OutputReference(const Operand* operand)
    : producer(operand->producer()) {
  CHECK(operand->IsRegister()) << *operand;
  CHECK(producer != nullptr) << *operand;
  output_index = FindOutputIndex(producer, operand);
  CHECK_NE(output_index, -1) << *operand;
}

std::ostream& operator<<(std::ostream& stream,
                         const OutputReference& reference) {
  return stream << *reference.AsOperand() << "[" << *reference.producer << ":"
                << reference.output_index << "]";
}

ConflictGraph::ConflictGraph(const Program& program,
                             const std::set<RegisterType>& kinds) {
  std::map<uint32_t, std::set<OutputReference>> live_by_needs;
  const std::list<Instruction*>& instructions = program.instructions();
  for (auto it = instructions.rbegin(); it != instructions.rend(); ++it) {
    for (const Operand* output : Select((*it)->Outputs(), kinds)) {
      live_by_needs[NeedsOf(output)].erase(OutputReference(output));
    }
    std::vector<OutputReference> inputs;
    for (const Operand* input : Select((*it)->Inputs(), kinds)) {
      inputs.emplace_back(input);
    }
    for (const OutputReference& input : inputs) {
      const std::set<OutputReference>& live =
          live_by_needs[NeedsOf(input.AsOperand())];
      if (live.count(input) == 0) {
        for (const OutputReference& other : live) {
          AddConflict(input, other, kOverlap);
        }
      }
    }
    for (const OutputReference& input : inputs) {
      const uint32_t needs = NeedsOf(input.AsOperand());
      for (const OutputReference& other : inputs) {
        if (NeedsOf(other.AsOperand()) == needs && other < input) {
          AddConflict(input, other, kSameInstruction);
        }
      }
      live_by_needs[needs].insert(input);
    }
  }
}

void ConflictGraph::AddConflict(const OutputReference& a,
                                const OutputReference& b, int32_t weight) {
  CHECK(!(a == b)) << a;
  CHECK_EQ(NeedsOf(a.AsOperand()), NeedsOf(b.AsOperand()));
  for (int32_t* stored : {&conflicts_[a][b], &conflicts_[b][a]}) {
    *stored = std::max(*stored, weight);
  }
}

int32_t ConflictGraph::Weight(const OutputReference& a,
                              const OutputReference& b) const {
  const Conflicts* const conflicts = Find(a);
  if (conflicts == nullptr) return 0;
  const auto found = conflicts->find(b);
  return found == conflicts->end() ? 0 : found->second;
}

const ConflictGraph::Conflicts* ConflictGraph::Find(
    const OutputReference& value) const {
  const auto found = conflicts_.find(value);
  return found == conflicts_.end() ? nullptr : &found->second;
}

void ConflictGraph::RemoveNode(const OutputReference& value) {
  const auto found = conflicts_.find(value);
  if (found == conflicts_.end()) return;
  for (const auto& [other, weight] : found->second) {
    conflicts_.at(other).erase(value);
  }
  conflicts_.erase(found);
}

}  // namespace korvane::translation
