/*
 * Runs the pass on short programs and matches the printed result against regular expressions.
 * ReadPatchable parses the code and runs MakePatchable, which the pass relies on; Lower then packs
 * the instructions into words and translates them. The two are separate so that a test can edit
 * the program in between, as the one with a spilled place does.
 */
#include "korvane/compiler/machine_specific/lower_memory_move.h"

#include <memory>
#include <string>

#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/machine_specific/make_patchable.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

std::unique_ptr<Program> ReadPatchable(const std::string& code) {
  auto program = ReadCode(code);
  MakePatchable(program.get()).Translate();
  return program;
}

// Groups have 4 x 2 lanes, and sheets 64 entries.
std::string Lower(const std::unique_ptr<Program>& program) {
  // A word for each.
  std::list<Instruction*> words;
  for (Instruction* const instruction : program->instructions()) {
    auto* const word = new VeryLargeInstructionWord;
    word->set_program(program.get());
    word->AddSlot(instruction);
    words.push_back(word);
  }
  // The new list is set after the loop, which still walks the old one. The type must change as
  // well, because Translate checks for PROGRAM_PISA.
  program->SetInstructions(&words);
  program->set_type(PROGRAM_PISA);
  LowerMemoryMove(program.get(), {}, /*sheet_entries=*/64).Translate();
  return program->ToString();
}

TEST(LowerMemoryMoveTest, GivesMemoryAddresses) {
  // Spilled values start behind the 64 entries of the sheets: spill3 is at 67, and at 67 * 8 = 536
  // in shared memory. Where two loads start from the same t2 but read sheet4 and sheet6, each
  // needs its own sum, with 4 and with 6. The dots in the patterns stand for the parentheses of
  // memimm.
  const struct {
    const char* code;
    const char* result;
  } kCases[] = {
      {"mmov t0 <- spill3;", "ldp.b16 t0 <- memimm.67."},
      {"mmov t0 <- sheet3;", "ldp.b16 t0 <- memimm.3."},
      {"mmov sheet3 <- t0;", "stia.b16 memimm.3. <- t0"},
      {"mmov sheet3 <- st0;", "stp.b16 memimm.3. <- st0"},
      {"mmov st0 <- sspill3;", "ldu.b16 st0 <- memimm.3."},
      {"mov shg33 <- 5;", "stu.b16 memimm.1057. <- 5"},
      {"vldpm t0 <- t1, 255, 2, 1, spill0, spill1, spill2;",
       "ldp.b16 t0 <- memimm.66."},
      {"add t2 <- t3, t4; vldpm t0 <- t1, 7, t2, 1, sheet4, sheet5;",
       "add.b16 t[0-9]+ <- t2, 4 *;\nldpm.b16 t0 <- t1, memimm.7., t"},
      {"add t2 <- t3, t4; vldpm t0 <- t1, 7, t2, 1, sheet4, sheet5; "
       "vldpm t5 <- t0, 8, t2, 1, sheet6, sheet7;",
       "<- t2, 4 *;\nldpm[^\n]*\nadd.b16 t[0-9]+ <- t2, 6 "},
      {"vlddm t0 <- 0, 255, 0, 1, spill3;", "ldd.b16 t0 <- memimm.536."},
      {"add t2 <- t3, 1; vldpm t0 <- t1, 255, t2, 1, sheet4, sheet5;",
       "add.b16 t2 <- t3, 5 *;\nldp.b16 t0 <- t2"},
  };
  for (const auto& [code, result] : kCases) {
    EXPECT_THAT(Lower(ReadPatchable(code)), testing::ContainsRegex(result))
        << code;
  }
}

TEST(LowerMemoryMoveTest, FollowsPlacesThroughMemory) {
  const auto program = ReadPatchable(
      "add t2 <- t3, 1;\nvldpm t0 <- t1, 255, t2, 1, sheet4, sheet5;\n");
  Instruction* const load = program->LastInstruction();
  constexpr int kPlace = 2;
  Operand* const place = load->Input(kPlace);
  Operand* const slot = CreateOperand(OPERAND_REGISTER_Spill, 3);
  // Sends the place through spill3: the sum is stored there, and the load reads it back from a new
  // register, t4. The load's input has to be replaced before the second move, which takes its
  // target from there.
  EmitMove(load, place, slot);
  load->ReplaceInputAt(kPlace, CreateOperand(OPERAND_REGISTER_Temp, 4));
  EmitMove(load, slot, load->Input(kPlace));
  // The sheet's address 4 reaches the first sum, 1 + 4 = 5, past both moves. These become an
  // ordinary store and load at 64 + 3 = 67.
  EXPECT_THAT(Lower(program),
              testing::ContainsRegex("add.b16 t2 <- t3, 5 *;\nstia[^\n]*\n"
                                     "ldp.b16 t4 <- memimm.67. *;\n"
                                     "ldp.b16 t0 <- t4"));
}

// The last sheet entry is 63, and spill64 would lie at 64 + 64 = 128, past the end of the default
// processor's memory. In the third program, stride 1 asks for sheet5 after sheet4.
TEST(LowerMemoryMoveTest, RefusesWhatDoesNotFit) {
  EXPECT_DEATH(Lower(ReadPatchable("mmov t0 <- sheet64;")), "sheet64");
  EXPECT_DEATH(Lower(ReadPatchable("mmov t0 <- spill64;")), "spill64");
  EXPECT_DEATH(
      Lower(ReadPatchable("vldpm t0 <- t1, 255, 0, 1, sheet4, sheet6;")),
      "sheet6");
}

}  // namespace
}  // namespace korvane::translation
