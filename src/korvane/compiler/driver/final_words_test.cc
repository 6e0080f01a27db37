/*
 * Translates programs to machine words, runs these on a simulated processor and compares the
 * picture they write with an expected one. RunWords() is the shared path: Compile() makes the
 * words, the line buffers are set up and the input filled, and the words are disassembled and run.
 * The fixed cases bring their expected picture as a function of x and y. For random programs,
 * Interpret() runs the same source without translating it, so both ways have to see the same
 * input, which In() gives.
 */
#include <cstdint>
#include <cstdlib>
#include <map>
#include <random>
#include <string>
#include <tuple>
#include <vector>

#include "absl/strings/str_cat.h"
#include "gtest/gtest.h"
#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/assembler/disassembler.h"
#include "korvane/compiler/driver/translator.h"
#include "korvane/compiler/hardware_setup/ipu_description_builder.h"
#include "korvane/compiler/hardware_setup/known_ipus.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/program_pictures.h"
#include "korvane/compiler/testing/random_programs.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/simulator/lane_processor.h"
#include "korvane/simulator/lane_program.h"
#include "korvane/simulator/simulated_units.h"

namespace korvane::translation {
namespace {

using common::hardware::IpuDescription;
using common::hardware::TranslatorConfig;

// Multiples of the 16 by 16 lanes in Interpret(), which then covers the picture in 3 times 2
// sheets.
constexpr int32_t kWidth = 48;
constexpr int32_t kHeight = 32;
constexpr int32_t kInput = 0;
constexpr int32_t kOutput = 1;

// The largest value in the filled input is In(55, 39) = 445, which fits a uint16_t.
int64_t In(int64_t x, int64_t y) { return 10 * y + x; }

struct WordCase {
  const char* name;
  const char* code;
  // What it makes of its input.
  int64_t (*result)(int64_t x, int64_t y);
};

// Compile() adds the terminate that the code leaves out. Results fit in 16 bits even where steps
// on the way do not: Blend reaches 357 * 358 = 127806 at the last pixel, then 7987 after the
// shift. DistantLanes gives 53 everywhere, 10 * 6 - 7. A scale of 3072 to 4096 is 3/4, so column 5
// reads column 3. In LoopInABranch, 7 < 4 is false, so the branch is not taken and t0 stays 3 + 2.
const WordCase kCases[] = {
    {"Blend", R"(
input t0 <- __in[x][y][0];
input t1 <- __in[x+1][y][0];
mul.b32 t2 <- t0, t1;
shr.b32 t3 <- t2, 4;
output __out[x][y][0] <- t3;
)",
     [](int64_t x, int64_t y) { return In(x, y) * In(x + 1, y) >> 4; }},

    {"Cells", R"(
input t0 <- __in[x+1][y+2][0];
absd.s t1 <- t0, 100;
div t2 <- t1, 7;
rem t3 <- t1, 7;
mul t4 <- t2, t3;
output __out[x][y][0] <- t4;
)",
     [](int64_t x, int64_t y) {
       // At the first pixel, In(1, 2) = 21 has distance 79, which gives 11 * 2 = 22.
       const int64_t distance = std::abs(In(x + 1, y + 2) - 100);
       return distance / 7 * (distance % 7);
     }},

