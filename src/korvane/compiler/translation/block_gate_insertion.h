#ifndef KORVANE_COMPILER_TRANSLATION_BLOCK_GATE_INSERTION_H_
#define KORVANE_COMPILER_TRANSLATION_BLOCK_GATE_INSERTION_H_

#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// A register that programs write themselves, unlike the handles of blocks.
bool IsVariable(const Operand& operand);

// Lets values cross the borders of blocks only through their ends, as
// block_util.h tells. Until then a program speaks of registers by name, and who
// reads one gets what was last written to it:
//
//   mov t0 <- 0;                    mov t0 <- 0;
//   loop st1 <- 0, 3, 1;            loop handle0, st1, ..., t0 <- ..., t0;
//     add t0 <- t0, 5;          →     add t0 <- t0, 5;
//   endloop;                        endloop null, st1, ..., t0 <- ..., t0;
//
// Every name on the right is an operand of its own. From then on the program
// has_block_gates(), and this pass does not take it again. A register that is
// only written inside a block is not known behind it.
class BlockGateInsertion final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_BLOCK_GATE_INSERTION_H_
