#include "korvane/compiler/analysis/dependency_analysis.h"

#include <algorithm>
#include <vector>

namespace korvane::translation {

bool DependencyAnalysis::DependsOn(const Instruction* consumer,
                                   const Instruction* producer) {
  if (consumer == nullptr || producer == nullptr) return false;
  if (consumer == producer) return true;
  // What is needed stands before.
  if (consumer->sequence_number() < producer->sequence_number()) return false;
  const std::pair key(producer, consumer);
  const auto known = answers_.find(key);
  if (known != answers_.end()) return known->second;
  const std::vector<Operand*>& inputs = consumer->Inputs();
  return answers_[key] = std::any_of(
             inputs.begin(), inputs.end(), [&](const Operand* input) {
               return DependsOn(input->producer(), producer);
             });
}

}  // namespace korvane::translation
