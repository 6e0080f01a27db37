#ifndef KORVANE_COMPILER_TRANSLATION_INSTRUCTION_PRIORITY_H_
#define KORVANE_COMPILER_TRANSLATION_INSTRUCTION_PRIORITY_H_

#include <cstdint>
#include <unordered_map>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/latency_estimator.h"

namespace korvane::translation {

// When each instruction could run if the processor issued any number of them at
// once: as soon as possible, and as late as possible without making the whole
// slower. Numbers the program, whose values must be written before they are
// read.
class InstructionPriority {
 public:
  // For the block that begins with this instruction, both ends included, or for
  // all if it is null. A stall has to wait for its transfer as long as the
  // estimator says, everything else for one cycle.
  InstructionPriority(Program* program, const Instruction* block,
                      LatencyEstimator* estimator);

  // Of instructions in the block.
  int32_t AsapTime(const Instruction* instruction) const;
  int32_t AlapTime(const Instruction* instruction) const;

 private:
  struct Times {
    int32_t asap;
    int32_t alap;
  };

  int32_t EdgeLatency(const Instruction* producer,
                      const Instruction* consumer) const;
  int32_t FindAsapTime(const Instruction* instruction) const;
  int32_t FindAlapTime(const Instruction* instruction, int32_t latest) const;

  LatencyEstimator* const estimator_;
  std::unordered_map<const Instruction*, Times> times_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_INSTRUCTION_PRIORITY_H_
