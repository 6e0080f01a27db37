/*
 * Tests the translation as a whole and stage by stage. The first tests hand short programs to
 * TranslateProgram and look at the dumps, the errors and the estimated cycles. The others go
 * through CheckStages, which runs the first stages of the table and lets CheckPass judge whether
 * the program still does the same. They use programs written by hand as well as random ones, with
 * options from OptionsFor, under which programs come to an end.
 */
#include "korvane/compiler/driver/translator.h"

#include <filesystem>
#include <functional>
#include <random>
#include <set>
#include <string>

#include "absl/strings/str_cat.h"
#include "gtest/gtest.h"
#include "korvane/compiler/driver/translation_stages.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"
#include "korvane/compiler/testing/random_programs.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/util/program_util.h"

namespace korvane::translation {
namespace {

namespace fs = std::filesystem;
using common::hardware::StencilProcessorDescription;
using common::hardware::TranslatorConfig;

// Has no terminate at its end: CheckStages adds one after the stages, and the test of the dumps
// appends its own.
constexpr char kBlend[] = R"(
input t0 <- __in[x][y][0];
input t1 <- __in[x+1][y][0];
mul.b32 t2 <- t0, t1;
shr.b32 t3 <- t2, 4;
output __out[x][y][0] <- t3;
)";

TEST(TranslatorTest, DumpsEveryStageWithoutGaps) {
  const std::string folder = testing::TempDir() + "translator_test";
  fs::create_directories(folder);
  const auto program = ReadCode(std::string(kBlend) + "terminate;");
  TranslatorOptions options;
  SetTranslatorOptionsForConfig(&options, TranslatorConfig::TAVIK);
  options.dump_path = folder;
  PrepareVisaProgram(program.get(), {}, options);
  ASSERT_TRUE(TranslateProgram(program.get(), {}, options).ok());

  // The set sorts the names. As their numbers have four digits, the first and the last name are
  // also the first and the last dump.
  std::set<std::string> files;
  for (const auto& file : fs::directory_iterator(folder)) {
    // The extension is what follows the last dot, so names that end in .tmp.visa count, while the
    // annotated program and the stall map do not.
    if (file.path().extension() == ".visa") {
      files.insert(file.path().filename());
    }
  }
  EXPECT_TRUE(fs::exists(folder + "/test.annotated.pisa"));
  EXPECT_TRUE(fs::exists(folder + "/test.stall_map.csv"));
  fs::remove_all(folder);
  EXPECT_GT(files.size(), 80u);  // One for each stage.
  EXPECT_EQ(*files.begin(), "test_0000_initial.tmp.visa");
  // Adding 10000 and dropping the first digit pads the number with zeros: 85 files give 10084 and
  // then "0084". If a number were left out, the last file would have a higher one than the count
  // of files allows.
  const std::string last = std::to_string(10000 + files.size() - 1).substr(1);
  EXPECT_EQ(*files.rbegin(), "test_" + last + "_final.tmp.visa");
}

TEST(TranslatorTest, RefusesWhatTheProcessorCannotRun) {
  TranslatorOptions options;
  options.dump_path.clear();
  // The first program moves the place it reads from by x & 63, which differs from pixel to pixel.
  // The second one looks up an index of up to 32767.
  for (const char* code : {R"(and.s t1 <- x, 63;
input t0 <- __in[x+t1][y][0];
output __out[x][y][0] <- t0;
terminate;
)",
                           // A table as large as all memories.
                           R"(and t0 <- x, 32767;
lut t1 <- __table, t0;
output __out[x][y][0] <- t1;
terminate;
)"}) {
    const auto program = ReadCode(code);
    PrepareVisaProgram(program.get(), {}, options);
    EXPECT_FALSE(TranslateProgram(program.get(), {}, options).ok()) << code;
  }
}

