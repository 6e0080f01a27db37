#ifndef KORVANE_COMPILER_ANALYSIS_DEPENDENCY_ANALYSIS_H_
#define KORVANE_COMPILER_ANALYSIS_DEPENDENCY_ANALYSIS_H_

#include <map>
#include <utility>

#include "korvane/compiler/representation/instruction.h"

namespace korvane::translation {

// Tells which instructions need which others. Remembers its answers, so make a
// new one when the program has changed. The program must be numbered.
class DependencyAnalysis {
 public:
  // Whether the consumer is the producer, or reads anything that was computed
  // from its results. False if either is null.
  bool DependsOn(const Instruction* consumer, const Instruction* producer);

 private:
  // By producer and consumer.
  std::map<std::pair<const Instruction*, const Instruction*>, bool> answers_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_ANALYSIS_DEPENDENCY_ANALYSIS_H_
