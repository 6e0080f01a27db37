#include "korvane/compiler/translation/scheduling_allocator.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <vector>

#include "absl/functional/function_ref.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/register_allocator.h"

namespace korvane::translation {
namespace {

// Takes the last instruction whose registers are free.
class AllocatingBlockScheduler final : public StableScheduler {
 public:
  explicit AllocatingBlockScheduler(RegisterAllocator* allocator)
      : allocator_(allocator) {}

  std::unique_ptr<BlockScheduler> Clone() const override {
    return std::make_unique<AllocatingBlockScheduler>(allocator_);
  }

  Instruction* Select() override {
    const int num_free = allocator_->CountFree(OPERAND_REGISTER_Interlock);
    Instruction* selected = nullptr;
    if (num_free == 1) {
      // What others wait for may need the last interlock itself.
      selected =
          Select([this](const Instruction* i) { return !HoldsInterlock(i); });
    } else if (num_free == 0) {
      // A block may have transfers, too.
      bool is_before_block = false;
      selected = Select([&is_before_block](const Instruction* i) {
        is_before_block = is_before_block || i->IsBlockEnd();
        return !is_before_block || GivesInterlockBack(i);
      });
    }
    if (selected == nullptr) {
      selected = Select([](const Instruction*) { return true; });
    }
    return selected != nullptr ? selected : parent()->FailUnscheduled();
  }

 private:
  Instruction* Select(absl::FunctionRef<bool(const Instruction*)> is_wanted) {
    auto& ready = ordered_ready();
    for (auto it = ready.rbegin(); it != ready.rend(); ++it) {
      Instruction* const instruction = it->second;
      if (is_wanted(instruction) &&
          allocator_->AllocateInstruction(instruction)) {
        ready.erase(std::prev(it.base()));
        return instruction;
      }
    }
    return nullptr;
  }

  static bool GivesInterlockBack(const Instruction* transfer) {
    return !transfer->IsBlockEnd() &&
           std::any_of(transfer->Outputs().begin(), transfer->Outputs().end(),
                       [](const Operand* output) {
                         return output->RegisterType() ==
                                OPERAND_REGISTER_Interlock;
                       });
  }

  // Whether the transfer that it waits for has to come before others, too.
  bool HoldsInterlock(const Instruction* stall) const {
    if (stall->Opcode() != OPCODE_stall) return false;
    const Instruction* const transfer = stall->Input(0)->producer();
    if (transfer == nullptr) return false;
    for (const Operand* output : transfer->Outputs()) {
      for (Instruction* consumer : output->consumers()) {
        // Of a block, this one issues the end, and first.
        Instruction* const next = consumer->IsBlockStart()
                                      ? GetBlockHandleTarget(consumer)
                                      : consumer;
        if (next != stall && IsPending(next)) return true;
      }
    }
    return false;
  }

  RegisterAllocator* const allocator_;
};

}  // namespace

void SchedulingAllocator::Translate() {
  const std::vector<RegisterClass> interlocks = {
      {OPERAND_REGISTER_Interlock,
       processor_.number_of_register[OPERAND_REGISTER_Interlock],
       /*recycle_to_back=*/true, ConflictPolicy::kRefuse}};
  RegisterAllocator allocator(processor_, program_, interlocks);
  allocator.Prepare();
  InstructionScheduler(processor_, /*options=*/{}, program_,
                       InstructionScheduler::Direction::kBackward,
                       std::make_unique<AllocatingBlockScheduler>(&allocator))
      .Schedule();
}

}  // namespace korvane::translation