// What is reported can be texts and registers, in any order.
TEST(TranslatorTest, ProgramsMayDumpRegisters) {
  TranslatorOptions options;
  options.dump_path.clear();
  const auto program = ReadCode(R"(input t0 <- __in[x][y][0];
dump <- 10, t0;
output __out[x][y][0] <- t0;
terminate;
)");
  PrepareVisaProgram(program.get(), {}, options);
  const util::Status status = TranslateProgram(program.get(), {}, options);
  EXPECT_TRUE(status.ok()) << status;
  // Success alone would not tell whether the dump was kept, so the text of the program must
  // mention an interrupt as well.
  EXPECT_THAT(program->ToString(), testing::HasSubstr("interrupt"));
}

// Translates a loop of so many rounds and reads the estimate back from the comments of the
// program: the number after "cycles:" in the first comment that speaks of "Resources". Returns -1
// if there is none, which the lower limit in the test below would catch.
int64_t CountCycles(int rounds) {
  TranslatorOptions options;
  options.dump_path.clear();
  options.print_profile = true;
  const auto program = ReadCode(absl::StrCat(
      "input t0 <- __in[x][y][0];\nloop st0 <- 0, ", rounds,
      ", 1;\nmul t0 <- t0, 3;\nslt sp0 <- st0, 5;\nif <- sp0;\n"
      "add t0 <- t0, st0;\nendif;\nendloop;\noutput __out[x][y][0] <- t0;\n"
      "terminate;\n"));
  PrepareVisaProgram(program.get(), {}, options);
  EXPECT_TRUE(TranslateProgram(program.get(), {}, options).ok());
  for (const std::string& comment : program->comments()) {
    constexpr char kCycles[] = "cycles:";
    const size_t place = comment.find(kCycles);
    if (comment.find("Resources") == std::string::npos) continue;
    // The size of the array includes its final zero, hence the - 1. std::stoll skips blanks before
    // the number and stops after its last digit.
    return std::stoll(comment.substr(place + sizeof(kCycles) - 1));
  }
  return -1;
}

TEST(TranslatorTest, EstimatesTheCyclesOfLoops) {
  const int64_t ten_rounds = CountCycles(10);
  EXPECT_GE(ten_rounds, 30);
  // Holds only if the estimate is proportional to the rounds: 30 cycles for ten rounds must become
  // 90 for thirty. A fixed share for the code around the loop would break this, and so would
  // counting the branch just for the five rounds that take it.
  EXPECT_EQ(CountCycles(30), 3 * ten_rounds);
}

// A filter that reads 5 x 5 pixels.
std::string MakeFilter() {
  std::string code = "mov t0 <- 0;\n";
  for (int y = -2; y <= 2; ++y) {
    for (int x = -2; x <= 2; ++x) {
      // The weights go from 4 at (-2, -2) to 36 at (2, 2). No two of the 25 are the same and none
      // is 0, so a pixel that is lost or taken from a wrong place shows in the sum.
      absl::StrAppend(&code, "input t1 <- __in, x, 1, ", x, ", 1, y, 1, ", y,
                      ", 1, 0;\nmul t1 <- t1, ", 3 * x + 5 * y + 20,
                      ";\nadd t0 <- t0, t1;\n");
    }
  }
  return code + "output __out[x][y][0] <- t0;\n";
}

// --- The program after each stage

struct StageCase {
  const char* name;
  const char* code;
  TranslatorConfig config = TranslatorConfig::DEFAULT;
};

// Stages leave the end of the program to the last ones.
void Terminate(Program* program) {
  // The program must not be empty here. An end is recognized both on its own and in the first slot
  // of a word, so a finished program does not get a second one.
  const Instruction* const last = program->LastInstruction();
  if (last->Opcode() == OPCODE_terminate ||
      (last->Opcode() == OPCODE_VLIW &&
       last->Children().front()->Opcode() == OPCODE_terminate)) {
    return;
  }
  Instruction* end = new terminateInstruction;
  // A PISA program consists of words, so the end needs one around it.
  if (program->Type() == PROGRAM_PISA) {
    auto* const word = new VeryLargeInstructionWord;
    word->AddSlot(end);
    end = word;
  }
  program->AppendInstruction(end);
}

std::string NameOf(const TranslationStage& stage) {
  return stage.name == nullptr ? "(between)" : stage.name;
}

