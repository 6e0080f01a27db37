#include "korvane/compiler/translation/atomic_translation.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

// The lanes of a group share their memory: of several that add to one element,
// none must get lost.
TEST(AtomicTranslationTest, EveryLaneCounts) {
  for (const char* component : {"1", "t1"}) {
    SCOPED_TRACE(component);
    const auto program = ReadCode(
        ".buffer __sums ACCUM[0].b16 1/1:1/1 [0..0][0..0][0..3][0..0][0..0] 0 "
        "4 16\nmov t0 <- 5; mov t1 <- 1; aadd __sums, x, 1, 0, 1, y, 1, 0, "
        "1, " +
        std::string(component) + " <- t0; terminate;");
    program->GetBuffer(0).address = 8;
    common::hardware::StencilProcessorDescription processor;
    TranslateAtomics(program.get(), processor);
    int stores = 0;
    for (const Instruction* instruction : program->instructions()) {
      EXPECT_NE(instruction->Opcode(), OPCODE_aadd);
      stores += instruction->Opcode() == OPCODE_stpm ? 1 : 0;
    }
    EXPECT_EQ(stores,
              std::string(component) == "1" ? 1 : processor.lane_group_size());
  }
}

}  // namespace
}  // namespace korvane::translation
