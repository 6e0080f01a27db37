#ifndef KORVANE_COMPILER_TRANSLATION_LOOP_BLOCKING_H_
#define KORVANE_COMPILER_TRANSLATION_LOOP_BLOCKING_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Makes two loops of one: the inner one runs a block of its rounds, the outer
// one goes from block to block. In blocks of 4, a loop from 0 to 12 becomes
//
//   for (a = 0; a < 12; a += 4) {
//     for (b = 0; b < 4; ++b) { counter = a + b; ... }
//   }
//
// No stage of the compiler uses it yet.
class LoopBlocking final : public BaseTranslation {
 public:
  LoopBlocking(Program* program, Instruction* loop, int32_t block_size)
      : BaseTranslation(program), loop_(loop), block_size_(block_size) {}

  // Whether its bounds are constants and its rounds fill the blocks.
  static bool CanBlockLoop(const Instruction* loop, int32_t block_size);
  void Translate() override;

 private:
  Instruction* const loop_;
  const int32_t block_size_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOOP_BLOCKING_H_
