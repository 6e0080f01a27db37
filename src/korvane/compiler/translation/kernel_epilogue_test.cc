#include "korvane/compiler/translation/kernel_epilogue.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"

namespace korvane::translation {
namespace {

// The first instruction of each word, and how many it has.
std::string WordsOf(const Program& program) {
  std::string words;
  for (const Instruction* word : program.instructions()) {
    words += word->Children().front()->Mnemonic() +
             std::to_string(word->Children().size()) + " ";
  }
  return words;
}

struct EpilogueCase {
  bool is_final;
  bool is_blocking;
  int slots;
  const char* words;
};

TEST(KernelEpilogueTest, KernelsBeginAgainOrEnd) {
  const EpilogueCase kCases[] = {{false, false, 0, "terminate3 "},
                                 {true, false, 0, "branch3 nop3 "},
                                 {true, true, 1, "stall4 branch4 nop4 "}};
  for (const EpilogueCase& c : kCases) {
    Program program("test");
    TranslatorOptions options;
    options.generate_final_pisa = c.is_final;
    options.generate_blocking_kernel = c.is_blocking;
    options.memory_slot_config = c.slots;
    AppendKernelEpilogue(&program, {}, options);
    EXPECT_EQ(WordsOf(program), c.words);
  }
}

TEST(KernelEpilogueTest, PseudoInstructionsBecomeRealOnes) {
  Program program("test");
  auto* const word = new VeryLargeInstructionWord;
  auto* const read = new srdstatInstruction;
  read->AddInput(program.GetConstantOperand(3));
  read->AddOutput(program.GetOperand(SIMPLE_OPERAND_ScalarTemp, 1));
  word->AddSlot(read);
  word->AddSlot(new snopInstruction);
  program.AppendInstruction(word);
  LowerScalarPseudoOps(&program);
  EXPECT_EQ(word->Children().front()->ToString(), "rdstat st1 <- 3");
  EXPECT_EQ(word->Children().back()->ToString(), "nop");
}

}  // namespace
}  // namespace korvane::translation