    {"Blocks", R"(
input t0 <- __in[x][y][0];
slt p0 <- t0, 100;
voteor sp0 <- p0;
mov t1 <- 3;
if <- sp0;
  add t1 <- t0, 1;
endif;
output __out[x][y][0] <- t1;
)",
     // The first lane of a sheet has its smallest value.
     [](int64_t x, int64_t y) {
       // voteor opens the branch for the whole sheet if one lane is below 100. The lane at (15,
       // 15) has 165 and still gives 166, as its sheet starts with 0; the sheet at (0, 16) starts
       // with 160 and gives 3.
       return In(x / 16 * 16, y / 16 * 16) < 100 ? In(x, y) + 1 : 3;
     }},

    {"DistantLanes", R"(
input t0 <- __in[x+7][y][0];
input t1 <- __in[x][y+6][0];
sub t2 <- t1, t0;
output __out[x][y][0] <- t2;
)",
     [](int64_t x, int64_t y) { return In(x, y + 6) - In(x + 7, y); }},

    {"SharedElements", R"(
input t0 <- __in[x/2][y][0];
input t1 <- __in[(x+4)/2][y][0];
add t2 <- t0, t1;
output __out[x][y][0] <- t2;
)",
     [](int64_t x, int64_t y) { return In(x / 2, y) + In(x / 2 + 2, y); }},

    {"FractionalScale", R"(
input t0 <- __in, x, 3072, 0, 4096, y, 3072, 0, 4096, 0;
output __out[x][y][0] <- t0;
)",
     [](int64_t x, int64_t y) { return In(x * 3 / 4, y * 3 / 4); }},

    // Nobody sets the parameter, so that the lower limit holds.
    {"LateScale", R"(
ldc st0 <- __scale, 0;
max st1 <- st0, 3072;
min st2 <- st1, 4096;
input t0 <- __in, x, st2, 0, 4096, y, st2, 0, 4096, 0;
output __out[x][y][0] <- t0;
)",
     [](int64_t x, int64_t y) { return In(x * 3 / 4, y * 3 / 4); }},

    {"WideDivision", R"(
input t0 <- __in[x][y][0];
add.b32 t1 <- t0, 100000;
div.b32 t2 <- t1, 77;
add t3 <- t0, 1;
rem.b32 t4 <- t1, t3;
add.b32 t5 <- t2, t4;
output __out[x][y][0] <- t5;
)",
     [](int64_t x, int64_t y) {
       // The first pixel gives 100000 / 77 + 100000 % 1 = 1298. The 1 added to the divisor keeps
       // it from being zero there.
       const int64_t wide = In(x, y) + 100000;
       return wide / 77 + wide % (In(x, y) + 1);
     }},

    // The loop must leave t5 in the register that t1 has around it.
    {"LoopInABranch", R"(
add t0 <- 3, 2;
add t1 <- x, 10;
add t2 <- y, 4;
add t4 <- x, 15;
add t6 <- y, 1;
add t7 <- x, 19;
slt sp0 <- 7, 4;
if <- sp0;
slt p0 <- 7, 7;
sel t5 <- p0, 7, 32;
loop st101 <- 0, 3, 1;
add t5 <- 7, 7;
and t0 <- t1, 7;
add t6 <- 7, 7;
sub t2 <- 7, 7;
endloop;
slt p0 <- t4, t7;
sel t1 <- p0, t4, t5;
endif;
output __out[x][y][0] <- t0;
)",
     [](int64_t, int64_t) -> int64_t { return 5; }},
};

// Chip and configuration belong together: the first gives the hardware description, the second the
// translator options.
struct Target {
  const char* name;
  Chip chip;
  TranslatorConfig config;
};

const Target kTargets[] = {{"Tavik", kTavik, TranslatorConfig::TAVIK},
                           {"Pelmar", kPelmar, TranslatorConfig::PELMAR}};

std::vector<uint8_t> Compile(const std::string& code, const Target& target,
                             const IpuDescription& ipu) {
  const auto program = ReadCode(code + "terminate;");
  TranslatorOptions options;
  SetTranslatorOptionsForConfig(&options, target.config);
  options.dump_path.clear();
  PrepareVisaProgram(program.get(), ipu.stp_desc, options);
  // An EXPECT, since ASSERT needs a function that returns void.
  EXPECT_TRUE(TranslateProgram(program.get(), ipu.stp_desc, options).ok());
  // The symbols get their values after translation and before assembly, which puts them into the
  // words. Columns run from 0 to 48 and rows from 0 to 32, a sheet at a time.
  const auto define = [&program](const std::string& name, int64_t value) {
    program->DefineSymbol(absl::StrCat("__test.", name), value);
  };
  define("start.0", 0);
  define("end.0", kWidth);
  define("step.0", ipu.stp_desc.simd_width);
  define("start.1", 0);
  define("end.1", kHeight);
  define("step.1", ipu.stp_desc.simd_height);
  define("__in.update_bound.top", 0);
  // Line buffers have the bits from 5 on.
  define("__in.lb_addr", kInput << 5);
  define("__out.lb_addr", kOutput << 5);
  assembler::AssemblerOptions words;
  words.isa_version = ipu.isa_version;
  // Only the symbols above have values; others do not stop the assembler.
  words.allow_undefined_symbols = true;
  return assembler::Assembler(words).Assemble(program.get()).binary;
}

