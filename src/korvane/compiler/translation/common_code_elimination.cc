#include "korvane/compiler/translation/common_code_elimination.h"

#include <algorithm>

#include "absl/hash/hash.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/dead_code_elimination.h"

namespace korvane::translation {
namespace {

// Buffers are memories of their own until they have addresses.
std::string MemoryOf(const Instruction& access) {
  return IsHighLevelLineBufferAccess(&access) || IsLocalMemoryAccess(&access)
             ? access.Input(0)->ToString()
             : "";
}

// Whether an instruction gives the same for the same inputs, as long as nobody
// writes memory.
bool IsRepeatable(const Instruction& instruction) {
  const bool reads_scalar_status = (instruction.Opcode() == OPCODE_rdstat ||
                                    instruction.Opcode() == OPCODE_srdstat) &&
                                   instruction.IsScalar();
  return !instruction.HasSideEffects() && !IsBlockBoundary(&instruction) &&
         (instruction.Meta() & META_DECLARATION) == 0 && !reads_scalar_status;
}

std::vector<const Operand*> DependenciesOf(const Instruction& instruction) {
  std::vector<const Operand*> dependencies;
  for (const Operand* input : instruction.Inputs()) {
    if (!input->IsData()) dependencies.push_back(input);
  }
  std::sort(dependencies.begin(), dependencies.end());
  return dependencies;
}

}  // namespace

void CommonCodeElimination::Translate() {
  program_->RenumberInstructions();
  for (Instruction* instruction : program_->instructions()) {
    if (instruction->IsStore()) {
      last_stores_[MemoryOf(*instruction)] = instruction->sequence_number();
    }
    if (!IsCandidate(*instruction)) continue;
    const Instruction* const earlier = FindEquivalent(instruction);
    if (earlier == nullptr) {
      Add(instruction);
    } else {
      Operand* const output = instruction->Output(0);
      program_->Keep(output);
      ReplaceAllUses(output, earlier->Output(0));
    }
  }
  DeadCodeElimination(program_).Translate();
}

bool CommonCodeElimination::IsCandidate(const Instruction& instruction) const {
  return IsRepeatable(instruction) && instruction.Outputs().size() == 1 &&
         !HasLiveStartImport(instruction.Output(0)) &&
         !(options_.skips_memory_outputs && IsInMemory(instruction.Output(0)));
}

void CommonCodeElimination::Add(Instruction* instruction) {
  instructions_[Hash(instruction)].push_back(instruction);
}

void CommonCodeElimination::RemoveEquivalents(const Instruction* instruction) {
  instructions_.erase(Hash(instruction));
}

Instruction* CommonCodeElimination::FindEquivalent(
    const Instruction* instruction) {
  const auto candidates = instructions_.find(Hash(instruction));
  if (candidates == instructions_.end()) return nullptr;
  for (Instruction* candidate : candidates->second) {
    const int32_t distance =
        instruction->sequence_number() - candidate->sequence_number();
    if (distance < 0) continue;
    const Operand* const output = instruction->Output(0);
    const Operand* const earlier = candidate->Output(0);
    if (output->IsPredicate() && distance > options_.predicate_window) continue;
    // The scalar unit cannot read lanes, and what a block gives to lanes is in
    // their registers.
    if ((output->IsScalar() != earlier->IsScalar() &&
         (output->IsScalar() || HasLiveEndImport(output))) ||
        AreImportedTogether(output, earlier)) {
      continue;
    }
    if (candidate->block_head() == instruction->block_head() &&
        !IsOverwrittenSince(instruction, candidate) &&
        (candidate == instruction || HaveEqualInputs(candidate, instruction))) {
      return candidate;
    }
  }
  return nullptr;
}

bool CommonCodeElimination::IsOverwrittenSince(
    const Instruction* load, const Instruction* candidate) const {
  if (!load->IsLoad()) return false;
  if (DependenciesOf(*load) != DependenciesOf(*candidate)) return true;
  const auto store = last_stores_.find(MemoryOf(*load));
  return store != last_stores_.end() &&
         store->second > candidate->sequence_number();
}

// --- Equality

size_t CommonCodeElimination::Hash(const Instruction* instruction) {
  const auto known = hashes_.find(instruction->id());
  if (known != hashes_.end()) return known->second;
  std::vector<size_t> inputs;
  for (const Operand* input : instruction->Inputs()) {
    if (input->IsData()) inputs.push_back(Hash(input));
  }
  if ((instruction->Meta() & META_COMMUTATIVE) != 0 && inputs.size() >= 2) {
    std::sort(inputs.begin(), inputs.begin() + 2);
  }
  const size_t hash = absl::HashOf(static_cast<int>(instruction->Opcode()),
                                   instruction->modifiers().mask(), inputs);
  hashes_.emplace(instruction->id(), hash);
  return hash;
}

size_t CommonCodeElimination::Hash(const Operand* operand) {
  const Instruction* const producer = operand->producer();
  return producer != nullptr && producer->Outputs().size() == 1
             ? Hash(producer)
             : absl::HashOf(operand->ToString());
}

bool CommonCodeElimination::AreOperandsEqual(const Operand* a,
                                             const Operand* b) {
  if (a == b) return true;
  if (a->producer() != nullptr && b->producer() != nullptr) {
    return FindOutputIndex(a->producer(), a) ==
               FindOutputIndex(b->producer(), b) &&
           AreEqual(a->producer(), b->producer());
  }
  // Two registers of one name can have different values.
  return a->producer() == b->producer() && !a->IsRegister() &&
         a->Type() == b->Type() && a->Type() != OPERAND_TYPE_PLACEHOLDER &&
         a->Meta() == b->Meta() && a->ConstantType() == b->ConstantType() &&
         a->ToString() == b->ToString();
}

// What two loads find depends on when they look.
bool CommonCodeElimination::AreEqual(const Instruction* a,
                                     const Instruction* b) {
  if (a == b) return true;
  if (!IsRepeatable(*a) || a->IsLoad()) return false;
  const std::pair<int32_t, int32_t> pair = std::minmax({a->id(), b->id()});
  if (equal_pairs_.count(pair) != 0) return true;
  if (Hash(a) != Hash(b) || !HaveEqualInputs(a, b)) return false;
  equal_pairs_.insert(pair);
  return true;
}

// A predicate's bits are not those of a number.
bool CommonCodeElimination::HaveEqualInputs(const Instruction* a,
                                            const Instruction* b) {
  if (a->Opcode() != b->Opcode() || a->modifiers() != b->modifiers() ||
      a->Output(0)->IsPredicate() != b->Output(0)->IsPredicate() ||
      a->GetNumDataInputs() != b->GetNumDataInputs()) {
    return false;
  }
  const auto equal = [&](int a_index, int b_index) {
    return AreOperandsEqual(a->Input(a_index), b->Input(b_index));
  };
  const int count = a->GetNumDataInputs();
  const auto rest_is_equal = [&](int first) {
    for (int i = first; i < count; ++i) {
      if (!equal(i, i)) return false;
    }
    return true;
  };
  return rest_is_equal(0) ||
         ((a->Meta() & META_COMMUTATIVE) != 0 && count >= 2 && equal(0, 1) &&
          equal(1, 0) && rest_is_equal(2));
}

}  // namespace korvane::translation
