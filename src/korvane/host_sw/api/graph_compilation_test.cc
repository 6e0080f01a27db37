/*
 * Builds small graphs out of program texts and image nodes, compiles them and checks either the
 * refusal or the pixels that a simulated chip puts out. Images supplies the nodes and the expected
 * output, CreateGraph pairs names with nodes by position, and the result goes through
 * SummingGraph::Compile, where null means refusal, or straight through ImxCompileGraph where the
 * exact error matters. Run then executes the compiled graph, with settings for values that are
 * left open until then. Options, settings and nodes are handed over by address, so the tests keep
 * them alive around the calls. The last tests share one simulated device between threads and take
 * a camera as input.
 */
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <numeric>
#include <string>
#include <thread>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_replace.h"
#include "base/comma_locale.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/compiler/mapping/test_stages.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/summing_graph.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "korvane/simulator/simulated_program.h"

namespace imx_internal {
namespace {

using Images = SummingGraph::Images;

ImxOption Number(int32_t key, int64_t number) {
  return {key, {IMX_OPTION_VALUE_TYPE_INT64, {number}}};
}

// Only the pointer is stored, so the text has to outlive every use of the option. Callers pass
// literals or the c_str() of a string that they keep.
ImxOption Text(int32_t key, const char* text) {
  ImxOption option;
  option.key = key;
  option.value.type = IMX_OPTION_VALUE_TYPE_POINTER;
  option.value.pointer_value = text;
  return option;
}

// The parameter is the chip, so each test body runs once for each chip listed at the instantiation
// below.
class CompiledImagesTest : public testing::TestWithParam<korvane::Chip> {};

TEST_P(CompiledImagesTest, AreThoseOfAPlainLoop) {
  const SummingGraph summing(GetParam());
  // Both ways of translating have to give the same pixels, with and without stripes. That makes
  // four compilations for each chip.
  for (const int64_t assembles : {0, 1}) {
    for (const int32_t stripe_width : {0, 64}) {
      const Images images(200, 48, stripe_width, /*border=*/7);
      const CompiledGraphPtr graph = summing.Compile(
          images, {Number(IMX_OPTION_USE_ASSEMBLER, assembles),
                   Number(IMX_OPTION_RUNTIME_STRIPING, stripe_width)});
      ASSERT_NE(graph, nullptr);
      // A width of 0 means no striping, so one stripe covers everything. With 64, three stripes
      // cover 192 of the 200 columns, and the last 8 need a fourth.
      EXPECT_EQ(graph->stripes->size(), stripe_width == 0 ? 1u : 4u);
      EXPECT_EQ(summing.Run(graph.get(), images), images.ExpectedOutput())
          << assembles << ", " << stripe_width;
    }
  }
}

// Simulated chips also run programs that no assembler has seen, and know more
// operations there.
TEST_P(CompiledImagesTest, MayComeFromOperationsOfSimulators) {
  const SummingGraph summing(GetParam());
  const Images images(72, 40, /*stripe_width=*/0);
  // The option has to be 0 here, since the program is not meant for the assembler. The graph is
  // made by hand, because the usual summing program has none of these operations.
  const CompiledGraphPtr graph = summing.Compile(
      CreateGraph({"[copy]\n!visa\ninput.s t0 <- __in[x][y][0];\n"
                   "i2f.s t1 <- t0;\ndump.fp <- t1;\ndmax t0 <- t0, t0;\n"
                   "output __out[x][y][0] <- t0;\nterminate;\n"},
                  {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]}),
      {Number(IMX_OPTION_USE_ASSEMBLER, 0)});
  ASSERT_NE(graph, nullptr);
  // Only asks that the run gives an output at all; the pixel values are not compared.
  EXPECT_FALSE(summing.Run(graph.get(), images).empty());
}

// Programs are texts on their way, with numbers.
TEST_P(CompiledImagesTest, AreTheSameInAnyLanguage) {
  // Works by being alive. It is declared first and so destroyed last, which keeps it in force
  // while the graph is built, compiled and run.
  const base::CommaLocale language;
  const SummingGraph summing(GetParam());
  const Images images(200, 48, /*stripe_width=*/0, /*border=*/7);
  const CompiledGraphPtr graph = summing.Compile(images, {});
  ASSERT_NE(graph, nullptr);
  EXPECT_EQ(summing.Run(graph.get(), images), images.ExpectedOutput());
}

// Then not all of the input is needed.
TEST_P(CompiledImagesTest, MayBePartsOfTheInput) {
  const SummingGraph summing(GetParam());
  // An output that begins inside the input must land in the right place both as a whole and when
  // it is cut into stripes of 64.
  for (const int32_t stripe_width : {0, 64}) {
    const Images images(200, 48, {40, 24, 100, 16}, stripe_width);
    const CompiledGraphPtr graph = summing.Compile(
        images, {Number(IMX_OPTION_RUNTIME_STRIPING, stripe_width)});
    ASSERT_NE(graph, nullptr);
    EXPECT_EQ(summing.Run(graph.get(), images), images.ExpectedOutput())
        << stripe_width;
  }
}

TEST_P(CompiledImagesTest, GoFromProcessorToProcessor) {
  using korvane::mapping::SumStage;
  const SummingGraph summing(GetParam());
  const Images images(200, 48, 64);
  // __copy is written by the first stage and read by the second, but has no node, so it stays
  // inside the chip. The matching name is all that links the two stages. As the first one only
  // copies, the usual expected output still holds.
  const GraphPtr graph =
      CreateGraph({SumStage("copy", {{"__in"}}, "__copy"),
                   SumStage("sum", {{"__copy", -1, 1}}, "__out")},
                  {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]});
  const CompiledGraphPtr compiled = summing.Compile(graph, kStripes);
  ASSERT_NE(compiled, nullptr);
  // One program for each stage, so the copy was not merged into the sum and the data really passes
  // between them.
  EXPECT_EQ(compiled->programs.size(), 2u);
  EXPECT_EQ(summing.Run(compiled.get(), images), images.ExpectedOutput());
}

