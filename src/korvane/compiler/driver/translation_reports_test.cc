/*
 * Reads small programs from text, runs the report functions on them and compares the notes and
 * comments that result. Two tests share one program, in which a stall waits for a sheet load, and
 * expect the same note whether the stall follows the load directly or takes its interlock from a
 * loop. The last one counts instructions.
 */
#include "korvane/compiler/driver/translation_reports.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/loop_util.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

constexpr char kTransfer[] =
    "add st1 <- sx, 3; mul st2 <- st1, st1;\n"
    "ldsheet interlock0, s0 <- __in, st2, sy, 0, spt, spf, spf, spf, 0, 0, 16, "
    "20, 0, 0;\n"
    "stall s0 <- interlock0, s0;\nterminate;";
// st1 is sx+3 and st2 is st1*st1, so the x position is written out as the product of two sums. sy
// stands as it is, and 16:20 are the two numbers from the load.
constexpr char kNote[] = "ldsheet __in ((sx+3)*(sx+3)):sy 16:20";

TEST(TranslationReportsTest, StallsSayWhatTheyWaitFor) {
  const auto program = ReadCode(
      ".buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 "
      "16\n" +
      std::string(kTransfer));
  AnnotateStalls(program.get());
  for (Instruction* instruction : program->instructions()) {
    if (instruction->Opcode() != OPCODE_stall) continue;
    EXPECT_EQ(instruction->annotations()["lbp"], kNote);
  }

  TranslatorOptions options;
  const base::TempFolder folder;
  options.dump_path = folder.PathOf("");
  program->set_name("a/b");
  // Five instructions give five cycles. The count must be added before the text is written, as it
  // is expected on the first line.
  AddCycleCount(program.get());
  WriteAnnotatedPisa(options, *program);
  EXPECT_THAT(base::ReadFile(folder.PathOf("a_b.annotated.pisa")),
              AllOf(StartsWith("// PERF: cycles: 5\n[a/b]\n"),
                    HasSubstr(".buffer __in IN[0]"),
                    HasSubstr(std::string("// lbp: ") + kNote)));
}

TEST(TranslationReportsTest, FindsTransfersBeforeLoops) {
  const auto program = ReadCode(
      ".buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 "
      "16\n" +
      std::string(kTransfer));
  Instruction* const stall =
      program->PreviousInstruction(program->LastInstruction());
  ASSERT_EQ(stall->Opcode(), OPCODE_stall);
  Instruction* const loop =
      CreateLoop(stall, CreateNumber(0), CreateNumber(3), CreateNumber(1));
  Instruction* const end = GetBlockHandleTarget(loop);
  // Each round hands the interlock on as it is.
  Operand* const top = CreateOperand(OPERAND_REGISTER_Interlock);
  AddBlockImportExport(loop, stall->Input(0), top);
  AddBlockImportExport(end, top, CreateOperand(OPERAND_REGISTER_Interlock));
  program->MoveInstructionBefore(end, stall);
  // The stall now reads the loop's own interlock, so the note can only be found through the
  // import, back to the load.
  SetInput(stall, 0, top);
  AnnotateStalls(program.get());
  EXPECT_EQ(stall->annotations()["lbp"], kNote);
}

TEST(TranslationReportsTest, CountsInstructions) {
  const auto program = ReadCode("mov t0 <- 1; add t1 <- t0, t0; mov t2 <- t1;");
  AddPerfCounts(program.get());
  AddCycleCount(program.get());
  EXPECT_THAT(program->comments(),
              ElementsAre("PERF: add: 1", "PERF: mov: 2", "PERF: cycles: 3"));
}

}  // namespace
}  // namespace korvane::translation
