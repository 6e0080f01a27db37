#include "korvane/compiler/translation/instruction_bundling.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/bundled_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/instruction_scheduler.h"

namespace korvane::translation {
namespace {

bool FitIntoOneWord(const Instruction* a, const Instruction* b) {
  const auto find = a->IsScalar() ? GetImmediateOperand : GetBroadcastOperand;
  Operand* const of_a = find(a);
  Operand* const of_b = find(b);
  return of_a == nullptr || of_b == nullptr ||
         AreOperandsEqual(a->program(), of_a, of_b);
}

// Works backwards. Holds an instruction back if another one is ready that can
// be its partner; both are issued when the partner's turn comes, which is next.
class BundlingBlockScheduler final : public StableScheduler {
 public:
  explicit BundlingBlockScheduler(bool ignores_operand_limits)
      : ignores_operand_limits_(ignores_operand_limits) {}

  std::unique_ptr<BlockScheduler> Clone() const override {
    return std::make_unique<BundlingBlockScheduler>(ignores_operand_limits_);
  }

  Instruction* Select() override {
    return partner_ != nullptr ? partner_ : StableScheduler::Select();
  }

  IssueResult Issue(Instruction* instruction) override {
    const IssueResult alone = StableScheduler::Issue(instruction);
    if (instruction == partner_) {
      // The partner comes earlier in the program.
      auto* const bundle = new BundledInstruction(partner_, deferred_);
      partner_ = deferred_ = nullptr;
      return {bundle, bundle->Inputs()};
    }
    partner_ = TakePartnerFor(instruction);
    if (partner_ == nullptr) return alone;
    deferred_ = instruction;
    return {};
  }

 private:
  Instruction* TakePartnerFor(const Instruction* instruction) {
    if (!IsBundleable(instruction)) return nullptr;
    const auto found =
        std::find_if(ordered_ready().rbegin(), ordered_ready().rend(),
                     [&](const auto& ready) {
                       return CanBeBundled(ready.second, instruction) &&
                              (ignores_operand_limits_ ||
                               FitIntoOneWord(instruction, ready.second));
                     });
    if (found == ordered_ready().rend()) return nullptr;
    Instruction* const partner = found->second;
    ordered_ready().erase(std::prev(found.base()));
    return partner;
  }

  const bool ignores_operand_limits_;
  Instruction* partner_ = nullptr;
  Instruction* deferred_ = nullptr;
};

// Lanes get a predicate of the scalar unit by computing it again, which later
// passes can only do with the comparison alone.
bool IsReadByLanes(const Operand* predicate) {
  return predicate->RegisterType() == OPERAND_REGISTER_ScalarPredicate &&
         std::any_of(predicate->consumers().begin(),
                     predicate->consumers().end(),
                     [](const Instruction* i) { return !i->IsScalar(); });
}

// The only reader of what an instruction writes, if both can be one.
Instruction* FindFusionPartner(const Instruction* instruction) {
  if (!IsBundleable(instruction) || instruction->Outputs().size() != 1 ||
      instruction->Output(0)->consumers().size() != 1) {
    return nullptr;
  }
  Instruction* const consumer = instruction->Output(0)->consumers().front();
  return consumer->block_head() == instruction->block_head() &&
                 CanBeFused(instruction, consumer) &&
                 !IsReadByLanes(consumer->Output(0))
             ? consumer
             : nullptr;
}

}  // namespace

void InstructionFusion::Translate() {
  Instruction* next = nullptr;
  for (Instruction* first = program_->FirstInstruction(); first != nullptr;
       first = next) {
    next = program_->NextInstruction(first);
    Instruction* const second = FindFusionPartner(first);
    if (second == nullptr) continue;
    // At the place of the second, all that it reads is there.
    auto* const fused = new FusedInstruction(first, second);
    program_->ReplaceInstruction(second, fused);
    program_->RemoveInstruction(first);
    if (next == second) next = program_->NextInstruction(fused);
  }
}

void InstructionBundling::Translate() {
  InstructionScheduler(
      /*processor=*/{}, /*options=*/{}, program_,
      InstructionScheduler::Direction::kBackward,
      std::make_unique<BundlingBlockScheduler>(ignores_operand_limits_))
      .Schedule();
}

}  // namespace korvane::translation