// In every stripe, and not one half of the image each.
TEST_P(CompiledImagesTest, AreSharedByCopiesOfAStage) {
  const SummingGraph summing(GetParam());
  const Images images(640, 48, 256);
  const CompiledGraphPtr compiled = summing.Compile(
      SummingGraph::Create(images, /*num_processors=*/2), kStripes);
  ASSERT_NE(compiled, nullptr);
  // Each copy of the stage writes its own part of the output, so the one output node has two
  // channels.
  const auto& parts = compiled->FindTransferNode("__out")->channels;
  ASSERT_EQ(parts.size(), 2u);
  for (const korvane::DmaChannelInfo& part : parts) {
    // The stripe of 256 columns is split in two, which gives 128 each. Halves of the whole image
    // would be 640 / 2 = 320 wide.
    EXPECT_EQ(part.image_region.GetWidth(), 128);
  }
  EXPECT_EQ(summing.Run(compiled.get(), images), images.ExpectedOutput());
}

INSTANTIATE_TEST_SUITE_P(GraphCompilation, CompiledImagesTest,
                         testing::Values(korvane::kTavik, korvane::kPelmar),
                         [](const auto& info) {
                           // Becomes the end of the test name. GoogleTest needs these to be unique
                           // and made of letters, digits and underscores.
                           return NameOfChip(info.param);
                         });

// For tests that look at errors more than at pixels. They run on the chip that SummingGraph takes
// by default.
class GraphCompilationTest : public testing::Test {
 protected:
  // Compiles a new summing graph after the caller has changed the settings, and returns the bare
  // error code. The settings are a copy, so a change made for one case can't reach the next.
  ImxError Compile(const std::function<void(ImxCompileGraphInfo*)>& change,
                   const Images& images = Images(64, 48)) {
    const GraphPtr graph = SummingGraph::Create(images);
    ImxCompileGraphInfo info = summing_.info();
    change(&info);
    ImxCompiledGraph* compiled = nullptr;
    const ImxError error = ImxCompileGraph(graph.get(), &info, &compiled);
    // A compiled graph must come back exactly when the call reports success. The pointer starts as
    // null so that a failure which still sets it is noticed.
    EXPECT_EQ(compiled != nullptr, error == IMX_SUCCESS);
    ImxDeleteCompiledGraph(compiled);
    return error;
  }
  ImxError CompileWith(const ImxOption& option) {
    // The settings keep the address of the caller's option. That is enough, as the compilation
    // ends before this method returns.
    return Compile([&option](ImxCompileGraphInfo* info) {
      info->options = &option;
      info->num_options = 1;
    });
  }

  const SummingGraph summing_;
};

TEST_F(GraphCompilationTest, RefusesUnknownOptions) {
  EXPECT_EQ(CompileWith(Text(IMX_OPTION_RESERVED_TEXT, "x")), IMX_SUCCESS);
  for (const int32_t key : {-1, 4, 5, 7}) {
    EXPECT_EQ(CompileWith(Number(key, 1)), IMX_INVALID_ARGUMENT) << key;
  }
  // A known key is refused too if its value has the wrong type: the dump path has to be a text, as
  // it is in DumpsWhereTheEnvironmentSays.
  EXPECT_EQ(CompileWith(Number(IMX_OPTION_DUMP_PATH, 1)), IMX_INVALID_ARGUMENT);
  // Here key and type are accepted as such, but not the value 0.
  // ForgetsTheParametersOfFailedAttempts uses this as a handy way to fail.
  EXPECT_EQ(CompileWith(Number(IMX_OPTION_GENERATE_PISA, 0)),
            IMX_INVALID_ARGUMENT);
}