// The program must do the same after so many stages.
void CheckStages(
    const std::string& code, const TranslatorOptions& options, size_t count,
    const std::function<void(const Program&)>& look = [](const Program&) {}) {
  const auto& stages = GetTranslationStages();
  const StencilProcessorDescription processor;
  // The lambda refers to pass_case itself and to the parameters. So it must not run before the
  // case is complete, nor after this function has returned.
  PassCase pass_case = MakePreparedCase(code, [&](Program* program) {
    // A copy, as ApplyOptionProperties changes the options by what the program asks for, and the
    // caller may use its own again for the next count.
    TranslatorOptions chosen = options;
    // The error is about options that only real processors need.
    static_cast<void>(ApplyOptionProperties(*program, &chosen));
    Translation translation = {program, processor, chosen};
    for (size_t i = 0; i < count; ++i) {
      // Whether the stage did anything does not matter: count is a number of places in the table,
      // skipped stages included.
      RunStage(stages[i], &translation);
      // Where data arrive is settled when a transfer begins.
      if (NameOf(stages[i]) == "loop_pipelining") {
        // This replaces the set, while rename_registers below adds to it. If the two stages
        // changed places in the table, the three kinds added there would be lost again.
        pass_case.allocated = {OPERAND_REGISTER_Sheet, OPERAND_REGISTER_Spill};
      }
      if (NameOf(stages[i]) == "rename_registers") {
        pass_case.allocated.insert({OPERAND_REGISTER_Temp,
                                    OPERAND_REGISTER_Shift,
                                    OPERAND_REGISTER_ScalarTemp});
      }
    }
    // Looks at the program as the stages left it, before an end is added.
    look(*program);
    Terminate(program);
  });
  pass_case.symbols = {{"__test.start.0", 0},
                       {"__test.end.0", 48},
                       {"__test.start.1", 0},
                       {"__test.end.1", 32}};
  for (const std::string& name : GetRandomProgramInputs()) {
    // Neighbors get different values, so that a read from a wrong place is noticed: (1, 2, 0)
    // gives 59, and (2, 2, 0) gives 96. The mask keeps the values within 0 to 255, for negative
    // coordinates too.
    pass_case.pictures.emplace(name, [](int64_t x, int64_t y, int64_t z) {
      return (37 * x + 11 * y + 7 * z) & 0xFF;
    });
    pass_case.symbols[absl::StrCat("__test.", name, ".update_bound.top")] = 0;
  }
  CheckPass(pass_case);
}

TranslatorOptions OptionsFor(TranslatorConfig config) {
  TranslatorOptions options;
  // The configuration comes first, so that the settings after it have the last word.
  SetTranslatorOptionsForConfig(&options, config);
  options.dump_path.clear();
  options.generate_final_pisa = false;  // Real kernels never end.
  return options;
}

class TranslationTest : public testing::TestWithParam<StageCase> {};

// Names the first stage that changes what the program does.
TEST_P(TranslationTest, EveryStageKeepsThePicture) {
  const TranslatorOptions options = OptionsFor(GetParam().config);
  const auto& stages = GetTranslationStages();
  // Each count starts again with the original code, so three stages would take 1 + 2 + 3 = 6 runs.
  // As the loop ends at the first failure and all shorter counts have passed, the stage in the
  // trace is the one to look at.
  for (size_t count = 1; count <= stages.size() && !HasFailure(); ++count) {
    SCOPED_TRACE(NameOf(stages[count - 1]));
    CheckStages(GetParam().code, options, count);
  }
}

// The finished program's sheet loads at each step along a row.
int CountLoadsInRow(const std::string& code, const TranslatorOptions& options) {
  int loads = 0;
  CheckStages(code, options, GetTranslationStages().size(),
              [&](const Program& program) {
                // Follows the loops through the parts of all words in their order. A load counts
                // while exactly two loops are open; one that stands before the inner loop, at
                // depth 1, does not.
                int depth = 0;
                for (const Instruction* word : program.instructions()) {
                  for (const Instruction* part : word->Children()) {
                    if (part->Opcode() == OPCODE_loop) ++depth;
                    if (part->Opcode() == OPCODE_endloop) --depth;
                    if (part->Opcode() == OPCODE_ldsheet && depth == 2) ++loads;
                  }
                }
              });
  return loads;
}