// The program goes all the way to machine words, which then run on a simulated
// image processor.
SimulatedUnits RunWords(const std::string& code, const Target& target) {
  const IpuDescription ipu =
      BuildIpuDescription(*HardwareConfigForHardwareId(target.chip)).value();
  assembler::AssembledProgram assembled;
  assembled.binary = Compile(code, target, ipu);
  assembler::AssemblerOptions options;
  options.isa_version = ipu.isa_version;

  SimulatedUnits units(ipu);
  common::hardware::LineBufferConfig config;
  // Programs look a little further than they write, and read those rows again.
  config.image_width = kWidth + 8;
  // DistantLanes reads up to column 47 + 7 = 54 and row 31 + 6 = 37, inside 56 by 40.
  config.image_height = kHeight + 8;
  config.num_reuse_rows = 8;
  config.num_components = config.num_consumers = 1;
  for (const int32_t id : {kInput, kOutput}) {
    EXPECT_EQ(units.pools[0].SetUpLineBuffer(id, config), 0);
  }
  SimulatedLineBuffer& input = *units.FindLineBuffer(0, kInput);
  for (int32_t y = 0; y < config.image_height; ++y) {
    for (int32_t x = 0; x < config.image_width; ++x) {
      input.image.At(x, y, 0) = static_cast<uint16_t>(In(x, y));
    }
  }
  // The pixels went straight into the image, so the buffer has to be told that they are there
  // before the program runs.
  input.SetFilled();
  LaneProgram program(/*stp_id=*/1, &units.processor(1),
                      assembler::Disassembler(options).Disassemble(assembled));
  // One call has to take the program to its end; any other state fails here.
  EXPECT_EQ(program.Work(&units), SimulatedProgramState::kEnds);
  return units;
}

class FinalWordsTest
    : public testing::TestWithParam<std::tuple<WordCase, Target>> {};

TEST_P(FinalWordsTest, GiveThePicture) {
  const auto& [word_case, target] = GetParam();
  SimulatedUnits units = RunWords(word_case.code, target);
  SimulatedImage& output = units.FindLineBuffer(0, kOutput)->image;
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      ASSERT_EQ(output.At(x, y, 0), word_case.result(x, y))
          << "at " << x << ", " << y;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Programs, FinalWordsTest,
                         testing::Combine(testing::ValuesIn(kCases),
                                          testing::ValuesIn(kTargets)),
                         [](const auto& info) {
                           // gtest needs unique names of letters and digits, such as BlendOnTavik.
                           return absl::StrCat(std::get<0>(info.param).name,
                                               "On",
                                               std::get<1>(info.param).name);
                         });

// What the program writes without being compiled.
Elements Interpret(const std::string& code) {
  const auto program = ReadCode(code + "terminate;");
  PrepareVisaProgram(program.get(), {}, {});
  constexpr int32_t kLanes = 16;
  LaneProcessor processor(LaneProcessor::ConfigForLanes(kLanes, kLanes));
  const std::map<std::string, Picture> inputs = {
      {"__in", [](int64_t x, int64_t y, int64_t) { return In(x, y); }}};
  const ProgramPictures pictures(inputs, *program, &processor);
  for (int32_t y = 0; y < kHeight; y += kLanes) {
    for (int32_t x = 0; x < kWidth; x += kLanes) {
      processor.SetPosition(x, y);
      // Otherwise values of one sheet could reach the next.
      processor.ClearRegisters();
      const util::Status status = processor.Run(program.get());
      EXPECT_TRUE(status.ok()) << status;
    }
  }
  return pictures.Written()["__out"];
}

class RandomWordsTest : public testing::TestWithParam<Target> {};

TEST_P(RandomWordsTest, GiveThePicture) {
  // The fixed seed gives both targets the same programs.
  std::mt19937 random(1);
  RandomProgramOptions options;
  // Options add up, as nothing resets them: rounds 10 to 13 have one input and divisions, 14 to 17
  // also memories, 18 to 21 also floats. The loop ends with the first program that fails.
  for (int i = 0; i < 22 && !HasFailure(); ++i) {
    if (i == 10) {
      options.images = RandomProgramOptions::Images::kOneInput;
      options.reads_far = false;
      options.divides = true;
    }
    if (i == 14) {
      options.uses_memories = true;
      options.uses_tables = false;
    }
    if (i == 18) options.uses_floats = true;
    const std::string code = MakeRandomProgram(&random, options);
    SCOPED_TRACE(code);
    SimulatedUnits units = RunWords(code, GetParam());
    SimulatedImage& output = units.FindLineBuffer(0, kOutput)->image;
    for (const auto& [element, value] : Interpret(code)) {
      // Elements are keyed by z, y, x, while At() takes x, y, z.
      const auto [z, y, x] = element;
      ASSERT_EQ(output.At(x, y, z), value) << "at " << x << ", " << y;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Targets, RandomWordsTest, testing::ValuesIn(kTargets),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace korvane::translation