TEST_F(GraphCompilationTest, RefusesParametersThatAreNoNumbers) {
  const int32_t value = 7;
  ImxParameterSetting setting;
  setting.name = "gain";
  setting.value = &value;
  // Takes the setting by reference, so each call sees the changes made to it since the last one.
  const auto compile = [&] {
    return Compile([&setting](ImxCompileGraphInfo* info) {
      info->parameter_settings = &setting;
      info->num_parameter_settings = 1;
    });
  };
  EXPECT_EQ(compile(), IMX_SUCCESS);
  setting.type.shape.dimensions = 1;
  EXPECT_EQ(compile(), IMX_INVALID_ARGUMENT);
  // Back to a single number, so that the element type alone is to blame for the next refusal.
  setting.type.shape.dimensions = 0;
  setting.type.element_type = IMX_FLOAT16;
  EXPECT_EQ(compile(), IMX_INVALID_ARGUMENT);
}

TEST_F(GraphCompilationTest, NeedsTheParametersOfPrograms) {
  const Images images(64, 48);
  // The sum now starts from __gain in place of 0, so every output pixel is larger by the gain, and
  // the program can't be finished while nobody says what __gain is.
  const std::string program = absl::StrReplaceAll(
      korvane::mapping::SumStage("sum", {{"__in"}}, "__out"),
      {{"mov t0 <- 0", "mov t0 <- __gain"}});
  const int32_t gain = 7;
  ImxParameterSetting setting;
  setting.name = "__gain";
  setting.value = &gain;
  ImxCompileGraphInfo info = summing_.info();
  info.parameter_settings = &setting;
  for (const int32_t count : {0, 1}) {
    const GraphPtr graph = CreateGraph({program}, {"__in", "__out"},
                                       {images.nodes()[0], images.nodes()[1]});
    info.num_parameter_settings = count;
    ImxCompiledGraph* compiled = nullptr;
    // The setting is there both times, but with a count of 0 it must not be looked at. The
    // compilation works only when it is counted.
    EXPECT_EQ(ImxCompileGraph(graph.get(), &info, &compiled) == IMX_SUCCESS,
              count == 1);
    if (count == 0) continue;
    // Takes over the raw pointer, which is then freed at the end of the loop body.
    const CompiledGraphPtr owner(compiled);
    EXPECT_EQ(summing_.Run(compiled, images)[9], images.Input()[9] + gain);
  }
}

// What a job gives, or has another meaning, is no constant.
TEST_F(GraphCompilationTest, RefusesConstantsForOtherNames) {
  const Images images(64, 48);
  const int32_t value = 7;
  ImxParameterSetting setting;
  setting.value = &value;
  ImxCompileGraphInfo info = summing_.info();
  info.parameter_settings = &setting;
  info.num_parameter_settings = 1;
  for (const char* name : {"__late", "here", "__early"}) {
    // The three names stand for three things: __late is left open for the job, here is a jump
    // label, and __early is a plain constant with a value of 5. Only the last may be replaced
    // while compiling.
    const GraphPtr graph = CreateGraph(
        {"[a]\n!visa\n.set __late=0 null[-1]\n.set __early=5\n"
         "input t0 <- __in[x][y][0];\nhere:\nadd t0 <- t0, __late;\n"
         "add t0 <- t0, __early;\noutput __out[x][y][0] <- t0;\n"
         "terminate;\n"},
        {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]});
    setting.name = name;
    ImxCompiledGraph* compiled = nullptr;
    const bool is_constant = std::string(name) == "__early";
    EXPECT_EQ(ImxCompileGraph(graph.get(), &info, &compiled),
              is_constant ? IMX_SUCCESS : IMX_INVALID_ARGUMENT)
        << name;
    ImxDeleteCompiledGraph(compiled);
    // Its programs are as they were.
    if (is_constant) continue;
    // The same graph compiles once the setting is gone, so the refusal left no trace in it. The
    // accepted case is skipped above because a graph can be compiled successfully only once.
    EXPECT_NE(summing_.Compile(graph), nullptr) << name;
  }
}

TEST_F(GraphCompilationTest, RefusesImagesForTables) {
  const Images images(64, 48);
  const Images table(64, 48);
  // Has to exist before the compilation, or it would miss the error.
  const base::LogCapture log;
  EXPECT_EQ(summing_.Compile(CreateGraph(
                {"[a]\n!visa\ninput t0 <- __in[x][y][0];\n"
                 "and t0 <- t0, 63;\nlut t0 <- __table, t0;\n"
                 "output __out[x][y][0] <- t0;\nterminate;\n"},
                {"__in", "__out", "__table"},
                {images.nodes()[0], images.nodes()[1], table.nodes()[0]})),
            nullptr);
  // ElementsAre with one matcher asks for exactly one error, so the refusal must not set off
  // further messages.
  EXPECT_THAT(log.Errors(), testing::ElementsAre(testing::HasSubstr(
                                "__table is no image. Tables come with")));
}

