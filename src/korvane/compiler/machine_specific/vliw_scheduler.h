#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_VLIW_SCHEDULER_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_VLIW_SCHEDULER_H_

#include <cstdint>
#include <deque>
#include <list>
#include <memory>
#include <vector>

#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Puts the instructions of a program into words, which the processor issues one
// in each cycle. Each has a slot for the scalar unit, one for the math unit,
// and one or two for memory.
void ScheduleWords(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Program* program);

// The policy behind it. Begins with the last word, and with the last slot of
// each. A slot gets the first instruction that may share the word with those it
// has: they need units of their own, and all take the same number and the same
// scalar. Empty slots get a nop.
class VliwBlockScheduler final : public BlockScheduler {
 public:
  explicit VliwBlockScheduler(const TranslatorOptions& options);

  std::unique_ptr<BlockScheduler> Clone() const override;
  Instruction* Select() override;
  IssueResult Issue(Instruction* instruction) override;
  void AfterIssue() override;
  bool AddReady(Instruction* instruction) override;
  void UpdateReady() override;
  bool IsDone() const override;

 private:
  // The word that is being filled.
  struct OpenWord {
    std::list<Instruction*> slots;  // Those behind `next_slot`.
    int resources = 0;              // See GetSlotResources().
    Operand* immediate = nullptr;
    Operand* broadcast = nullptr;
    bool is_empty = true;
    // What instructions before the word still have to wait for.
    std::vector<Operand*> unresolved;
  };

  bool IsAtWordStart() const { return word_.slots.empty(); }
  int next_slot() const {
    return static_cast<int>(slots_.size() - word_.slots.size()) - 1;
  }
  int SlotOf(const Instruction* instruction) const;
  int32_t LatencyOf(const Instruction* instruction) const;
  bool FitsIntoWord(const Instruction* instruction) const;
  bool HasFreePort(const Instruction* instruction) const;
  void TakeRoom(const Instruction* instruction);
  void CloseWord(IssueResult* result);

  const TranslatorOptions options_;
  // What words of the hardware ask for. Others only show the order.
  const bool shares_no_ports_;
  const bool shares_operands_;
  std::vector<std::list<Instruction*>> slots_;  // What is ready for each.
  std::list<Instruction*> declarations_;        // These need no slot.
  // What will be ready after the next word, after the one before it, and so on.
  std::deque<std::vector<Instruction*>> delayed_;
  OpenWord word_;
  bool has_closed_word_ = false;
  // About the word behind this one.
  bool loads_memory_ = false;
  bool loads_from_register_ = false;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_VLIW_SCHEDULER_H_
