#ifndef KORVANE_COMPILER_TRANSLATION_INSTRUCTION_SCHEDULER_H_
#define KORVANE_COMPILER_TRANSLATION_INSTRUCTION_SCHEDULER_H_

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <ostream>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "korvane/base/indexed_list.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/latency_estimator.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// Puts the instructions of a program into a new order that respects what they
// depend on. The framework knows which instructions can come next; a policy
// chooses among them.
namespace korvane::translation {

class InstructionScheduler;

// A policy: chooses what comes next in one block. Each block of the program
// gets a clone of its own, and is issued in one run.
//
//   class LastComeFirstServed final : public BlockScheduler {
//    public:
//     std::unique_ptr<BlockScheduler> Clone() const override {
//       return std::make_unique<LastComeFirstServed>();
//     }
//     Instruction* Select() override {
//       if (ready().empty()) parent()->FailUnscheduled();
//       return *--ready().end();
//     }
//   };
class BlockScheduler {
 public:
  virtual ~BlockScheduler() = default;

  // The same policy, for another block.
  virtual std::unique_ptr<BlockScheduler> Clone() const = 0;
  // One of the ready instructions, or null to let a step pass. It stays among
  // ready() until it is issued.
  virtual Instruction* Select() = 0;

  // What comes into the order, and the operands that others need not wait for
  // any longer. A policy may hold an instruction back and issue it with another
  // one later, but must call this for each that it is given.
  struct IssueResult {
    Instruction* issued = nullptr;
    std::vector<Operand*> resolved;
  };
  virtual IssueResult Issue(Instruction* instruction);
  virtual void AfterIssue() {}

  // False for what is ready already.
  virtual bool AddReady(Instruction* instruction);
  // After so many steps. False for what is waiting already.
  bool AddDelayed(Instruction* instruction, int32_t delay);
  // Called before each Select(): makes ready what has waited long enough, or
  // one of the others if there is nothing else to do.
  virtual void UpdateReady();
  virtual bool IsDone() const;

  void AddPending(Instruction* instruction) { pending_.insert(instruction); }
  bool IsPending(Instruction* instruction) const {
    return pending_.count(instruction) > 0;
  }
  bool IsLastPending() const { return pending_.size() == 1; }

 protected:
  BlockScheduler() = default;

  // In the order in which they became ready.
  const base::IndexedList<Instruction*>& ready() const { return ready_; }
  // Null in the prototype.
  InstructionScheduler* parent() const { return parent_; }
  // The start of its block; null for the program.
  Instruction* block() const { return block_; }

 private:
  friend class InstructionScheduler;

  Instruction* TakePreferredWaiting();

  InstructionScheduler* parent_ = nullptr;
  Instruction* block_ = nullptr;
  base::IndexedList<Instruction*> ready_;
  std::multimap<int32_t, Instruction*> waiting_;  // By the cycle it waits for.
  std::unordered_set<Instruction*> pending_;      // Not issued yet.
  int32_t interlocks_in_flight_ = 0;
};

// Keeps the order of the program where it can.
class StableScheduler : public BlockScheduler {
 public:
  std::unique_ptr<BlockScheduler> Clone() const override;
  Instruction* Select() override;
  bool AddReady(Instruction* instruction) override;

 protected:
  // By their place in the program. A policy that issues one takes it out.
  std::multimap<int32_t, Instruction*>& ordered_ready() {
    return ordered_ready_;
  }

 private:
  std::multimap<int32_t, Instruction*> ordered_ready_;
};

// Schedules a program once, from its first instruction to the last or the other
// way round.
//
//   InstructionScheduler(processor, options, program, Direction::kBackward,
//                        std::make_unique<StableScheduler>())
//       .Schedule();
class InstructionScheduler {
 public:
  enum class Direction { kForward, kBackward };

  InstructionScheduler(
      const common::hardware::StencilProcessorDescription& processor,
      const TranslatorOptions& options, Program* program, Direction direction,
      std::unique_ptr<BlockScheduler> policy);

  // Transfers also take the time until earlier ones have left their channel.
  void WaitForChannels();
  // How many instructions are issued in a cycle; the option estimated_ipc at
  // first.
  void set_instructions_per_cycle(int32_t count) {
    instructions_per_cycle_ = count;
  }

  void Schedule();

  // --- For policies

  const common::hardware::StencilProcessorDescription& processor() const {
    return processor_;
  }
  Program* program() const { return program_; }
  bool is_backward() const { return is_backward_; }
  // How many instructions were issued.
  int32_t cycle() const { return cycle_; }

  // Ends the process, with the reasons why the rest cannot be scheduled: a
  // circle of dependencies, or one on an instruction outside the program.
  [[noreturn]] Instruction* FailUnscheduled() const;

 private:
  // By its producer, or by its consumers.
  size_t CountResolved(const Operand* operand) const;
  // Whether an operand still waits for some of them.
  bool IsResolved(const Operand* operand) const;
  // Null if the instruction does not wait for any.
  const Operand* FindBlockingOperand(const Instruction* instruction) const;
  bool IsReady(const Instruction* instruction) const;
  void EnqueueAll(std::vector<Instruction*> instructions);
  void Enqueue(Instruction* instruction);
  void Issue(Instruction* instruction);
  void Resolve(const std::vector<Operand*>& operands);
  void FollowBlocks(Instruction* instruction);

  // The block in which an instruction is scheduled. The end that is issued
  // first belongs to the block around it, the other one to the block itself.
  Instruction* BlockOf(const Instruction* instruction) const;
  BlockScheduler* SchedulerOf(Instruction* block);
  void PrintBlocking(const Operand& operand, std::ostream& stream) const;
  void PrintCircle(const Instruction* start, std::ostream& stream) const;

  const common::hardware::StencilProcessorDescription processor_;
  const int32_t hide_memory_latency_;
  int32_t instructions_per_cycle_;
  Program* const program_;
  const bool is_backward_;
  const std::unique_ptr<BlockScheduler> policy_;
  std::unique_ptr<LatencyEstimator> latency_estimator_;

  // By the start of their blocks, until they are done.
  std::unordered_map<Instruction*, std::unique_ptr<BlockScheduler>> blocks_;
  Instruction* current_block_ = nullptr;
  std::unordered_map<const Operand*, size_t> resolved_;  // How often.
  std::list<Instruction*> schedule_;
  std::unordered_set<const Instruction*> issued_;
  int32_t cycle_ = 0;
};

// Keeps the order of the program, except that transfers start earlier if the
// option hide_memory_latency asks for it.
void ScheduleInstructions(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_INSTRUCTION_SCHEDULER_H_