TEST_F(GraphCompilationTest, ForgetsTheParametersOfFailedAttempts) {
  const Images images(64, 48);
  const GraphPtr graph = CreateGraph(
      {"[a]\n!visa\ninput t0 <- __in[x][y][0];\nadd t0 <- t0, __gain;\n"
       "output __out[x][y][0] <- t0;\nterminate;\n"},
      {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]});
  const int32_t gain = 7;
  ImxParameterSetting settings[2];
  settings[0].name = "__gain";
  settings[0].value = &gain;
  ImxCompileGraphInfo info = summing_.info();
  info.parameter_settings = settings;
  info.num_parameter_settings = 2;  // The second one has no name.
  ImxCompiledGraph* compiled = nullptr;
  // The first setting is good and the second is not, so the call may have got as far as __gain
  // before it fails.
  EXPECT_EQ(ImxCompileGraph(graph.get(), &info, &compiled),
            IMX_INVALID_ARGUMENT);
  info.num_parameter_settings = 1;
  const ImxOption option = Number(IMX_OPTION_GENERATE_PISA, 0);
  info.options = &option;
  info.num_options = 1;
  // Now the settings are fine and the option is what fails, which is another way out of the
  // compilation.
  EXPECT_EQ(ImxCompileGraph(graph.get(), &info, &compiled),
            IMX_INVALID_ARGUMENT);
  // No settings are given this time. If the 7 of an earlier attempt had stuck to the programs,
  // __gain would be known and this would succeed.
  EXPECT_EQ(summing_.Compile(graph), nullptr);
}

// The first stage computes with 16 bits, the second one with 32.
TEST_F(GraphCompilationTest, TakesLateNumbersOfAllWidths) {
  const Images images(64, 48);
  const CompiledGraphPtr compiled = summing_.Compile(CreateGraph(
      {"[a]\n!visa\n.set __gain=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
       "mul t0 <- t0, __gain;\noutput __a[x][y][0] <- t0;\nterminate;\n",
       "[b]\n!visa\n.external_type __gain INT 32\n.set __gain=0 null[-1]\n"
       "input t0 <- __a[x][y][0];\nadd.b32 t1 <- t0, __gain;\n"
       "mul.b32 t1 <- t1, __gain;\noutput __out[x][y][0] <- t1;\n"
       "terminate;\n"},
      {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]}));
  ASSERT_NE(compiled, nullptr);
  const int32_t gain = 3;
  ImxParameterSetting setting;
  setting.name = "__gain";
  setting.value = &gain;
  std::vector<uint16_t> expected = images.Input();
  // Storing to 16 bits cuts the result just as the stages do, since the low bits of sums and
  // products don't depend on when the high ones are dropped. A pixel of 10 gives (30 + 3) * 3 =
  // 99. One of 30000 gives 270009, which is cut to 7865; cutting 90000 to 24464 after the first
  // stage leads to the same 7865.
  for (uint16_t& pixel : expected) pixel = (pixel * gain + gain) * gain;
  // The value stays the same four bytes and only the claimed width changes. On a little-endian
  // host the low byte comes first, so one, two or four bytes all read as 3. One compiled graph
  // serves all three runs.
  for (const ImxNumericType type : {IMX_UINT8, IMX_INT16, IMX_INT32}) {
    setting.type.element_type = type;
    EXPECT_EQ(summing_.Run(compiled.get(), images, {setting}), expected)
        << type;
  }
}

TEST_F(GraphCompilationTest, LooksUpWhatJobsGive) {
  // The table is declared with 256 entries of 16 bits but without contents, so the graph compiles
  // without it and the numbers come with the run. The mask of 255 keeps every index inside the
  // table.
  constexpr char kProgram[] = R"([look_up]
!visa
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __squares LUT[0].b16 [0..255]/1,1 -1 -1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.external_type __squares UINT 16
input t0 <- __in[x][y][0];
and t1 <- t0, 255;
lut t2 <- __squares, t1;
output __out[x][y][0] <- t2;
terminate;
)";
  const Images images(64, 48);
  const GraphPtr graph = CreateGraph({kProgram}, {"__in", "__out"},
                                     {images.nodes()[0], images.nodes()[1]});
  const CompiledGraphPtr compiled = summing_.Compile(graph);
  ASSERT_NE(compiled, nullptr);
  uint16_t squares[256];
  // The largest square is 255 * 255 = 65025, which still fits into 16 bits.
  for (uint16_t i = 0; i < 256; ++i) squares[i] = i * i;
  ImxParameterSetting setting;
  setting.name = "__squares";
  setting.type.element_type = IMX_UINT16;
  setting.type.shape.dimensions = 1;
  setting.type.shape.dimension[0].extent = 256;
  setting.value = squares;
  std::vector<uint16_t> expected = images.Input();
  // The remainder does what the mask does in the program. A pixel of 300 looks up entry 44 and
  // becomes 1936.
  for (uint16_t& pixel : expected) pixel = squares[pixel % 256];
  EXPECT_EQ(summing_.Run(compiled.get(), images, {setting}), expected);
}

