#ifndef KORVANE_COMPILER_TRANSLATION_WORKING_SET_SCHEDULER_H_
#define KORVANE_COMPILER_TRANSLATION_WORKING_SET_SCHEDULER_H_

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>

#include "korvane/compiler/translation/instruction_scheduler.h"

namespace korvane::translation {

// Prefers instructions that need no registers any more to those that need new
// ones. Registers of all lanes count far more than scalar ones. If asked, it
// also takes turns between scalar, vector and memory instructions, which run
// side by side.
class WorkingSetScheduler final : public BlockScheduler {
 public:
  explicit WorkingSetScheduler(bool takes_turns) : takes_turns_(takes_turns) {}

  std::unique_ptr<BlockScheduler> Clone() const override;
  Instruction* Select() override;
  IssueResult Issue(Instruction* instruction) override;

 private:
  enum Class { kScalar, kVector, kMemory, kClasses };
  static Class ClassOf(const Instruction& instruction);

  int64_t CostOf(const Instruction& instruction) const;
  int64_t ForwardCost(const Instruction& instruction) const;
  int64_t BackwardCost(const Instruction& instruction) const;
  int64_t ScarcityWeight(const Operand& operand) const;
  int32_t LiveCount(const Operand& operand) const;
  void AddLiveCount(const Operand& operand, int32_t change);

  const bool takes_turns_;
  // How many readers of a live value are left, or were issued already if the
  // schedule goes backwards. By register type.
  std::array<std::unordered_map<const Operand*, int32_t>, OPERAND_REGISTER_LAST>
      live_;
  std::array<int32_t, kClasses> turns_ = {};  // High for what ran lately.
};

// Orders a program so that it needs few registers at a time.
void MinimizeLiveness(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_WORKING_SET_SCHEDULER_H_
