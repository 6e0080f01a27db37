/*
 * Replaces each popc by and, shr and add in four rounds, where the sums of one round are the input
 * of the next.
 */
#include "korvane/compiler/machine_specific/emulate_popcount.h"

#include "base/check.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

struct Round {
  int32_t mask;
  int32_t bits;
};
constexpr Round kRounds[] = {{0x5555, 1}, {0x3333, 2}, {0x0F0F, 4}, {0xFF, 8}};

void CountBits(Instruction* popc) {
  CHECK_EQ(popc->width(), 16) << *popc;
  const Emitter u16(popc, InstructionModifiers::Unsigned16());
  Operand* counts = popc->Input(0);
  for (const auto& [mask, bits] : kRounds) {
    // Takes 7 to 5 + 1 = 6, which holds the pair sums 2 and 1; the next round makes 2 + 1 = 3 of
    // them.
    Operand* const even = u16(OPCODE_and, {counts, mask});
    Operand* const odd =
        u16(OPCODE_and, {u16(OPCODE_shr, {counts, bits}), mask});
    counts = u16(OPCODE_add, {even, odd});
  }
  ReplaceByResult(popc, counts);
}

}  // namespace

void EmulatePopcount::Translate() {
  VisitInstructions([](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_popc) CountBits(instruction);
  });
}

}  // namespace korvane::translation