// The first stage has no room for all of them.
TEST_F(GraphCompilationTest, GivesEachLaneItsConstants) {
  constexpr int kLanes = 16;  // Along each axis.
  const Images images(64, 48);
  const GraphPtr graph = CreateGraph(
      {"[a]\n!visa\n.external_type __lanes UINT 16\n"
       "input t0 <- __in[x][y][0];\nload t1 <- __lanes, 0;\n"
       "add t0 <- t0, t1;\noutput __a[x][y][0] <- t0;\nterminate;\n",
       "[b]\n!visa\n.external_type __lanes UINT 16\n"
       "input t0 <- __a[x][y][0];\nload t1 <- __lanes, 2;\n"
       "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"
       "terminate;\n"},
      {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]});
  const CompiledGraphPtr compiled = summing_.Compile(graph);
  ASSERT_NE(compiled, nullptr);
  // Three planes with one number for each lane, counted up from 5 so that no two are alike. The
  // stages load planes 0 and 2; plane 1 is used by neither, so that a mixed-up plane shows in the
  // sums.
  uint16_t constants[3][kLanes][kLanes];
  std::iota(&constants[0][0][0], &constants[0][0][0] + 3 * kLanes * kLanes, 5);
  ImxParameterSetting setting;
  setting.name = "__lanes";
  setting.type.element_type = IMX_UINT16;
  setting.type.shape.dimensions = 3;
  for (const int i : {0, 1, 2}) {
    // Extents go from the fastest axis to the slowest, the reverse of the C++ array: x, then y,
    // then the plane.
    setting.type.shape.dimension[i].extent = i < 2 ? kLanes : 3;
  }
  setting.value = constants;
  std::vector<uint16_t> expected = images.Input();
  for (size_t i = 0; i < expected.size(); ++i) {
    // Lanes repeat every 16 pixels along both axes. Pixel 81 is at x = 17, y = 1, so it belongs to
    // lane 1, 1 and gets 22 from plane 0 and 534 from plane 2.
    const size_t x = i % 64 % kLanes, y = i / 64 % kLanes;
    expected[i] += constants[0][y][x] + constants[2][y][x];
  }
  EXPECT_EQ(summing_.Run(compiled.get(), images, {setting}), expected);
}

TEST_F(GraphCompilationTest, LetsProgramsPrintTheirNumbers) {
  const Images images(16, 16);
  // The image is 16 by 16, so y runs from 0 to 15 within one set of lanes. The loop prints 0 and 1
  // with 16 bits, and then each lane prints 100000 + y with 32 bits.
  const CompiledGraphPtr compiled = summing_.Compile(CreateGraph(
      {"[a]\n!visa\ninput t0 <- __in[x][y][0];\nloop st0 <- 0, 2, 1;\n"
       "dump <- st0;\nendloop;\nmov.b32 t1 <- 100000;\nadd.b32 t1 <- t1, y;\n"
       "dump.b32 <- t1;\noutput __out[x][y][0] <- t0;\nterminate;\n"},
      {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]}));
  ASSERT_NE(compiled, nullptr);
  // Begins after the compilation, so that only what the run prints is compared.
  testing::internal::CaptureStdout();
  const std::vector<uint16_t> output = summing_.Run(compiled.get(), images);
  // Empties the buffer of stdio, so that no text is still waiting there when the capture is read.
  std::fflush(stdout);
  const std::string text = testing::internal::GetCapturedStdout();
  EXPECT_EQ(output, images.Input());
  // Numbers are in hexadecimal, with four digits for 16 bits and eight for 32. 100000 is 186a0,
  // and the last row has 100015, which is 186af.
  EXPECT_THAT(text, testing::StartsWith("0000\n0001\n\n000186a0 000186a0 "));
  EXPECT_THAT(text, testing::EndsWith(" 000186af 000186af\n"));
}

TEST_F(GraphCompilationTest, RefusesImagesThatFitIntoNoPool) {
  const Images images(8000, 48);
  std::string program =
      korvane::mapping::SumStage("sum", {{"__in", -1, 1}}, "__out");
  // Each time another mapper has a go.
  for (const char* option :
       {"", "use_affinity_mapper=0", "use_simulated_annealing_mapper=0"}) {
    if (*option != '\0') {
      // The changed text is kept, so the options add up: the third round has both mappers switched
      // off.
      program = absl::StrReplaceAll(
          program,
          {{"!visa\n", std::string("!visa\n") +
                           ".property __translator_option_" + option + "\n"}});
    }
    const GraphPtr graph = CreateGraph({program}, {"__in", "__out"},
                                       {images.nodes()[0], images.nodes()[1]});
    // Making the graph works; it is the compilation that has to find that lines of 8000 pixels
    // don't fit.
    ASSERT_NE(graph, nullptr);
    EXPECT_EQ(summing_.Compile(graph), nullptr) << program;
  }
}