TEST(FilterTranslationTest, ReusesSheetsAlongARow) {
  TranslatorOptions options = OptionsFor(TranslatorConfig::TAVIK);
  // Asks for one load at each step with reuse and for two without. The picture is checked in both
  // cases, since counting goes through CheckStages.
  EXPECT_EQ(CountLoadsInRow(MakeFilter(), options), 1);
  options.reuse_sheets = false;
  EXPECT_EQ(CountLoadsInRow(MakeFilter(), options), 2);
}

// One sheet then has to hold all that the filter reads.
TEST(FilterTranslationTest, WorksWithoutHaloEmulation) {
  TranslatorOptions options = OptionsFor(TranslatorConfig::TAVIK);
  options.use_halo_emulation = false;
  EXPECT_EQ(CountLoadsInRow(MakeFilter(), options), 1);
}

TEST(RandomTranslationTest, ProgramsKeepTheirPictures) {
  // A fixed seed, so that a failure can be repeated.
  std::mt19937 random(4);
  RandomProgramOptions options;
  for (int i = 0; i < 20 && !HasFailure(); ++i) {
    // The first 15 programs compute with integers alone, the last 5 may use floating-point
    // numbers.
    options.uses_floats = i >= 15;
    const std::string code = MakeRandomProgram(&random, options);
    // Shows the random program along with a failure; there is no other record of it.
    SCOPED_TRACE(code);
    CheckStages(code, OptionsFor(TranslatorConfig::DEFAULT),
                GetTranslationStages().size());
  }
}

// They read and write images and memories in loops and branches, too.
TEST(RandomTranslationTest, AccessesKeepTheirOrder) {
  for (const TranslatorConfig config :
       {TranslatorConfig::DEFAULT, TranslatorConfig::TAVIK,
        TranslatorConfig::PELMAR, TranslatorConfig::RELEASE}) {
    // Starts again from the same seed for each configuration. TAVIK, PELMAR and RELEASE also share
    // all the options of the generator, unlike DEFAULT, which does not read far.
    std::mt19937 random(1);
    RandomProgramOptions options;
    options.vectors = 4;
    options.scalars = 2;
    options.divides = options.uses_memories = true;
    options.images = RandomProgramOptions::Images::kAll;
    options.reads_far = config != TranslatorConfig::DEFAULT;
    for (int i = 0; i < 5 && !HasFailure(); ++i) {
      const std::string code = MakeRandomProgram(&random, options);
      SCOPED_TRACE(code);
      CheckStages(code, OptionsFor(config), GetTranslationStages().size());
    }
  }
}

// Blend, Tavik and Pelmar are the same code for three configurations. In EverySecondRow, st1 takes
// the values 2, 4, 6 and 8, so its window neither starts at the pixel itself nor is without gaps.
INSTANTIATE_TEST_SUITE_P(
    Programs, TranslationTest,
    testing::Values(StageCase{"Blend", kBlend},
                    StageCase{
                        "Rows",
                        "mov t0 <- 0; loop st1 <- 0, 3, 1; input t1 <- "
                        "__in[x][y+st1][0]; add t0 <- t0, t1; endloop; output "
                        "__out[x][y][0] <- t0;"},
                    StageCase{"EverySecondRow",
                              "mov t0 <- 0; loop st1 <- 2, 9, 2; input t1 <- "
                              "__in[x][y+st1][0]; add t0 <- t0, t1; endloop; "
                              "output __out[x][y][0] <- t0;",
                              TranslatorConfig::TAVIK},
                    StageCase{"WindowOfBytes",
                              "mov t0 <- 0; loop st1 <- 1, 6, 1; input.s.b8 t1 "
                              "<- __bytes[x+st1][y][0]; add t0 <- t0, t1; "
                              "endloop; output __out[x][y][0] <- t0;",
                              TranslatorConfig::TAVIK},
                    StageCase{"Tavik", kBlend, TranslatorConfig::TAVIK},
                    StageCase{"Pelmar", kBlend, TranslatorConfig::PELMAR}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
