#ifndef KORVANE_COMPILER_TRANSLATION_LOOP_UNROLLING_H_
#define KORVANE_COMPILER_TRANSLATION_LOOP_UNROLLING_H_

#include <cstdint>
#include <vector>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/util/instruction_cluster.h"

namespace korvane::translation {

// Puts a copy of its body for each round in the place of a loop. There must be
// no other block in the loop, and its bounds must be constants.
class LoopUnrolling final : public BaseTranslation {
 public:
  // For all such loops, the most profitable first, that become no more than so
  // many instructions. A loop without loops may go next.
  LoopUnrolling(Program* program, int32_t max_unrolled_size)
      : BaseTranslation(program), max_unrolled_size_(max_unrolled_size) {}
  // For one loop, whatever its size.
  LoopUnrolling(Program* program, Instruction* loop)
      : BaseTranslation(program), loop_(loop) {}

  static bool CanUnrollLoop(const Instruction* loop);
  void Translate() override;

 private:
  Instruction* const loop_ = nullptr;
  const int32_t max_unrolled_size_ = 0;
};

// Links a copy of some instructions before another one. Among themselves, they
// wait for each other as the originals do; those that use memory also wait for
// what the reference waits for. In the order of the members; about the map, see
// InstructionCluster::Clone().
std::vector<Instruction*> InsertClusterCopy(const InstructionCluster& cluster,
                                            Instruction* reference,
                                            OperandMap* operands);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOOP_UNROLLING_H_