TEST_F(GraphCompilationTest, NeedsADeviceAndPrograms) {
  const auto forget_device = [](auto* info) { info->device = nullptr; };
  EXPECT_EQ(Compile(forget_device), IMX_INVALID_ARGUMENT);
  const Images images(64, 48);
  const GraphPtr graph = SummingGraph::Create(images);
  EXPECT_NE(summing_.Compile(graph), nullptr);
  ImxCompiledGraph* compiled = nullptr;
  // The same graph was compiled just above, and that success used up its programs. Whoever wants
  // to compile again needs a new graph.
  EXPECT_EQ(ImxCompileGraph(graph.get(), &summing_.info(), &compiled),
            IMX_INVALID_ARGUMENT);
}

TEST_F(GraphCompilationTest, NeedsTheImagesOfPrograms) {
  const GraphPtr graph = CreateGraph(
      {korvane::mapping::SumStage("sum", {{"__in"}}, "__out")}, {}, {});
  ASSERT_NE(graph, nullptr);
  const base::LogCapture log;
  EXPECT_EQ(summing_.Compile(graph), nullptr);
  EXPECT_THAT(log.Errors(),
              testing::Contains(testing::HasSubstr("Nobody gives __in")));
}

TEST_F(GraphCompilationTest, OnlyCutsImagesWithStripes) {
  // The images are meant for stripes of 64, but no option asks for striping. That is an
  // IMX_FAILURE and not an invalid argument.
  EXPECT_EQ(Compile([](auto*) {}, Images(200, 48, 64)), IMX_FAILURE);
}

// Unless told, it is -1. Eight can read there, and later chips let two line
// buffers share their readers.
TEST(SharedLineBufferTest, NeedsTheNumberOfItsConsumers) {
  for (const auto& [chip, most] :
       {std::pair(korvane::kTavik, 8), std::pair(korvane::kMirlox, 16)}) {
    const SummingGraph summing(chip);
    const Images images(64, 48);
    // A copy, so that the override stays out of the node that images owns. The graph gets its
    // address, so it has to live as long as the graphs made in the loop.
    ImxNode input = *images.nodes()[0];
    input.overrides.has_linebuffer_num_consumers = 1;
    // Values on both sides of each limit: 8 and 9 for the first chip, 16 and 17 for the second. A
    // -1 that is given outright is refused like any other number below 1.
    for (const int32_t count : {-1, 0, 1, 8, 9, 16, 17, 256}) {
      input.overrides.linebuffer_num_consumers = count;
      const GraphPtr graph =
          CreateGraph({korvane::mapping::SumStage("sum", {{"__in"}}, "__out")},
                      {"__in", "__out"}, {&input, images.nodes()[1]});
      EXPECT_EQ(summing.Compile(graph) != nullptr, count >= 1 && count <= most)
          << count << " on " << NameOfChip(chip);
    }
  }
}

TEST_F(GraphCompilationTest, DumpsWhereTheEnvironmentSays) {
  const base::TempFolder folder;
  // Counts whatever lies below the folder, subfolders included. A missing folder counts as 0,
  // since the iterator would throw there.
  const auto count_files = [&folder](const char* name) {
    const std::filesystem::path path(folder.PathOf(name));
    return exists(path)
               ? std::distance(
                     std::filesystem::recursive_directory_iterator(path),
                     std::filesystem::recursive_directory_iterator())
               : 0;
  };
  const std::string option = folder.PathOf("option");
  EXPECT_EQ(CompileWith(Text(IMX_OPTION_DUMP_PATH, option.c_str())),
            IMX_SUCCESS);
  EXPECT_GT(count_files("option"), 5);
  // Cleared so that the count of 0 at the end proves that the second compilation wrote nothing
  // here.
  std::filesystem::remove_all(option);
  // With both given, the variable wins over the option.
  setenv("HL_IPU_DUMP_PATH", folder.PathOf("variable").c_str(), 1);
  EXPECT_EQ(CompileWith(Text(IMX_OPTION_DUMP_PATH, option.c_str())),
            IMX_SUCCESS);
  // The environment belongs to the whole process, so the variable must be gone before the next
  // compilation and the other tests.
  unsetenv("HL_IPU_DUMP_PATH");
  EXPECT_GT(count_files("variable"), 5);
  EXPECT_EQ(count_files("option"), 0);
  // Where nothing can be written, the graph is as good.
  EXPECT_EQ(CompileWith(Text(IMX_OPTION_DUMP_PATH, "/dev/null")), IMX_SUCCESS);
}

// Each row of the output begins somewhere else in the input.
std::string MakeGatheringProgram() {
  const korvane::TestPipeline pipeline = korvane::mapping::MakeImagePipeline(
      "[gather]\n!visa\ninput t0 <- __in2[x/16][y/16][0];\n"
      "broadcast st0 <- t0, 0, 0, 16, 16; and st1 <- st0, 255;\n"
      "input t1 <- __in[x+st1][y][0]; output __out[x][y][0] <- t1;\n"
      "terminate;\n",
      64, 48);
  korvane::Program* const program =
      pipeline->compute_stages().front()->program();
  program->SetStartAddressAlignment({16, 16, 0, 0});
  program->properties().SetIntegerProperty(
      "__translator_option_enable_dma_gather", 1);
  return program->ToString();
}

