#include "korvane/compiler/translation/scheduling_allocator.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "absl/functional/function_ref.h"
#include "absl/strings/str_cat.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/register_allocator.h"

namespace korvane::translation {
namespace {

// Takes the last instruction whose registers are free. Once there is none, it
// says so, and what follows gets no registers.
class AllocatingBlockScheduler final : public StableScheduler {
 public:
  AllocatingBlockScheduler(RegisterAllocator* allocator, bool* has_failed)
      : allocator_(allocator), has_failed_(*has_failed) {}

  std::unique_ptr<BlockScheduler> Clone() const override {
    return std::make_unique<AllocatingBlockScheduler>(allocator_, &has_failed_);
  }

  Instruction* Select() override {
    if (has_failed_) return StableScheduler::Select();
    const int num_free = allocator_->CountFree(OPERAND_REGISTER_Interlock);
    // What comes before a block may have to leave it interlocks first. Two do
    // for most, if its transfers take turns.
    bool is_before_block = false;
    Instruction* selected = Select([&](const Instruction* i) {
      is_before_block = is_before_block || (num_free < 2 && i->IsBlockEnd() &&
                                            CountNeeded(i) > num_free);
      if (is_before_block) return GivesInterlockBack(i);
      // What others wait for may need the last interlock itself.
      return num_free != 1 || !HoldsInterlock(i);
    });
    if (selected == nullptr) {
      selected = Select([](const Instruction*) { return true; });
    }
    has_failed_ = selected == nullptr;
    return has_failed_ ? StableScheduler::Select() : selected;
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

  // How many interlocks a block has in use at once, besides those around it.
  int CountNeeded(const Instruction* end) {
    const auto [needed, is_new] = needed_.emplace(end, 0);
    if (!is_new) return needed->second;
    std::set<const Operand*> live;
    size_t most = 0;
    for (const Instruction* i = end; i != end->block_head();
         i = parent()->program()->PreviousInstruction(i)) {
      if (i != end) {
        for (const Operand* output : i->Outputs()) live.erase(output);
      }
      for (const Operand* input : i->Inputs()) {
        if (input->RegisterType() == OPERAND_REGISTER_Interlock) {
          live.insert(input);
        }
      }
      most = std::max(most, live.size());
    }
    return needed->second = static_cast<int>(most - live.size());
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
  bool& has_failed_;
  std::unordered_map<const Instruction*, int> needed_;  // By ends of blocks.
};

}  // namespace

util::Status SchedulingAllocator::TryTranslate() {
  const std::vector<RegisterClass> interlocks = {
      {OPERAND_REGISTER_Interlock,
       processor_.number_of_register[OPERAND_REGISTER_Interlock],
       /*recycle_to_back=*/true, ConflictPolicy::kRefuse}};
  RegisterAllocator allocator(processor_, program_, interlocks);
  allocator.Prepare();
  bool has_failed = false;
  InstructionScheduler(
      processor_, /*options=*/{}, program_,
      InstructionScheduler::Direction::kBackward,
      std::make_unique<AllocatingBlockScheduler>(&allocator, &has_failed))
      .Schedule();
  if (!has_failed) return util::OkStatus();
  return util::Status(
      util::error::RESOURCE_EXHAUSTED,
      absl::StrCat(program_->name(),
                   ": More transfers wait for each other than the processor "
                   "can have under way"));
}

}  // namespace korvane::translation
