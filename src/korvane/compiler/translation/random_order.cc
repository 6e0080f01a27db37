/*
 * Puts a program's instructions into a random order by running the instruction scheduler with a
 * strategy that picks any ready instruction. The scheduler offers what the dependencies allow, and
 * the strategy draws from a generator that the seed determines.
 */
#include "korvane/compiler/translation/random_order.h"

#include <iterator>
#include <memory>
#include <random>

#include "korvane/compiler/translation/instruction_scheduler.h"

namespace korvane::translation {
namespace {

class RandomScheduler final : public BlockScheduler {
 public:
  explicit RandomScheduler(std::mt19937* random) : random_(random) {}

  std::unique_ptr<BlockScheduler> Clone() const override {
    // Clones share the generator, so they go on with its sequence instead of repeating it.
    return std::make_unique<RandomScheduler>(random_);
  }

  Instruction* Select() override {
    // An empty set would make the remainder below divide by zero.
    if (ready().empty()) parent()->FailUnscheduled();
    // Nothing says that a program ends behind all others.
    for (Instruction* instruction : ready()) {
      // Scheduling runs backward, so what is selected first ends up last.
      if (instruction->Opcode() == OPCODE_terminate) return instruction;
    }
    return *std::next(ready().begin(),
                      static_cast<ptrdiff_t>((*random_)() % ready().size()));
  }

 private:
  std::mt19937* const random_;
};

}  // namespace

void ShuffleInstructions(Program* program, uint32_t seed) {
  std::mt19937 random(seed);
  InstructionScheduler(/*processor=*/{}, /*options=*/{}, program,
                       InstructionScheduler::Direction::kBackward,
                       std::make_unique<RandomScheduler>(&random))
      .Schedule();
}

}  // namespace korvane::translation