TEST_F(GraphCompilationTest, KeepsPlacesInAnImageOfItsOwn) {
  const Images images(64, 48), others(64, 48);
  const GraphPtr graph =
      CreateGraph({MakeGatheringProgram()}, {"__in", "__in2", "__out"},
                  {images.nodes()[0], others.nodes()[0], images.nodes()[1]});
  ASSERT_NE(graph, nullptr);
  const CompiledGraphPtr compiled = summing_.Compile(graph);
  ASSERT_NE(compiled, nullptr);
  // The graph was given three nodes, and this fourth one was made while compiling. It comes last
  // among the transfer nodes and is owned by the compiled graph.
  ASSERT_EQ(compiled->own_nodes.size(), 1u);
  const auto& places = compiled->transfer_nodes.back();
  EXPECT_EQ(places.node, compiled->own_nodes.front().get());
  EXPECT_GT(places.node->parameter_type.shape.dimension[0].extent, 0);
  // Such transfers have an even channel and the next.
  const int32_t channel = places.channels.front().channel_id;
  EXPECT_EQ(channel % 2, 0);
  // The places and the pixels they point to have to sit on neighbouring channels, for instance 4
  // for the places and 5 for __in.
  EXPECT_EQ(compiled->FindTransferNode("__in")->channels.front().channel_id,
            channel + 1);
}

TEST_F(GraphCompilationTest, MayGoOnInSeveralThreads) {
  // All four threads use the same summing_, but each compilation has images and a graph of its
  // own. Together they make 80 compilations.
  const auto compile = [this] {
    for (int i = 0; i < 20; ++i) {
      EXPECT_NE(summing_.Compile(Images(64, 48)), nullptr);
    }
  };
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) threads.emplace_back(compile);
  for (std::thread& thread : threads) thread.join();
}

// Each has some of the units, and a graph of its own.
TEST(SharedImageProcessorTest, ServesSeveralThreadsAtOnce) {
  korvane::SimulatedIon::GetInstance();
  korvane::SimulatedIpu ipu(korvane::kTavik);
  const korvane::SimulatedIpuDriver driver(&ipu, "/dev/korvane");
  // Set before any thread starts, as all of them run their programs on this one chip.
  ipu.SetProgramRunner(korvane::MakeProgramRunner({}));
  const auto use = [](int number) {
    ImxDeviceDescription units;
    units.core_resource_description_mode = IMX_NUMBER_OF_RESOURCES_DESCRIPTION;
    // Each thread asks for a share and not for the whole device. All three together hold 3, 6 and
    // 12 at the same time.
    units.core_counts = {1, 2, 4};
    ImxCompileGraphInfo info;
    ASSERT_EQ(ImxGetDeviceWithOptions(&units, 0, nullptr, &info.device),
              IMX_SUCCESS);
    HostImage input(IMX_DMA_INPUT_NODE, 64, 48, {});
    const HostImage output(IMX_DMA_OUTPUT_NODE, 64, 48, {});
    // The number is part of the program text, so a thread that got the program or the pixels of
    // another would see a wrong sum.
    const GraphPtr graph = CreateGraph(
        {absl::StrCat(
            "[add]\n!visa\ninput t0 <- __in[x][y][0];\nadd t0 <- t0, ", number,
            ";\noutput __out[x][y][0] <- t0;\nterminate;\n")},
        {"__in", "__out"}, {input.node(), output.node()});
    ImxCompiledGraph* compiled = nullptr;
    ASSERT_EQ(ImxCompileGraph(graph.get(), &info, &compiled), IMX_SUCCESS);
    for (uint16_t frame = 0; frame < 20; ++frame) {
      input.Write(std::vector<uint16_t>(64 * 48, frame));
      EXPECT_TRUE(RunGraph(compiled, {input.binding(), output.binding()}));
      // Each frame has one value throughout, so a stale frame is noticed as well. The last frame
      // of the third thread is 19 + 3 = 22.
      EXPECT_THAT(output.Read(), testing::Each(frame + number));
    }
    ImxDeleteCompiledGraph(compiled);
    EXPECT_EQ(ImxReleaseDevice(info.device), IMX_SUCCESS);
  };
  std::vector<std::thread> threads;
  for (const int number : {1, 2, 3}) threads.emplace_back(use, number);
  // The chip and its driver live in this function, so all threads have to end before it does.
  for (std::thread& thread : threads) thread.join();
}

class CameraTest : public testing::Test {
 protected:
  static ImxDeviceDescription Units() {
    // Static, because the description only points to it and is used after this function has
    // returned.
    static int32_t one[] = {1};
    ImxDeviceDescription units;
    units.core_resource_description_mode = IMX_NUMBER_OF_RESOURCES_DESCRIPTION;
    units.core_counts = {1, 1, 2};
    units.io_resource_description_mode = IMX_NUMBER_OF_RESOURCES_DESCRIPTION;
    units.mipi_inputs = {one, 1};
    return units;
  }
  // 200 x 48 pixels.
  static ImxCreateTransferNodeInfo Camera() {
    ImxCreateTransferNodeInfo camera;
    // Has to come first, since it fills in the whole description and would undo the settings
    // below.
    ImxDefaultCreateTransferNodeInfo(&camera);
    camera.type = IMX_MIPI_INPUT_NODE;
    camera.parameter_type.shape.dimensions = 2;
    camera.parameter_type.shape.dimension[0].extent = 200;
    camera.parameter_type.shape.dimension[1].extent = 48;
    camera.mipi = {0, 3, 43};
    return camera;
  }

  const SummingGraph summing_{korvane::kTavik, SimulatedDevice::Place::kHere,
                              Units()};
};

// Packed pixels pass as what they are, so that none is lost.
TEST_F(CameraTest, SendsBytesToMemory) {
  ImxCreateTransferNodeInfo camera = Camera();
  camera.storage = {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10};
  camera.conversion = IMX_CONVERT_LOWBITS;
  ImxNode* node = nullptr;
  ASSERT_EQ(ImxCreateTransferNode(&camera, &node), IMX_SUCCESS);
  // 200 pixels of 10 bits are 2000 bits, or 125 pixels of 16 bits. The output is as wide as the
  // packed row and not as the picture.
  const Images images(200 * 10 / 16, 48);
  const GraphPtr graph =
      CreateGraph({}, {"__raw", "__raw"}, {node, images.nodes()[1]});
  ASSERT_NE(graph, nullptr);
  const CompiledGraphPtr compiled = summing_.Compile(graph);
  ASSERT_NE(compiled, nullptr);
  const auto& stream = compiled->transfer_nodes.front().mipi;
  ASSERT_TRUE(stream.has_value());
  EXPECT_TRUE(stream->to_memory);
  // The processor is told of bytes: type 42 where the camera was given 43, and a width of 250
  // bytes where the picture has 200 pixels.
  EXPECT_EQ(stream->config.processor_data_type, 42);
  EXPECT_EQ(stream->config.image_width, 250);

  // No camera is there, so nothing ever comes.
  const HostImage bytes(IMX_DMA_OUTPUT_NODE, 200 * 10 / 16, 48, {});
  ImxJob* job = nullptr;
  ASSERT_EQ(ImxCreateJob(compiled.get(), &job), IMX_SUCCESS);
  ImxTransferNodeBinding bindings[] = {{node, {IMX_MIPI_BUFFER}},
                                       bytes.binding()};
  // The binding names the node that bytes made for itself, but the graph knows the output by the
  // node of images. Only the memory is taken from bytes.
  bindings[1].node = images.nodes()[1];
  ASSERT_EQ(ImxSetJobBuffers(job, bindings, 2), IMX_SUCCESS);
  // Has to come back as a timeout, not hang and not report another failure.
  EXPECT_EQ(ImxExecuteJobWithTimeout(job, 1000000), IMX_TIMEOUT);
  ImxDeleteJob(job);
  ImxDeleteNode(node);
}

TEST_F(CameraTest, LinksAreToldWhatComes) {
  const Images images(200, 48);
  const ImxCreateTransferNodeInfo camera = Camera();
  ImxNode* node = nullptr;
  ASSERT_EQ(ImxCreateTransferNode(&camera, &node), IMX_SUCCESS);
  const GraphPtr graph =
      CreateGraph({korvane::mapping::SumStage("sum", {{"__in"}}, "__out")},
                  {"__in", "__out"}, {node, images.nodes()[1]});
  const CompiledGraphPtr compiled = summing_.Compile(graph);
  ASSERT_NE(compiled, nullptr);
  const auto* const input = compiled->FindTransferNode("__in");
  ASSERT_TRUE(input->mipi.has_value());
  const auto& stream = input->mipi->config;
  EXPECT_EQ(input->source, common::hardware::DMA_CHANNEL_TERMINAL_MIPI);
  EXPECT_EQ(stream.virtual_channel, 3);
  EXPECT_EQ(stream.mipi_data_type, 43);
  EXPECT_EQ(stream.image_width, 200);
  EXPECT_EQ(stream.stripe_height % 16, 0);
  // 16 bytes each.
  EXPECT_EQ(stream.segment_words_per_row, 200 * 2 / 16);
  // Links could bring more at once than this image is wide.
  EXPECT_EQ(input->channels.front().sheet_size.x, 200);
  // Only the node of the camera has settings for a link; the output is an ordinary transfer to
  // memory.
  EXPECT_FALSE(compiled->FindTransferNode("__out")->mipi.has_value());
  ImxDeleteNode(node);
}

}  // namespace
}  // namespace imx_internal
