#include <cstdint>
#include <random>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/new_process.h"
#include "korvane/compiler/testing/random_pipelines.h"
#include "korvane/host_sw/api/pipeline_check.h"
#include "korvane/host_sw/api/summing_graph.h"

// Pipelines, most of them written and some random, from the texts of their
// programs to machine words that run on a simulated image processor.
namespace imx_internal {
namespace {

using korvane::InterpretedPipeline;
using testing::HasSubstr;

void ExpectRight(const std::vector<std::string>& programs,
                 const SummingGraph& summing,
                 const PipelineOptions& options = {},
                 const ExpectedPixel& expected = nullptr) {
  const PipelineResult result =
      CheckPipeline(programs, options, summing, expected);
  EXPECT_EQ(result.kind, PipelineResult::kRight) << result.text;
}

class CompiledPipelinesTest : public testing::TestWithParam<korvane::Chip> {};

// Where it is cut into stripes, the other stage needs more of it than the host.
TEST_P(CompiledPipelinesTest, MayReadWhatTheHostGetsToo) {
  ExpectRight({R"([copy]
!visa
input t0 <- __in[x][y][0];
output __out1[x][y][0] <- t0;
terminate;
)",
               R"([move]
!visa
input t0 <- __out1[x+-1][y][0];
output __out2[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()), {/*stripe_width=*/32});
}

// With the scale of the job, stripes begin at other columns than with the
// largest one.
TEST_P(CompiledPipelinesTest, MayZoomLessThanTheyCould) {
  ExpectRight({R"([zoom]
!visa
ldc.s st0 <- __zoom_5500, 0;
max.s st0 <- st0, 2048;
min.s st0 <- st0, 6144;
input t0 <- __in[(x*st0+16384)/4096][y][0];
output __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()),
              {/*stripe_width=*/32, /*repeats_edge=*/false,
               /*has_inner_borders=*/false, /*width=*/40, /*height=*/40,
               /*mixes_sizes=*/false, /*first=*/8});
}

// Stripes need the scale of the job, whatever sign the program gives it.
TEST_P(CompiledPipelinesTest, MayZoomByANumberWithoutASign) {
  ExpectRight({R"([zoom]
!visa
ldc st0 <- __zoom_3, 0;
max st0 <- st0, 2;
min st0 <- st0, 5;
input t0 <- __in[(x*st0+0)/2][y][0];
output __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()), {/*stripe_width=*/32});
}

// The window is higher than a sheet.
TEST_P(CompiledPipelinesTest, MayAddUpManyRows) {
  ExpectRight({R"([rows]
!visa
mov t0 <- 0;
loop st0 <- 0, 20, 1;
input t1 <- __in[x][y+st0][0];
add t0 <- t0, t1;
endloop;
output __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()));
}

// The second component of __a is only known to be of no use once nobody reads
// that of __b.
TEST_P(CompiledPipelinesTest, MayReadMoreThanTheyNeed) {
  ExpectRight({R"([a]
!visa
input t0 <- __in[x][y][0];
output __a[x][y][0] <- t0;
output __a[x][y][1] <- t0;
terminate;
)",
               R"([b]
!visa
input t0 <- __a[x][y][0];
input t1 <- __a[x][y][1];
output __b[x][y][0] <- t0;
output __b[x][y][1] <- t1;
terminate;
)",
               R"([c]
!visa
input t0 <- __a[x][y][0];
input t1 <- __b[x][y][1];
add t0 <- t0, t1;
output __c[x][y][0] <- t0;
terminate;
)",
               R"([d]
!visa
input t0 <- __c[x][y][0];
input t1 <- __b[x][y][1];
add t0 <- t0, t1;
output __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()));
}

// Merged, they read rows that they have written one step before.
TEST_P(CompiledPipelinesTest, MayBecomeOneStage) {
  ExpectRight({R"([copy]
!visa
.property __translator_option_stage_merge_strategy=2
input t0 <- __in[x][y][0];
output __mid[x][y][0] <- t0;
terminate;
)",
               R"([add]
!visa
input t0 <- __mid[x][y][0];
input t1 <- __mid[x][y+-1][0];
add t0 <- t0, t1;
output __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()));
}

// Then nothing of the image between them comes from the line buffer.
TEST_P(CompiledPipelinesTest, MayBecomeOneStageWithALoop) {
  ExpectRight({R"([copy]
!visa
.property __translator_option_stage_merge_strategy=1
input t0 <- __in[x][y][0];
output __mid[x][y][0] <- t0;
terminate;
)",
               R"([add]
!visa
mov t0 <- 0;
loop st0 <- 0, 1, 1;
input t1 <- __mid[x+st0][y][0];
add t0 <- t0, t1;
endloop;
output __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()));
}

// Both outputs wait in registers until all pixels of a block are there.
TEST_P(CompiledPipelinesTest, MayWorkOnBlocksOfPixels) {
  ExpectRight({R"([denoised]
!visa
.property __translator_option_automatic_super_pixel=1
input t0 <- __in[x][y][0];
input.s.b8 t1 <- __in2[x][y][0];
add t1 <- t1, 5;
output __out1[x][y][0] <- t0;
output __out2[x][y][0] <- t1;
terminate;
)"},
              SummingGraph(GetParam()));
}

// Each quarter of a sheet comes from elsewhere.
TEST_P(CompiledPipelinesTest, MayMoveSeveralTilesInEachStep) {
  std::string code = "mov t9 <- 0;\n";
  for (const char* tile : {"[x/8][y/8]", "[(x+8)/8][y/8]", "[x/8][(y+8)/8]",
                           "[(x+8)/8][(y+8)/8]"}) {
    code += absl::StrCat("input t0 <- __in2", tile, R"([0];
broadcast st0 <- t0, 0, 0, 1, 1;
and.s st1 <- st0, 7;
shr.s st2 <- st0, 3;
and.s st2 <- st2, 7;
input t1 <- __in[x+st1][y+st2][0];
mad t9 <- t9, 3, t1;
)");
  }
  ExpectRight({R"([moved]
!visa
.property __start_address_alignment_x=16
.property __start_address_alignment_y=16
.property __start_address_alignment_x_offset=0
.property __start_address_alignment_y_offset=0
)" + code + R"(output __out[x][y][0] <- t9;
terminate;
)"},
              SummingGraph(GetParam()), {},
              [](InterpretedPipeline* pipeline, int64_t x, int64_t y,
                 int64_t z) {
                int64_t sum = 0;
                for (const int64_t dy : {0, 8}) {
                  for (const int64_t dx : {0, 8}) {
                    const int64_t place = pipeline->At(
                        "__in2", x / 16 * 2 + dx / 8, y / 16 * 2 + dy / 8, z);
                    sum = 3 * sum + pipeline->At("__in", x + place % 8,
                                                 y + place / 8 % 8, z);
                  }
                }
                return sum % (1 << 16);
              });
}

// Each sheet begins with the next pixel of a block.
TEST_P(CompiledPipelinesTest, MayTakeOnePixelForEachStep) {
  ExpectRight(
      {R"([tiles]
!visa
input t0 <- __in[(x+6)/16][(y+41)/16][0];
broadcast t1 <- t0, 0, 0, 16, 16;
output __out[x][y][0] <- t1;
terminate;
)"},
      SummingGraph(GetParam()), {},
      [](InterpretedPipeline* pipeline, int64_t x, int64_t y, int64_t z) {
        return pipeline->At("__in", (x / 16 * 16 + 6) / 16,
                            (y / 16 * 16 + 41) / 16, z);
      });
}

// Its components go to three stages, one after the other, so that the compiler
// gives each a buffer of its own.
TEST_P(CompiledPipelinesTest, FindTheBorderOfEachComponent) {
  const SummingGraph summing(GetParam());
  for (const bool repeats_edge : {false, true}) {
    ExpectRight({R"([colours]
!visa
input t0 <- __in[x][y][0];
output __rgb[x][y][0] <- t0;
add t0 <- t0, 100;
output __rgb[x][y][1] <- t0;
add t0 <- t0, 100;
output __rgb[x][y][2] <- t0;
terminate;
)",
                 R"([red]
!visa
input t0 <- __rgb[x+-1][y][0];
output __red[x][y][0] <- t0;
terminate;
)",
                 R"([green]
!visa
input t0 <- __rgb[x+1][y+-2][1];
input t1 <- __red[x][y][0];
add t0 <- t0, t1;
output __green[x][y][0] <- t0;
terminate;
)",
                 R"([blue]
!visa
input t0 <- __rgb[x][y+3][2];
input t1 <- __green[x][y][0];
add t0 <- t0, t1;
output __out[x][y][0] <- t0;
terminate;
)"},
                summing, {0, repeats_edge, /*has_inner_borders=*/true});
  }
}

// Then each step begins anywhere in a block of scalar memory.
TEST_P(CompiledPipelinesTest, MaySpreadPixelsOverSmallSteps) {
  ExpectRight(
      {R"([pairs]
!visa
.property __translator_option_custom_stride_x=2
.property __translator_option_custom_stride_y=2
.property __start_address_alignment_x=2
.property __start_address_alignment_y=2
.property __start_address_alignment_x_offset=0
.property __start_address_alignment_y_offset=0
input t0 <- __in[x][y][0];
broadcast st0 <- t0, 0, 0, 1, 1;
output.s __out[x][y][0] <- st0;
terminate;
)"},
      SummingGraph(GetParam()), {},
      [](InterpretedPipeline* pipeline, int64_t x, int64_t y, int64_t z) {
        return pipeline->At("__in", x / 2 * 2, y / 2 * 2, z);
      });
}

// Too far away for the lanes: a transfer fetches the sheets one by one.
TEST_P(CompiledPipelinesTest, MayFetchPixelsFromFarAway) {
  ExpectRight(
      {R"([far]
!visa
.property __translator_option_enable_dma_gather=1
.property __start_address_alignment_x=16
.property __start_address_alignment_y=16
.property __start_address_alignment_x_offset=0
.property __start_address_alignment_y_offset=0
input t0 <- __in2[x/16][y/16][0];
broadcast st0 <- t0, 0, 0, 16, 16;
shr st1 <- st0, 5;
input t1 <- __in[x+st1][y][1];
output __far[x][y][0] <- t1;
terminate;
)",
       R"([near]
!visa
input t0 <- __far[x+-1][y+-1][0];
output __out[x][y][0] <- t0;
terminate;
)"},
      SummingGraph(GetParam()), {},
      [](InterpretedPipeline* pipeline, int64_t x, int64_t y, int64_t z) {
        // Transfers ignore the image's border.
        if (--x < 0 || --y < 0) return int64_t{0};
        x += pipeline->At("__in2", x / 16, y / 16, z) / 32;
        return x < 72 ? pipeline->At("__in", x, y, 1) : 0;
      });
}

TEST(DistantPixelsTest, ChangeNothingWhereNobodyReadsThem) {
  ExpectRight({R"([copy]
!visa
.property __translator_option_enable_dma_gather=1
input t0 <- __in[x][y][0];
slt p0 <- 1, 2;
add t0 <- t0, p0;
add t1 <- 3, 4, 5;
add t0 <- t0, t1;
output __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(korvane::kBorvell), {/*stripe_width=*/32});
}

// More than a line buffer has read pointers, so it shares them with the next.
TEST(ManyReadersTest, AllGetTheImage) {
  std::vector<std::string> programs = {R"([shared]
!visa
input t0 <- __in[x][y][0];
output __shared[x][y][0] <- t0;
terminate;
)"};
  for (int i = 0; i < 10; ++i) {
    programs.push_back(absl::StrCat(
        "[reader", i, "]\n!visa\n", "input t0 <- __shared[x+", i, "][y][0];\n",
        "output __out", i, "[x][y][0] <- t0;\n", "terminate;\n"));
  }
  ExpectRight(programs, SummingGraph(korvane::kMirlox));
  // Its driver knows no such pairs.
  EXPECT_EQ(
      CheckPipeline(programs, {}, SummingGraph(korvane::kLargePelmar)).kind,
      PipelineResult::kRefused);
}

TEST(HostImageTest, HasNoHalvesOfWhatAStageReadsWith32Bits) {
  const PipelineResult result =
      CheckPipeline({R"([a]
!visa
input t0 <- __in[x][y][0];
output __out0[x][y][0] <- t0;
output __out0[x][y][1] <- t0;
terminate;
)",
                     R"([b]
!visa
input.b32 t0 <- __out0[x][y][0];
output __out[x][y][0] <- t0;
terminate;
)"},
                    {}, SummingGraph(korvane::kTavik));
  EXPECT_EQ(result.kind, PipelineResult::kRefused);
  EXPECT_THAT(result.text, HasSubstr("(line 4). Stages share the most bits"));
}

// A few of those that korvane_check_pipelines writes.
class RandomPipelinesTest : public testing::TestWithParam<korvane::Chip> {
 protected:
  // Some may ask for more than the compiler can do.
  void Check(const korvane::RandomPipelineOptions& options, int max_refused) {
    const SummingGraph summing(GetParam());
    std::mt19937 random(GetParam());
    int num_refused = 0;
    for (int i = 0; i < 3 && !HasFailure(); ++i) {
      const std::vector<std::string> programs =
          korvane::MakeRandomPipeline(&random, options);
      SCOPED_TRACE(absl::StrJoin(programs, ""));
      const PipelineResult result =
          CheckPipeline(programs, {i == 0 ? 32 : 0, i == 1}, summing);
      if (result.kind == PipelineResult::kRefused) {
        EXPECT_LE(++num_refused, max_refused) << result.text;
      } else {
        EXPECT_EQ(result.kind, PipelineResult::kRight) << result.text;
      }
    }
  }
};

TEST_P(RandomPipelinesTest, GiveWhatTheirProgramsSay) {
  Check({}, /*max_refused=*/1);
}

// Not every program suits every option of the compiler.
TEST_P(RandomPipelinesTest, GiveThatWithOptionsOrAnError) {
  korvane::RandomPipelineOptions options;
  options.options_percent = 50;
  Check(options, /*max_refused=*/3);
}

INSTANTIATE_TEST_SUITE_P(Processors, RandomPipelinesTest,
                         testing::ValuesIn(kCheckedChips),
                         [](const auto& info) {
                           return NameOfChip(info.param);
                         });

// Each of nine stages reads another row, and one more adds up their images. On
// its own, none of them needs more than the input.
std::vector<std::string> ReadNineRowsInOneStage() {
  std::vector<std::string> stages;
  std::string sum = "mov t0 <- 0;\n";
  for (int row = 0; row < 9; ++row) {
    stages.push_back(
        absl::StrCat(".property __translator_option_stage_merge_strategy=2\n",
                     "input t0 <- __in[x][y+", row, "][0];\noutput __a", row,
                     "[x][y][0] <- t0;\n"));
    absl::StrAppend(&sum, "input t1 <- __a", row, "[x][y+-", row,
                    "][0];\nadd t0 <- t0, t1;\n");
  }
  stages.push_back(sum + "output __out[x][y][0] <- t0;\n");
  return stages;
}

// A window of 7 x 5 pixels around a place such as "x*2+st1][y*2+st0".
std::string ReadWideWindow(const std::string& place) {
  return absl::StrCat(
      "mov.b32 t0 <- 0;\nloop.s st0 <- -2, 3, 1;\nloop.s st1 <- -3, 4, 1;\n"
      "input.b32 t1 <- __in[",
      place,
      "][0];\nmad.b32 t0 <- t0, 3, t1;\nendloop;\nendloop;\n"
      "output.b32 __out[x][y][0] <- t0;\n");
}

struct Written {
  const char* name;
  std::vector<std::string> stages;  // What they do, without their frame.
};

class WrittenProgramsTest
    : public testing::TestWithParam<std::tuple<korvane::Chip, Written>> {};

TEST_P(WrittenProgramsTest, GiveTheirPicture) {
  const auto& [chip, written] = GetParam();
  std::vector<std::string> programs;
  for (const std::string& stage : written.stages) {
    programs.push_back(absl::StrCat("[s", programs.size(), "]\n!visa\n", stage,
                                    "terminate;\n"));
  }
  ExpectRight(programs, SummingGraph(chip));
}

std::vector<Written> GetWrittenPrograms() {
  return {
      {"ImageThatARoundChooses",
       {".property __translator_option_optimize_select_tree=1\nmov t3 <- 0;\n"
        "loop st0 <- 0, 3, 1;\ninput t0 <- __in[x][y][0];\n"
        "input t1 <- __in2[x][y][0];\nslt sp0 <- st0, 1;\n"
        "sel t2 <- sp0, t1, t0;\nmad t3 <- t3, 3, t2;\nendloop;\n"
        "output __out[x][y][0] <- t3;\n"}},
      {"ImageOf32BitsThatAParameterChooses",
       {".property __translator_option_optimize_select_tree=1\n"
        ".set __gain=0 null[-1]\nmov st0 <- __gain;\nslt sp0 <- st0, 9;\n"
        "input.b32 t0 <- __in[x][y][0];\ninput.b32 t1 <- __in2[x][y][0];\n"
        "sel.b32 t2 <- sp0, t1, t0;\noutput.b32 __out[x][y][0] <- t2;\n"}},
      {"ConditionThatFollowsFromAnother",
       {"input t0 <- __in[x][y][0];\nseq p0 <- t0, t0;\npnot p0 <- p0;\n"
        "sel t1 <- p0, t0, 9;\nslt p1 <- t1, 5;\nsel t2 <- p1, t0, x;\n"
        "add t0 <- t2, t0;\noutput __out[x][y][0] <- t0;\n"}},
      {"MemoryOf100Words",
       {"input t0 <- __in[x][y][0];\nloop st0 <- 0, 100, 1;\n"
        "add t1 <- t0, st0;\nstore __memory, st0 <- t1;\nendloop;\n"
        "mov t2 <- 0;\nloop st0 <- 0, 100, 1;\nload t1 <- __memory, st0;\n"
        "mad t2 <- t2, 3, t1;\nendloop;\noutput __out[x][y][0] <- t2;\n"}},
      {"SumsOf80Cells",
       {".property __translator_option_reduction_input_width=1280\n"
        "input t0 <- __in[x][y][0];\naadd __out[x/16][y/32][0] <- t0;\n"}},
      {"OffsetFromBytesWithASign",
       {"input.s.b8 t0 <- __in[x][y][0];\noutput.s.b8 __mid[x][y][0] <- t0;\n",
        "input.b8 t0 <- __mid[x][y][0];\nmax.s t1 <- t0, -1;\n"
        "min.s t1 <- t1, 1;\ninput.b8 t0 <- __mid[x+t1][y][0];\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"WindowAtHalfScale",
       {"mov t0 <- 0;\n"
        "loop.s st0 <- -1, 2, 1;\n"
        "input t1 <- __in[x+-1][(y+st0)/2][0];\nadd t0 <- t0, t1;\n"
        "input t1 <- __in[x][(y+st0)/2][0];\nadd t0 <- t0, t1;\n"
        "input t1 <- __in[x+1][(y+st0)/2][0];\nadd t0 <- t0, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"WindowAtHalfScaleWithSums",
       {"mov t0 <- 0;\nloop.s st0 <- -1, 2, 1;\n"
        "input t1 <- __in[x+-1][(y+st0)/2][0];\nadd t0 <- t0, t1;\n"
        "input t1 <- __in[x+1][(y+st0)/2][0];\nadd t0 <- t0, t1;\n"
        "endloop;\naadd __out[x/8][y/2][0] <- t0;\n"}},
      {"SubsampledWindow",
       {".property __translator_option_subsample_rate=4\nmov t0 <- 0;\n"
        "loop.s st0 <- -1, 2, 1;\n"
        "input t1 <- __in[x+-1][y+st0][0];\nadd t0 <- t0, t1;\n"
        "input t1 <- __in2[x+1][y+st0][0];\nmad t0 <- t0, 3, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"RegisterOfTheLastRound",
       {"input t0 <- __in[x][y][0];\nloop.s st0 <- 0, 3, 1;\n"
        "sne sp0 <- st0, 0;\nif <- sp0;\nadd t0 <- t0, t5;\nendif;\n"
        "shr t5 <- t0, 1;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"SumThatItsLaterBranchBegins",
       {"loop st0 <- 0, 3, 1;\ninput t1 <- __in[x+st0][y][0];\n"
        "seq sp0 <- st0, 0;\npnot sp1 <- sp0;\nif <- sp1;\n"
        "add t0 <- t0, t1;\nendif;\nif <- sp0;\nmov t0 <- t1;\nendif;\n"
        "endloop;\ndiv t0 <- t0, 3;\noutput __out[x][y][0] <- t0;\n"}},
      {"BesideSharedElements",
       {"input t0 <- __in[x/8][y][0];\noutput __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x+-1][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"PixelsThatShareAnElement",
       {"input t0 <- __in[x+1][y][0];\noutput __mid[x/4][y/2][0] <- t0;\n",
        "input t0 <- __mid[x/4][y/2][0];\noutput __out[x/32][y][0] <- t0;\n"}},
      {"EverySecondRoundWritesTwo",
       {"input t0 <- __in[x][y][0];\nloop st0 <- 0, 4, 2;\n"
        "output __out[x*4+st0][y][0] <- t0;\nadd st1 <- st0, 1;\n"
        "output __out[x*4+st1][y][0] <- x;\nendloop;\n"}},
      {"ElementsOfManyRows",
       {"input t0 <- __in[x][y+-1][0];\ninput t1 <- __in[x][y+1][0];\n"
        "avg t0 <- t0, t1;\noutput __out[x][y/8][0] <- t0;\n"}},
      {"MergedElementsOfManyRows",
       {".property __translator_option_stage_merge_strategy=1\n"
        "input t0 <- __in[x][y+-1][0];\noutput __mid[x/8][y/8][0] <- t0;\n",
        "input t0 <- __mid[x/8][y/8][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"SharedElementsFurtherOn",
       {"input t0 <- __in[x][y][0];\noutput __out[(x+1)/2][y][0] <- t0;\n"}},
      {"Third",
       {"input t0 <- __in[x/3][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"Fifth",
       {"input t0 <- __in[x/5][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"Sixth",
       {"input t0 <- __in[x/6][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"Seventh",
       {"input t0 <- __in[x/7][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"NeighbouringThirdsInLoop",
       {"mov t0 <- 0;\nloop.s st0 <- -1, 2, 1;\n"
        "input t1 <- __in[(x+-1)/3][y+st0][0];\nmad t0 <- t0, 3, t1;\n"
        "input t1 <- __in[x/3][y+st0][0];\nmad t0 <- t0, 3, t1;\n"
        "input t1 <- __in[(x+1)/3][y+st0][0];\nmad t0 <- t0, 3, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"LargeCells",
       {"input t0 <- __in[(x+5)/48][y/64][0];\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"FractionInLoop",
       {"mov t0 <- 0;\nloop st0 <- 0, 3, 1;\n"
        "input t1 <- __in[x][(y*6144+st0)/4096][0];\nadd t0 <- t0, t1;\n"
        "input t1 <- __in[x+1][(y*6144+st0)/4096][0];\nadd t0 <- t0, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"ThreeHalves",
       {"input t0 <- __in[(x*3+-1)/2][(y*3+0)/2][0];\n"
        "input t1 <- __in[(x*3+4)/2][(y*3+-5)/2][0];\nadd t0 <- t0, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"TwoThirdsInLoop",
       {"mov t0 <- 0;\nloop.s st0 <- -2, 3, 1;\n"
        "input t1 <- __in[(x*2+st0)/3][y][0];\nadd t0 <- t0, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"TwoColumnsAtFractionsInLoops",
       {"mov.b32 t0 <- 0;\nloop.s st0 <- -4, 5, 1;\n"
        "input.b32 t1 <- __in[(x*6144+-1)/4096][(y*6144+st0)/4096][0];\n"
        "add.b32 t0 <- t0, t1;\n"
        "input.b32 t1 <- __in[(x*6144+1)/4096][(y*6144+st0)/4096][0];\n"
        "mad.b32 t0 <- t0, 3, t1;\nendloop;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"FractionBesideThirds",
       {"input t0 <- __in[(x*6144+0)/4096][(y+1)/3][0];\n"
        "input t1 <- __in[(x*6144+0)/4096][(y+-3)/3][0];\nadd t0 <- t0, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"DistantRowsAtDoubleScale",
       {"input t0 <- __in[x*2][y*2+10][0];\n"
        "input t1 <- __in[x*2][y*2+-1][0];\nadd t0 <- t0, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"EveryThirdColumn",
       {"input t0 <- __in[x*3][y+-1][0];\ninput t1 <- __in[x*3+2][y+4][0];\n"
        "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      // With transfers that run ahead, neither of these two fits into memory.
      {"WindowOf32BitsAtTripleScale",
       {"mov.b32 t0 <- 3;\nloop.s st0 <- -1, 2, 1;\n"
        "input.b32 t1 <- __in[x*3+-1][y*3+st0][0];\nadd.b32 t0 <- t1, t0;\n"
        "input.b32 t1 <- __in[x*3][y*3+st0][0];\nadd.b32 t0 <- t1, t0;\n"
        "input.b32 t1 <- __in[x*3+1][y*3+st0][0];\nadd.b32 t0 <- t1, t0;\n"
        "endloop;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"MeanOf64WideElements",
       {"mov.b32 t0 <- 0;\nloop st0 <- 0, 8, 1;\nloop st1 <- 0, 8, 1;\n"
        "input.b32 t1 <- __in[x*8+st0][y*8+st1][0];\nadd.b32 t0 <- t0, t1;\n"
        "endloop;\nendloop;\nshr.b32 t0 <- t0, 6;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"LargeWindowBeside32Bits",
       {"input.b32 t0 <- __in[x*3][y+2][0];\nmov t1 <- 8;\n"
        "loop.s st0 <- -4, 5, 1;\nloop.s st1 <- -3, 4, 1;\n"
        "input t2 <- __in2[x+st1][y*2+st0][0];\nmax t1 <- t1, t2;\n"
        "endloop;\nendloop;\nadd.b32 t0 <- t0, t1;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      // Each half of the pixels takes half of the memory while lanes look for
      // theirs.
      {"TwoColumnsOf32BitsAtLargeSteps",
       {"input.b32 t0 <- __in[x*3+2][(y*2+0)/3][0];\n"
        "input.b32 t1 <- __in[x*3+4][(y*2+0)/3][0];\n"
        "mad.b32 t0 <- t0, 3, t1;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"ManyOffsetsAtHalfScale",
       {"mov t0 <- 0;\nloop st0 <- 0, 20, 1;\n"
        "input t1 <- __in[x*2+st0][y][0];\nadd t0 <- t0, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"WideWindowAtDoubleScale", {ReadWideWindow("x*2+st1][y*2+st0")}},
      {"WideWindowAtDoubleScaleAlongY", {ReadWideWindow("x+st1][y*2+st0")}},
      {"WideWindowOfSharedElements", {ReadWideWindow("x*2+st1][(y+st0)/2")}},
      {"WideWindowAtFractions",
       {ReadWideWindow("(x*6144+st1)/4096][(y*2+st0)/3")}},
      {"WideWindowAtAFractionAlongY", {ReadWideWindow("x+st1][(y*3+st0)/2")}},
      {"PlaceThatAParameterChooses",
       {".set __near=0 null[-1]\nand st0 <- __near, 63;\n"
        "input t0 <- __in[x+st0][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"OffsetsWithoutASign",
       {"mov t0 <- 0;\nloop st0 <- 0, 3, 1;\nsub st1 <- st0, 1;\n"
        "mul st2 <- st1, 2;\nmov st3 <- st1;\n"
        "input t1 <- __in[x+st1][y+st3][0];\nmad t0 <- t0, 3, t1;\n"
        "slt sp0 <- st0, 2;\nif <- sp0;\ninput t1 <- __in[x+st2][y][0];\n"
        "mad t0 <- t0, 3, t1;\nendif;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetsDividedByOne",
       {".set __scale=1\nmov t0 <- 0;\nloop st0 <- -1, 2, 1;\n"
        "div st1 <- st0, __scale;\ninput t1 <- __in[x][y+st1][0];\n"
        "mad t0 <- t0, 3, t1;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"OffsetsThatAreNumbersOf32BitsToo",
       {"mov.b32 t0 <- 0;\nloop st0 <- 0, 3, 1;\nadd st1 <- st0, -1;\n"
        "input t1 <- __in[x+st1][y][0];\nadd.b32 t0 <- t0, t1;\n"
        "add.b32 t0 <- t0, st1;\nendloop;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"OffsetOfABranch",
       {"mov t0 <- 0;\nloop st0 <- 0, 3, 1;\nmov st1 <- -2;\n"
        "slt sp0 <- st0, 2;\nif <- sp0;\nmov st1 <- st0;\nendif;\n"
        "sel st2 <- sp0, 1, -1;\ninput t1 <- __in[x+st1][y+st2][0];\n"
        "mad t0 <- t0, 3, t1;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"DistancesAsOffsets",
       {"mov t0 <- 0;\nloop st0 <- 0, 5, 1;\nsub st1 <- st0, 2;\n"
        "abs st2 <- st1;\nmax.s st3 <- st1, 0;\n"
        "input t1 <- __in[x+st2][y+st3][0];\nmad t0 <- t0, 3, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"OffsetsFromALimitedParameter",
       {".set __near=0 null[-1]\nmin st0 <- __near, 8;\nsub st0 <- st0, 4;\n"
        "input t0 <- __in[x+st0][y][0];\nadd st0 <- st0, 1;\n"
        "input t1 <- __in[x+st0][y][0];\nsub t0 <- t0, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetFromANumberOf32Bits",
       {".set __late_40000=0 null[-1]\nadd.b32 st0 <- __late_40000, 5;\n"
        "max.s st1 <- st0, -4;\nmin.s st1 <- st1, 4;\n"
        "input t0 <- __in[x+st1][y][0];\nadd.b32 t0 <- t0, st0;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"LargeOffsetFromBytes",
       {".set __late_2=0 null[-1]\nand st0 <- __late_2, 3;\n"
        "add.b8 st0 <- st0, 200;\ninput t0 <- __in[x+st0][y][0];\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetsThatLanesCompute",
       {"input t0 <- __in[x][y][0];\nand t1 <- t0, 3;\nsub t1 <- t1, 1;\n"
        "sub t2 <- 0, t1;\ninput t0 <- __in2[x+t1][y+t2][0];\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetsFromBytesThatAreSmallAnyway",
       {"input t0 <- __in[x][y][0];\nand t0 <- t0, 1;\n"
        "output.b8 __mid[x][y][0] <- t0;\n",
        "input.b8 t0 <- __mid[x][y][0];\nmin t0 <- t0, 3;\n"
        "input t0 <- __in[x+t0][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"OffsetsFromBytes",
       {"input.b8 t0 <- __in[x][y][0];\nsub.s t1 <- t0, 128;\n"
        "max.s t1 <- t1, -2;\nmin.s t1 <- t1, 2;\n"
        "input t0 <- __in2[x+t1][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"ComponentsThatLanesChoose",
       {"input t0 <- __in[x][y][0];\nand t1 <- t0, 3;\n"
        "input t2 <- __in2[x][y][t1];\ninput t3 <- __in3[x*2+1][y*2][t1];\n"
        "mad t2 <- t2, 3, t3;\noutput __out[x][y][0] <- t2;\n"}},
      {"SumsOfMoreThanTwo",
       {"input t0 <- __in[x][y][0];\ninput t1 <- __in[x+1][y][0];\n"
        "loop st0 <- 0, 3, 1;\nadd st1 <- st0, 3, 4, st0;\n"
        "add t0 <- t0, st1, t1;\nendloop;\nmax t2 <- t0, t1, 500, 70;\n"
        "min.s t3 <- t0, 7, -3, t1;\nadd t4 <- 3, 4, 5;\n"
        "add.b32 t5 <- t2, t3, 70000, t4;\noutput.b32 __out[x][y][0] <- "
        "t5;\n"}},
      {"BarrierForAnImage",
       {"input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n"
        "membar <- __out;\nadd t0 <- t0, 1;\noutput __out[x][y][1] <- t0;\n"}},
      {"OptionForAnImageOfOthers",
       {".property __translator_option_fb_extra_rows=\"__mid:4\"\n"
        "input t0 <- __in[x][y][0];\noutput __first[x][y][0] <- t0;\n",
        "input t0 <- __first[x][y][0];\noutput __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x][y+1][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"ElementsFromSeveralBlocks",
       {"input t0 <- __in[x][y][0];\noutput __out[x*2][y][0] <- t0;\n"
        "loop st0 <- 0, 3, 1;\nadd t0 <- t0, st0;\n"
        "output __out[x*2+1][y][0] <- t0;\nendloop;\n"}},
      {"ElementsThatALoopChooses",
       {"loop st0 <- 0, 2, 1;\ninput t0 <- __in[x+st0][y][0];\n"
        "output __out[x][y*2+st0][0] <- t0;\nendloop;\n"}},
      {"PixelsWrittenTwice",
       {"input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n"
        "loop st0 <- 0, 3, 1;\nadd t0 <- t0, st0;\n"
        "output __out[x][y][0] <- t0;\nendloop;\n"}},
      {"ElementsOfTwoWidths",
       {"input t0 <- __in[x][y][0];\nadd.b32 t1 <- t0, 70000;\n"
        "output.b32 __mid[x][y][0] <- t1;\noutput __mid[x][y][1] <- t0;\n",
        "input t0 <- __mid[x][y][0];\ninput t1 <- __mid[x+1][y][1];\n"
        "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"NineRowsInOneStage", ReadNineRowsInOneStage()},
      {"OwnImageBesideTheWrittenPart",
       {".property __translator_option_stage_merge_strategy=2\n"
        "input t0 <- __in[x][y][0];\noutput __a[x][y][0] <- t0;\n",
        "input t0 <- __a[x+8][y][0];\noutput __b[x][y][0] <- t0;\n",
        "input t0 <- __b[x+6][y][0];\ninput t1 <- __a[x+-1][y][0];\n"
        "sub t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"SumsBesideTheNextStage",
       {".property __translator_option_stage_merge_strategy=2\n"
        "input t0 <- __in[x][y][0];\naadd.b32 __out1[x/8][y/8][0] <- t0;\n"
        "output __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x][y+4][0];\noutput __out2[x][y][0] <- t0;\n"}},
      {"ChoicesForTheNextStage",
       {".property __translator_option_stage_merge_strategy=2\n"
        ".set __near=0 null[-1]\noutput __mid[x][y][0] <- x;\n"
        "and st1 <- __near, 7;\nslt sp0 <- st1, 6;\nif <- sp0;\n"
        "output __mid[x][y][0] <- y;\nendif;\n",
        "input t0 <- __mid[x][y][0];\ninput t1 <- __mid[x+1][y][0];\n"
        "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"StagesWithOtherOptions",
       {".property __translator_option_stage_merge_strategy=2\n"
        "input t0 <- __in[x][y][0];\noutput __mid[x][y][0] <- t0;\n",
        ".property __translator_option_stage_merge_strategy=1\n"
        "input t0 <- __mid[x][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"RegionsByHand",
       {".buffer_image_region __in 0 71 0 39\n"
        ".buffer_image_region __out 0 71 0 39\n"
        "input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"SumsForTheNextStage",
       {".property __translator_option_stage_merge_strategy=2\n"
        "input t0 <- __in[x][y][0];\naadd.b32 __sums[x/8][y/8][0] <- t0;\n",
        "input.b32 t0 <- __sums[x/8][y/8][0];\nshr.b32 t0 <- t0, 6;\n"
        "input t1 <- __in[x][y][0];\nsub t0 <- t1, t0;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"Histogram",
       {"input t0 <- __in[x][y][0];\nand t1 <- t0, 60;\n"
        "aadd.b32 __out[x/16][y/16][t1] <- 1;\n"
        "aadd.b32 __out[x/16][y/16][0] <- t0;\n"}},
      {"HistogramsOfSmallCells",
       {"input t0 <- __in[x][y][0];\nand t1 <- t0, 10;\n"
        "aadd __out[x/4][y/8][t1] <- t0;\n"}},
      // Other cells ask for more steps than the image's width.
      {"HistogramsOfLargeCells",
       {".property __translator_option_reduction_input_width=72\n"
        "input t0 <- __in[x][y][0];\nand t1 <- t0, 25;\n"
        "aadd.b32 __out1[x/48][y/32][t1] <- t0;\n"
        "aadd.b32 __out2[x/16][y/48][1] <- t0;\n"}},
      {"HistogramOfNeighboursInABranch",
       {".set __near=0 null[-1]\nslt sp0 <- __near, 9;\nif <- sp0;\n"
        "loop.s st0 <- -1, 2, 1;\ninput t0 <- __in[x][y+st0][0];\n"
        "and t1 <- t0, 7;\naadd __out[x/16][y/16][t1] <- 1;\n"
        "endloop;\nendif;\n"}},
      {"HistogramForTheNextStage",
       {"input t0 <- __in[x][y][0];\nand t1 <- t0, 3;\n"
        "aadd __counts[x/16][y/16][t1] <- 1;\n",
        "input t0 <- __in[x][y][0];\ninput t1 <- __counts[x/16][y/16][2];\n"
        "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"LargeSumsThatTheNextStageReadsWith32Bits",
       {"input t0 <- __in[x][y][0];\naadd __sums[x/16][y/16][0] <- t0;\n",
        "input.b32 t0 <- __sums[x/16][y/16][0];\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"TriangleWithALateRadius",
       {".set __late_2=0 null[-1]\nmin st5 <- __late_2, 3;\n"
        "sub st6 <- 0, st5;\nadd st7 <- st5, 1;\nmov t0 <- 0;\n"
        "loop.s st0 <- st6, st7, 1;\nloop.s st1 <- st0, st7, 1;\n"
        "input t1 <- __in[x+st0][y+st1][0];\nmad t0 <- t0, 3, t1;\n"
        "endloop;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"ImageEqualizedByItsHistogram",
       {"input t0 <- __in[x][y][0];\nand t0 <- t0, 15;\nslt p0 <- x, 72;\n"
        "slt p1 <- y, 40;\npand p0 <- p0, p1;\nsel t1 <- p0, 1, 0;\n"
        "aadd __bins[x/256][y/256][t0] <- t1;\n",
        "input t0 <- __in[x][y][0];\nand t0 <- t0, 15;\nmov t1 <- 0;\n"
        "loop st0 <- 0, 16, 1;\ninput t2 <- __bins[x/256][y/256][st0];\n"
        "sle p0 <- st0, t0;\nsel t2 <- p0, t2, 0;\nadd t1 <- t1, t2;\n"
        "endloop;\noutput __out[x][y][0] <- t1;\n"}},
      {"HistogramBesideAnImageForAWindow",
       {"input t0 <- __in[x][y][0];\nslt p0 <- x, 72;\nslt p1 <- y, 40;\n"
        "pand p0 <- p0, p1;\nand t1 <- t0, 15;\n"
        "aadd __bins[x/256][y/256][t1] <- p0;\nadd t0 <- t0, x;\n"
        "output __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x+-3][y+-2][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"SumsOfStripsBesideThatOfTheWholeImage",
       {"input t0 <- __in[x][y][0];\nslt p0 <- x, 72;\nslt p1 <- y, 40;\n"
        "pand p0 <- p0, p1;\nsel t0 <- p0, t0, 0;\n"
        "aadd.b32 __strips[x/1024][y/16][0] <- t0;\n"
        "aadd.b32 __all[x/256][y/256][0] <- t0;\n",
        "input.b32 t0 <- __strips[x/1024][y/16][0];\n"
        "input t1 <- __in[x][y][0];\nadd.b32 t0 <- t0, t1;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"HistogramOfAnImageWithFewerValuesThanBins",
       {"input t0 <- __in[x][y][0];\nand t0 <- t0, 3;\n"
        "output __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x][y][0];\nand t0 <- t0, 15;\n"
        "aadd __bins[x/80][y/48][t0] <- 1;\n"}},
      {"HistogramOfDistantPixels",
       {"input t0 <- __in[x+-9][y][0];\ninput t1 <- __in[x+9][y][0];\n"
        "absd t0 <- t0, t1;\nand t0 <- t0, 15;\nslt p0 <- x, 72;\n"
        "slt p1 <- y, 40;\npand p0 <- p0, p1;\n"
        "aadd __bins[x/256][y/256][t0] <- p0;\n"}},
      // The addresses of their bins must not change in the halo.
      {"HistogramsOfSignedNumbers",
       {"input t0 <- __in[x][y][0];\nmin t1 <- t0, 11;\nsub.s t2 <- t1, 6;\n"
        "aadd.s __out1[x/4][y/16][t1] <- t2;\nand t3 <- t0, 31;\n"
        "sub.s t4 <- t3, 128;\naadd.s __out2[x/80][y/48][t3] <- t4;\n"}},
      {"ManyBinsForTheNextStage",
       {"input t0 <- __in[x][y][0];\nmin t1 <- t0, 79;\nand t2 <- t0, 127;\n"
        "aadd __few[x/16][y/16][t1] <- 1;\naadd __all[x/16][y/16][t2] <- 1;\n",
        "input t0 <- __few[x/16][y/16][79];\n"
        "input t1 <- __all[x/16][y/16][3];\nmad t0 <- t0, 3, t1;\n"
        "input t1 <- __all[x/16][y/16][127];\nmad t0 <- t0, 3, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"HistogramsBesideAnImage",
       {"input t0 <- __in[x][y][0];\nand t1 <- t0, 30;\nsub.s t2 <- t1, 8;\n"
        "aadd.s.b32 __out1[x/16][y/16][t1] <- t2;\nshr t1 <- t0, 7;\n"
        "and t1 <- t1, 7;\naadd __out2[x/48][y/48][t1] <- 5;\n"
        "output __out3[x][y][0] <- t0;\n"}},
      {"SignedBytesForWiderReaders",
       {"sub.s t0 <- x, 100;\noutput.s.b8 __mid[x][y][0] <- t0;\n"
        "output.s.b8 __out1[x][y][0] <- t0;\n",
        "input.s t0 <- __mid[x][y][0];\ninput.s t1 <- __out1[x][y][0];\n"
        "output.s __out2[x][y][0] <- t0;\noutput.s __out3[x][y][0] <- t1;\n"}},
      {"ImagesOf32Bits",
       {"input.b32 t0 <- __in[x][y][0];\ninput.b32 t1 <- __in[x][y][1];\n"
        "add.b32 t0 <- t0, t1;\noutput.b32 __out[x][y][0] <- t0;\n"
        "output.b32 __out[x][y][1] <- t1;\n"}},
      {"BordersOf32Bits",
       {"mov.b32 t0 <- 0;\nloop.s st0 <- -1, 2, 1;\n"
        "input.b32 t1 <- __in[x+-1][y+st0][0];\nadd.b32 t0 <- t0, t1;\n"
        "input.b32 t1 <- __in[x+1][y+st0][0];\nadd.b32 t0 <- t0, t1;\n"
        "endloop;\ninput.b32 t1 <- __in2[(x+-3)/2][(y*3+-4)/2][0];\n"
        "add.b32 t0 <- t0, t1;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"BordersOf32BitsAtFractionsInLoops",
       {"mov.b32 t0 <- 0;\nloop.s st0 <- -4, 5, 1;\n"
        "input.b32 t1 <- __in[x][(y*3072+st0)/4096][0];\n"
        "mad.b32 t0 <- t0, 2, t1;\nendloop;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"FirstHalvesOf32Bits",
       {"input.b32 t0 <- __in[x][y][0];\nshr.b32 t0 <- t0, 8;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"PartsOfConstants",
       {".external_type __k UINT 16\nldc st0 <- __k, 0;\n"
        "input t0 <- __in[x][y][0];\nadd t0 <- t0, st0;\n"
        "output __mid[x][y][0] <- t0;\n",
        ".external_type __k UINT 16\nldc st0 <- __k, 3;\n"
        "input t0 <- __mid[x][y][0];\nadd t0 <- t0, st0;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"PartsOfATable",
       {".external_type __lut UINT 16\ninput t0 <- __in[x][y][0];\n"
        "and t1 <- t0, 15;\nlut t1 <- __lut, t1;\nadd t0 <- t0, t1;\n"
        "output __mid[x][y][0] <- t0;\n",
        ".external_type __lut UINT 16\ninput t0 <- __mid[x][y][0];\n"
        "and t1 <- t0, 255;\nlut t1 <- __lut, t1;\n"
        "output __out[x][y][0] <- t1;\n"}},
      {"WideWindowAtHalfTheHeight",
       {"mov t0 <- 0;\nloop.s st0 <- -9, 10, 1;\n"
        "input t1 <- __in[x+st0][y*2][0];\nadd t0 <- t0, t1;\n"
        "input t1 <- __in[x+st0][y*2+1][0];\nadd t0 <- t0, t1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"LoopOverNeighboursAtTheEndOfASheet",
       {"input t0 <- __in[x+-20][y][0];\nloop.s st0 <- -6, 4, 5;\n"
        "input t1 <- __in[x+st0][y][0];\nmad t0 <- t0, 3, t1;\n"
        "add.s st1 <- st0, 3;\ninput t1 <- __in[x+st1][y][0];\n"
        "mad t0 <- t0, 3, t1;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"EachThirdRowAndOneFarAbove",
       {"mov t0 <- 0;\nloop.s st0 <- -10, 10, 3;\n"
        "input t1 <- __in[x][y+st0][0];\nmad t0 <- t0, 3, t1;\nendloop;\n"
        "input t1 <- __in[x][y+-23][0];\nadd t0 <- t0, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"TwoHighColumnsOf32Bits",
       {"mov.b32 t0 <- 0;\nloop.s st0 <- -9, 10, 1;\n"
        "input.b32 t1 <- __in[x+-1][y+st0][0];\nadd.b32 t0 <- t0, t1;\n"
        "input.b32 t1 <- __in[x+1][y+st0][0];\nadd.b32 t0 <- t0, t1;\n"
        "endloop;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"TablesOfSignedBytes",
       {".external_type __curve INT 8\n.external_type __taps INT 8\n"
        "input t0 <- __in[x][y][0];\nand t1 <- t0, 15;\n"
        "lut.s t1 <- __curve, t1;\nldc.s st0 <- __taps, 7;\n"
        "mad.s.b32 t0 <- t0, st0, t1;\noutput.s.b32 __out[x][y][0] <- t0;\n"}},
      {"TablesReadWithOtherBitsThanTheyHave",
       {".external_type __curve UINT 16\n.external_type __sum INT 32\n"
        "input t0 <- __in[x][y][0];\nand t1 <- t0, 63;\n"
        "lut.b8 t2 <- __curve, t1;\nlut.b32 t1 <- __curve, t1;\n"
        "ldc st0 <- __sum, 3;\nmad.b32 t0 <- t0, 3, t1;\n"
        "mad.b32 t0 <- t0, 3, t2;\nadd.b32 t0 <- t0, st0;\n"
        "ldc st1 <- __taps, 3;\nldc.s.b32 st2 <- __taps, 4;\n"
        "mad.b32 t0 <- t0, 3, st1;\nadd.b32 t0 <- t0, st2;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"TablesOf32Bits",
       {".external_type __k UINT 32\nldc.b32 st0 <- __k, 2;\n"
        "input.b32 t0 <- __in[x][y][0];\nadd.b32 t0 <- t0, st0;\n"
        "output.b32 __mid[x][y][0] <- t0;\n",
        ".external_type __k UINT 32\nldc.b32 st0 <- __k, 5;\n"
        "input.b32 t0 <- __mid[x][y][0];\nadd.b32 t0 <- t0, st0;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"UnneededHostImage",
       {"input t0 <- __in[x][y][0];\ninput t1 <- __in2[x][y][0];\n"
        "mul t1 <- t1, 0;\nadd t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"UnneededStages",
       {"input t0 <- __in2[x][y][0];\noutput __a[x][y][0] <- t0;\n",
        "input t0 <- __a[x][y+1][0];\noutput __b[x][y][0] <- t0;\n",
        "input t0 <- __in[x][y][0];\ninput t1 <- __b[x][y][0];\n"
        "mul t1 <- t1, 0;\nadd t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"UnneededTables",
       {".external_type __lut UINT 16\n.external_type __k UINT 16\n"
        "input t0 <- __in[x][y][0];\nlut t1 <- __lut, 3;\nmul t1 <- t1, 0;\n"
        "ldc st0 <- __k, 3;\nmul st0 <- st0, 0;\nadd t0 <- t0, t1;\n"
        "add t0 <- t0, st0;\noutput __out[x][y][0] <- t0;\n"}},
      {"TablesOfUnneededStages",
       {".external_type __lut UINT 16\ninput t0 <- __in[x][y][0];\n"
        "and t0 <- t0, 15;\nlut t0 <- __lut, t0;\n"
        "output __unread[x][y][0] <- t0;\n",
        "input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"TablesOfUnneededPartsOfAStage",
       {".property __translator_option_stage_merge_strategy=2\n"
        ".external_type __lut UINT 16\ninput t0 <- __in[x][y][0];\n"
        "and t0 <- t0, 15;\nlut t0 <- __lut, t0;\n"
        "output __unread[x][y][0] <- t0;\n",
        "input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"UnneededImagesOfCopies",
       {".property __translator_option_clone_pipeline=2\n"
        "input t0 <- __in[x][y][0];\noutput __a[x][y][0] <- t0;\n"
        "output __b[x][y][0] <- t0;\n",
        "input t0 <- __a[x][y][0];\ninput t1 <- __b[x][y+2][0];\n"
        "mul t1 <- t1, 0;\nadd t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"UnreadImages",
       {"input t0 <- __in2[x][y][0];\noutput __a[x][y][0] <- t0;\n",
        "input t0 <- __a[x][y+1][0];\noutput __unread[x][y][0] <- t0;\n",
        "input t0 <- __in[x][y][0];\ninput t1 <- __in3[x][y][0];\n"
        "output __out[x][y][0] <- t0;\noutput __unread2[x][y][0] <- t1;\n"}},
      {"UnreadImagesThatStay",
       {".property __translator_option_prune_pipeline=0\n"
        ".property __translator_option_optimize_communication=0\n"
        "input t0 <- __in2[x][y][0];\noutput __a[x][y][0] <- t0;\n",
        "input t0 <- __a[x][y+1][0];\noutput __unread[x][y][0] <- t0;\n",
        "input t0 <- __in[x][y][0];\ninput t1 <- __a[x][y][0];\n"
        "output __out[x][y][0] <- t0;\noutput __unread2[x][y][0] <- t1;\n"}},
      {"PlacesThatLanesChoose",
       {"and t1 <- y, 1;\ninput t2 <- __in[(x*3072+0)/4096][y+t1][0];\n"
        "input t3 <- __in[(x*3072+t1)/4096][y+t1][0];\nadd t2 <- t2, t3;\n"
        "output __out[x][y][0] <- t2;\n"}},
      {"SumsBesideJoinedOutputs",
       {".property __translator_option_unroll_loops=1\n"
        ".property __translator_option_reduction_input_width=\"72\"\n"
        "input t0 <- __in[x][y][0];\naadd __out1[x/16][y/32][0] <- t0;\n"
        "output __out2[x*2][y][0] <- t0;\nloop st0 <- 0, 3, 1;\n"
        "add t0 <- t0, st0;\noutput __out2[x*2+1][y][0] <- t0;\n"
        "endloop;\n"}},
      // Filters, as their authors write them.
      {"MinimumOfManyRowsOfBytes",
       {"mov.s t0 <- 127;\nloop.s st0 <- -9, 10, 1;\n"
        "input.s.b8 t1 <- __in[x][y+st0][0];\nmin.s t0 <- t0, t1;\n"
        "endloop;\noutput.s.b8 __out[x][y][0] <- t0;\n"}},
      {"NonLocalMeans",
       {"mov t0 <- 1;\nmov.b32 t1 <- 0;\nloop.s st1 <- -2, 3, 1;\n"
        "mov t2 <- 0;\nloop.s st0 <- -1, 2, 1;\nadd st2 <- st0, st1;\n"
        "input.b8 t3 <- __in[x+st0][y][0];\n"
        "input.b8 t4 <- __in[x+st2][y+st1][0];\nabsd t3 <- t3, t4;\n"
        "add t2 <- t2, t3;\nendloop;\nshr t2 <- t2, 5;\n"
        "sub.sat t2 <- 16, t2;\ninput.b8 t4 <- __in[x+st1][y+st1][0];\n"
        "mad.b32 t1 <- t4, t2, t1;\nadd t0 <- t0, t2;\nendloop;\n"
        "div.b32 t1 <- t1, t0;\noutput.b8 __out[x][y][0] <- t1;\n"}},
      {"UpperHalfOfAQuotient",
       {"input.b32 t0 <- __in[x][y][0];\nadd t1 <- x, 1;\n"
        "div.b32 t0 <- t0, t1;\nshr.b32 t0 <- t0, 16;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"AverageWithANumberOf32Bits",
       {"input.s t0 <- __in[x][y][0];\nadd.s.b32 t0 <- t0, 40000;\n"
        "add.s.b32 t0 <- t0, 1;\ndiv.s.b32 t0 <- t0, 2;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"ChoiceOfShortFloats",
       {"input.s t0 <- __in[x][y][0];\nand.s t0 <- t0, 63;\ni2f.s t1 <- t0;\n"
        "mulfp t2 <- t1, 2.5h;\nmulfp t1 <- t1, 0.5h;\nf2i.s t2 <- t2;\n"
        "f2i.s t1 <- t1;\nslt p0 <- t0, 30;\nsel.s t0 <- p0, t1, t2;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"RestOfACounterThatTheLoopChanges",
       {"mov t0 <- 0;\nloop st0 <- 0, 16, 2;\nrem st1 <- st0, 2;\n"
        "mad t0 <- t0, 3, st1;\nslt sp0 <- st0, 5;\nif <- sp0;\n"
        "add st0 <- st0, 1;\nendif;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"MostFrequentClass",
       {"loop st0 <- 0, 4, 1;\nstore __votes, st0 <- 0;\nendloop;\n"
        "loop.s st0 <- -1, 2, 1;\nloop.s st1 <- -1, 2, 1;\n"
        "input.b8 t0 <- __in[x+st0][y+st1][0];\nshr t0 <- t0, 6;\n"
        "load t1 <- __votes, t0;\nadd t1 <- t1, 1;\n"
        "store __votes, t0 <- t1;\nendloop;\nendloop;\nmov t2 <- 0;\n"
        "mov t3 <- 0;\nloop st0 <- 0, 4, 1;\nload t1 <- __votes, st0;\n"
        "slt p0 <- t2, t1;\nsel t2 <- p0, t1, t2;\nsel t3 <- p0, st0, t3;\n"
        "endloop;\noutput.b8 __out[x][y][0] <- t3;\n"}},
      {"ConvolutionOfEachComponent",
       {"loop st2 <- 0, 3, 1;\nmov.s.b32 t0 <- 0;\nloop.s st0 <- -1, 2, 1;\n"
        "mad.s st1 <- st2, 3, st0;\nadd.s st1 <- st1, 1;\n"
        "ldc.s t1 <- __taps, st1;\ninput.b8 t2 <- __in[x+st0][y][st2];\n"
        "mad.s.b32 t0 <- t2, t1, t0;\nendloop;\nshr.s.b32 t0 <- t0, 7;\n"
        "output.s __out[x][y][st2] <- t0;\nendloop;\n"}},
      {"NegativeStart",
       {"mov t0 <- 0;\nloop st0 <- -2, 3, 1;\n"
        "input t1 <- __in[x][y][0];\nadd t0 <- t0, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"NegativeCounterIn32Bits",
       {"mov.s.b32 t0 <- 0;\nloop st0 <- -2, 3, 1;\n"
        "input.s t1 <- __in[x][y][0];\nmul.s.b32 t1 <- t1, 3072;\n"
        "add.s.b32 t1 <- t1, st0;\nmad.s.b32 t0 <- t0, 3, t1;\n"
        "endloop;\noutput.s.b32 __out[x][y][0] <- t0;\n"}},
      {"DivisorOf32BitsBelowZero",
       {"input.s.b32 t0 <- __in[x][y][0];\ndiv.s.b32 t1 <- t0, -1000;\n"
        "rem.s.b32 t2 <- t0, -1000;\nadd.s.b32 t1 <- t1, t2;\n"
        "output.s.b32 __out[x][y][0] <- t1;\n"}},
      {"FloatsThatBeginAsZero",
       {"input.s t0 <- __in[x][y][0];\nand.s t0 <- t0, 63;\n"
        "i2f.s.b32 t0 <- t0;\nmov.b32 t1 <- 0;\nloop st0 <- 0, 3, 1;\n"
        "addfp.b32 t1 <- t1, t0;\nendloop;\nf2i.s t1 <- t1;\n"
        "output __out[x][y][0] <- t1;\n"}},
      {"CounterBeyond15Bits",
       {"mov t0 <- 0;\nloop st0 <- 0, 60000, 10000;\nmad t0 <- t0, 3, st0;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"NamedBoundsOfALoop",
       {".set __step=1\n.set __first=-2\nmov t0 <- 0;\n"
        "loop.s st0 <- __first, 3, __step;\ninput t1 <- __in[x+st0][y][0];\n"
        "mad t0 <- t0, 3, t1;\nendloop;\nloop.s st0 <- -1, 2, __step;\n"
        "input t1 <- __in[x][y+st0][0];\nmad t0 <- t0, 3, t1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"ConditionsOnAParameter",
       {".set __near=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
        "slt sp0 <- __near, 9;\npnot p1 <- sp0;\nslt p2 <- t0, 50;\n"
        "pand p3 <- p2, sp0;\npor p4 <- p1, p2;\nsel t1 <- p3, 5, t0;\n"
        "sel t2 <- p4, 7, t0;\nmad t0 <- t1, 3, t2;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"RemainderInABranch",
       {".set __near=0 null[-1]\nmov t1 <- 0;\nslt sp0 <- __near, 9;\n"
        "if <- sp0;\nrem t1 <- -11, 11;\nendif;\nadd t0 <- x, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"NumbersOfOtherWidthsAndSigns",
       {".set __half=32768\nnot.b32 st3 <- -2162688;\nadd t0 <- x, st3;\n"
        "div.b32 t1 <- -128, 100;\nmad t0 <- t0, 3, t1;\n"
        "loop.s st2 <- 0, 2, 1;\nsub.s.sat st4 <- __half, st2;\n"
        "mad t0 <- t0, 3, st4;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"WordsThatPixelsChooseBesidePlacesThatPixelsChoose",
       {"input t0 <- __in[x][y][0];\nloop st0 <- 0, 8, 1;\n"
        "store __words, st0 <- st0;\nendloop;\nand t1 <- t0, 7;\n"
        "store __words, t1 <- t0;\nand.s t2 <- t0, 3;\nsub.s t2 <- t2, 2;\n"
        "input t3 <- __in2[x+t2][y][0];\nand t4 <- t3, 7;\n"
        "load t5 <- __words, t4;\nmad t5 <- t5, 3, t3;\n"
        "output __out[x][y][0] <- t5;\n"}},
      {"ComponentThatAParameterChooses",
       {".set __late_1=0 null[-1]\nmin st0 <- __late_1, 2;\nmov t0 <- 0;\n"
        "loop.s st2 <- -2, 3, 2;\nloop.s st3 <- -3, 4, 2;\n"
        "input t1 <- __in[x+st3][y+st2][st0];\nmad t0 <- t0, 3, t1;\n"
        "endloop;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"ZoomOf32Bits",
       {"ldc.s st0 <- __zoom_3, 0;\nmax.s st0 <- st0, 2;\n"
        "min.s st0 <- st0, 5;\ninput.b32 t0 <- __in[(x*st0+1)/2][y][0];\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"ProductsWithFractions",
       {"input t0 <- __in[x][y][0];\ninput.s t1 <- __in2[x][y][0];\n"
        "sub.s t1 <- t1, 500;\nmul.f4 t2 <- t0, 300;\n"
        "mul.s.f2 t3 <- t1, -7;\nmul.f1 t4 <- t1, 9;\n"
        "mad.s.f16 t5 <- t1, 9000, t0;\nmul.f4 st0 <- 4000, 77;\n"
        "mad t2 <- t2, 3, t3;\nmad t2 <- t2, 3, t4;\nmad t2 <- t2, 3, t5;\n"
        "mad t2 <- t2, 3, st0;\noutput __out[x][y][0] <- t2;\n"}},
      {"BytesWithASignOnOneSide",
       {"sub.s t0 <- x, 30;\noutput.s.b8 __a[x][y][0] <- t0;\n"
        "output.s.b8 __out1[x][y][0] <- t0;\n",
        "input.b8 t0 <- __a[x][y][0];\noutput __out2[x][y][0] <- t0;\n",
        "input.s.b8 t0 <- __a[x+1][y][0];\nshr.s.b8 t1 <- t0, 1;\n"
        "max.s.b8 t2 <- t0, -3;\nmad.s t0 <- t1, 3, t2;\n"
        "output.s __out3[x][y][0] <- t0;\n"}},
      {"ZoomByASignedByte",
       {"ldc.s.b8 st0 <- __zoom_3, 0;\nmax.s st0 <- st0, 2;\n"
        "min.s st0 <- st0, 5;\ninput t0 <- __in[(x*st0+0)/2][y][0];\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"ZoomThatMightBeMerged",
       {".property __translator_option_stage_merge_strategy=2\n"
        "ldc.s st0 <- __zoom_3, 0;\nmax.s st0 <- st0, 2;\n"
        "min.s st0 <- st0, 5;\ninput t0 <- __in[(x*st0+0)/2][y][0];\n"
        "output __mid[x][y][0] <- t0;\n",
        ".property __translator_option_stage_merge_strategy=2\n"
        "input t0 <- __mid[x][y+2][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"FloatsThatOnlyLoopsKnow",
       {"input.s t0 <- __in[x][y][0];\nloop.s st0 <- -2, 3, 1;\n"
        "i2f.s st1 <- st0;\nmulfp st1 <- st1, 0.3h;\nf2i.s st1 <- st1;\n"
        "mad.s t0 <- t0, 3, st1;\nendloop;\nsub.s t1 <- t0, 900;\n"
        "i2f.s t1 <- t1;\nmulfp t1 <- t1, 0.3h;\nf2i.s t1 <- t1;\n"
        "add.s t0 <- t0, t1;\noutput.s __out[x][y][0] <- t0;\n"}},
      {"WideWindowOfEverySecondColumnAtHalfScale",
       {"mov.b32 t0 <- 1;\nloop.s st0 <- -3, 4, 1;\nloop.s st1 <- -3, 4, 2;\n"
        "input.b32 t1 <- __in[x*2+st1][y*2+st0][0];\nmad.b32 t0 <- t1, 2, t0;\n"
        "endloop;\nendloop;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"MergedZoomWithParametersAsOffsets",
       {"input t0 <- __in[(x*6144+__early_12288)/4096][y][0];\n"
        "output __mid[x][y][0] <- t0;\n",
        ".property __translator_option_stage_merge_strategy=2\n"
        "input t0 <- __mid[x+4][y+-4][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"ComponentsOfOneImageThatTwoStagesChoose",
       {"and t0 <- x, 1;\ninput t1 <- __in[x+2][y+2][t0];\n"
        "output __mid[x][y][0] <- t1;\n",
        ".property __translator_option_stage_merge_strategy=2\n"
        "and t0 <- y, 1;\ninput t1 <- __in[x][y][t0];\n"
        "input t2 <- __mid[x][y+3][0];\nmad t1 <- t1, 3, t2;\n"
        "output __out[x][y][0] <- t1;\n"}},
      {"MemoriesOfOneName",
       {"input t0 <- __in[x][y][0];\nstore __a, 0 <- t0;\nadd t0 <- t0, 1;\n"
        "load t1 <- __a, 0;\nadd t0 <- t0, t1;\noutput __b[x][y][0] <- t0;\n",
        "input t0 <- __b[x][y][0];\nstore __a, 0 <- t0;\nadd t0 <- t0, 1;\n"
        "load t1 <- __a, 0;\nadd t0 <- t0, t1;\n"
        "output __c[x+0][y][0] <- t0;\n",
        "input t0 <- __c[x+1][y][0];\nstore __in, 0 <- t0;\n"
        "load t0 <- __in, 0;\noutput __a[x][y][0] <- t0;\n",
        "input t0 <- __a[x][y+1][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"ZoomIntoAnImageThatBeginsLater",
       {"ldc.s st0 <- __zoom, 0;\nmax.s st0 <- st0, 2;\n"
        "min.s st0 <- st0, 5;\ninput t0 <- __in, x, st0, 0, 2, y, 1, 0, 1, 0;\n"
        "output __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x+24][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"ZoomOf32BitsBetweenTwoPixels",
       {"ldc.s st0 <- __zoom_5500, 0;\nmax.s st0 <- st0, 2048;\n"
        "min.s st0 <- st0, 6144;\n"
        "input.b32 t0 <- __in[(x*st0+0)/4096][(y*st0+0)/4096][0];\n"
        "input.b32 t1 <- __in[(x*st0+4096)/4096][(y*st0+0)/4096][0];\n"
        "add.b32 t0 <- t0, t1;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"ZoomOf32BitsBesideAFloat",
       {"ldc.s st0 <- __zoom_5500, 0;\nmax.s st0 <- st0, 2048;\n"
        "min.s st0 <- st0, 6144;\n"
        "input.b32 t0 <- __in[(x*st0+0)/4096][(y*st0+0)/4096][0];\n"
        "mul.s t1 <- t0, t0;\ni2f.s.b32 t2 <- t1;\nf2i.s t2 <- t2;\n"
        "add.b32 t0 <- t0, t2;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"ZoomUpToFourPixels",
       {"ldc.s st0 <- __zoom_15000, 0;\nmax.s st0 <- st0, 1024;\n"
        "min.s st0 <- st0, 16384;\n"
        "input t0 <- __in[(x*st0+0)/4096][(y*st0+0)/4096][0];\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"FloatsBeyondTheirIntegers",
       {"input.s t0 <- __in[x][y][0];\nand.s t0 <- t0, 127;\n"
        "sub.s t0 <- t0, 64;\ni2f.s.b32 t1 <- t0;\n"
        "mulfp.b32 t1 <- t1, 900.0f;\nf2i.s.sat t2 <- t1;\n"
        "f2i.s.b8 t3 <- t1;\nf2i.s.sat.b8 t4 <- t1;\n"
        "mulfp.b32 t1 <- t1, 99999.0f;\nf2i.s.sat.b32 t5 <- t1;\n"
        "mad.s t2 <- t2, 3, t3;\nmad.s t2 <- t2, 3, t4;\n"
        "output.s __out[x][y][0] <- t2;\n"
        "output.s.b32 __out2[x][y][0] <- t5;\n"}},
      {"ZoomUpToFourPixelsBetweenTwo",
       {"ldc.s st0 <- __zoom_11000, 0;\nmax.s st0 <- st0, 1024;\n"
        "min.s st0 <- st0, 16384;\n"
        "input t0 <- __in[(x*st0+0)/4096][(y*st0+0)/4096][0];\n"
        "input t1 <- __in[(x*st0+4096)/4096][(y*st0+0)/4096][0];\n"
        "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"NewPipelinerWithAWindowAndAHistogram",
       {".property __translator_option_use_new_pipeliner=1\nmov t0 <- 0;\n"
        "loop.s st0 <- -3, 4, 1;\nloop.s st1 <- -3, 4, 1;\n"
        "input t1 <- __in[x+st1][y+st0][0];\nadd t0 <- t0, t1;\nendloop;\n"
        "endloop;\nand t1 <- t0, 15;\naadd __out[x/8][y/8][t1] <- 1;\n"}},
      {"NewPipelinerWithAPlaceThatAParameterChooses",
       {".property __translator_option_use_new_pipeliner=1\n"
        ".set __near=0 null[-1]\nand st1 <- __near, 31;\nmov t0 <- 0;\n"
        "loop st0 <- 0, 3, 1;\ninput t1 <- __in[x+st1][y+st0][0];\n"
        "mad t0 <- t0, 3, t1;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"ComponentThatAParameterTells",
       {".set __last_1=0 null[-1]\ninput t0 <- __in[x][y][__last_1];\n"
        "input t1 <- __in[x][y][2];\nmad t0 <- t0, 3, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"SumForTheScalarUnitAndForWhatFollowsALoop",
       {"mov t0 <- 0;\nmov t2 <- 5;\nloop st0 <- 0, 3, 1;\n"
        "add t1 <- st0, 1;\nmad t0 <- t0, 3, t1;\nadd t2 <- st0, 1;\n"
        "endloop;\nadd t0 <- t0, t2;\noutput __out[x][y][0] <- t0;\n"}},
      {"ComponentComputedOutsideOfABranch",
       {".set __late_4=0 null[-1]\nloop st0 <- 0, 2, 1;\nmul st1 <- st0, 3;\n"
        "mov t0 <- 0;\nslt sp0 <- __late_4, 9;\nif <- sp0;\n"
        "input t0 <- __in[x][y][st1];\nendif;\n"
        "output __out[x][y][st0] <- t0;\nendloop;\n"}},
      {"RegistersThatOnlyBlocksWrite",
       {".set __mode_2=0 null[-1]\nslt sp0 <- __mode_2, 3;\nif <- sp0;\n"
        "mov t0 <- 70;\nmov.b32 t1 <- 100000;\nslt p0 <- x, 9;\nendif;\n"
        "pnot sp0 <- sp0;\nif <- sp0;\nmov t0 <- 5;\nendif;\n"
        "loop st0 <- 0, 3, 1;\nadd st1 <- st0, 4;\nendloop;\n"
        "sel t0 <- p0, t0, st1;\nadd.b32 t0 <- t0, t1;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"WindowOfBytesInMemory",
       {".property __translator_option_register_map_local_memory=0\n"
        "mov t0 <- 0;\nloop.s st0 <- -2, 3, 1;\n"
        "input.b8 t1 <- __in[x+st0][y][0];\nmad t0 <- t0, 3, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"PlacesThatLoopsCarry",
       {"loop st0 <- 0, 4, 1;\nstore __queue, st0 <- x;\nendloop;\n"
        "mov t0 <- 0;\nmov st1 <- 0;\nmov.s st2 <- -2;\n"
        "loop st3 <- 0, 2, 1;\nloop st0 <- 0, 5, 1;\n"
        "input t1 <- __in[x+st2][y][0];\nload t2 <- __queue, st1;\n"
        "mad t0 <- t0, 3, t2;\nstore __queue, st1 <- t1;\n"
        "add st1 <- st1, 1;\nand st1 <- st1, 3;\n"
        "add.s st2 <- st2, 1;\nmin.s st2 <- st2, 2;\nmax.s st2 <- st2, -2;\n"
        "endloop;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"MovesThatCutInBlocks",
       {".set __mode_2=0 null[-1]\ninput.b32 t0 <- __in[x][y][0];\n"
        "mov t1 <- 65530;\nslt sp0 <- __mode_2, 9;\nif <- sp0;\n"
        "mov t0 <- t0;\nmov.s t1 <- t1;\nendif;\n"
        "output.b32 __out[x][y][0] <- t0;\n"
        "output.b32 __out2[x][y][0] <- t1;\n"}},
      {"PredicateReadAndWrittenInABranch",
       {".set __mode_3=0 null[-1]\nslt p0 <- x, 9;\nmov t0 <- x;\n"
        "sne sp0 <- __mode_3, 2;\nif <- sp0;\nadd t1 <- t0, 3;\n"
        "sel.s t0 <- p0, t1, 4;\nsle.s p0 <- y, t1;\nendif;\n"
        "sel.s t1 <- p0, t0, 1;\noutput.b32 __out[x][y][0] <- t1;\n"}},
      {"CountersBeyond16Bits",
       {".set __near=0 null[-1]\nmov.b32 st1 <- __near;\n"
        "add.b32 st1 <- st1, 100000;\nadd.b32 st2 <- st1, 5;\n"
        "mov.b32 t0 <- 0;\nloop.b32 st0 <- st1, st2, 2;\n"
        "mad.b32 t0 <- t0, 3, st0;\nendloop;\nadd.b32 t0 <- t0, st0;\n"
        "loop.b32 st0 <- -70000, 70000, 30001;\nmad.b32 t0 <- t0, 3, st0;\n"
        "endloop;\nadd.b32 t0 <- t0, st0;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"CarriesAndOverflows",
       {".set __late_5=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
        "mul t0 <- t0, 1237;\nslt sp0 <- __late_5, 9;\n"
        "add.co t1, p1 <- t0, 9000;\nadd.ci t2 <- x, 5, p1;\n"
        "sub.s.ci.ov.b8 t3, p2 <- t0, y, sp0;\nsel t3 <- p2, t3, 5;\n"
        "sub.co.b32 t4, p3 <- __late_5, x;\nsel.b32 t4 <- p3, t4, 5;\n"
        "add.ov st0, sp1 <- __late_5, 65532;\nsel st0 <- sp1, st0, 5;\n"
        "mad t2 <- t2, 3, t3;\nmad t2 <- t2, 3, st0;\n"
        "mad.b32 t4 <- t4, 3, t2;\noutput.b32 __out[x][y][0] <- t4;\n"}},
      {"AbsoluteSumsAndDifferencesOfProducts",
       {".set __late_5=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
        "absadd st0 <- __late_5, -2;\nabsadd.s t1 <- t0, st0;\n"
        "loop st1 <- 0, __late_5, 1;\nabs st0 <- -2;\nendloop;\n"
        "add t1 <- t1, st0;\nabsadd.b32 st1 <- st0, -2;\n"
        "mul.b32 t1 <- t1, st1;\nmsub.f1 t2 <- t0, 5, x;\n"
        "add.b32 t1 <- t1, t2;\noutput.b32 __out[x][y][0] <- t1;\n"}},
      {"AverageWithAParameterBelow0",
       {".set __late_n3=0 null[-1]\navg.s.b32 t0 <- x, __late_n3;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"ShiftBySoManyBitsThatTheyLookNegative",
       {"mul t0 <- x, 1000;\nshr.s.b32 t1 <- -2, t0;\n"
        "shl.b32 t2 <- x, t0;\nmad.b32 t1 <- t1, 3, t2;\n"
        "output.b32 __out[x][y][0] <- t1;\n"}},
      {"PredicatesAsNumbersOf32Bits",
       {".set __late_5=0 null[-1]\ninput.b32 t0 <- __in[x][y][0];\n"
        "slt p0 <- x, 9;\nslt sp0 <- __late_5, 9;\nadd.b32 t1 <- t0, p0;\n"
        "mad.b32 t1 <- t1, 3, sp0;\nslt.b32 p1 <- p0, t0;\n"
        "sel t2 <- p1, 7, 5;\nadd.b32 t1 <- t1, t2;\n"
        "output.b32 __out[x][y][0] <- t1;\n"
        "output.b32 __out2[x][y][0] <- p0;\n"
        "aadd.b32 __out3[x/4][y/4][0] <- p0;\n"}},
      {"TestsOfBits",
       {".set __late_5=0 null[-1]\nand p0 <- x, 4;\nxor p1 <- y, 3;\n"
        "and p1 <- p0, p1;\nsel t0 <- p0, 7, 3;\nsel t1 <- p1, 50, 30;\n"
        "add t0 <- t0, t1;\nand sp0 <- __late_5, 2;\nif <- sp0;\n"
        "add t0 <- t0, 100;\nendif;\nmov sp0 <- __late_5;\nif <- sp0;\n"
        "add t0 <- t0, 1000;\nendif;\noutput __out[x][y][0] <- t0;\n"}},
      {"ConditionsOfOtherWidths",
       {"shl.b32 t0 <- x, 17;\nslt p0 <- y, 9;\nsel.b32 t1 <- t0, 7, 3;\n"
        "mov.b32 p1 <- t0;\nsel t2 <- p1, 50, 30;\nadd t1 <- t1, t2;\n"
        "and.b32 p1 <- t0, p0;\nsel t2 <- p1, 500, 300;\n"
        "add t1 <- t1, t2;\npnot.b8 p1 <- p0;\nsel t2 <- p1, 5000, 3000;\n"
        "add t1 <- t1, t2;\noutput __out[x][y][0] <- t1;\n"}},
      {"ComparedFloatsAsNumbers",
       {"and.s t0 <- x, 15;\ni2f.s.b32 t1 <- t0;\nmov t2 <- 0;\n"
        "loop st0 <- 0, 3, 1;\nsltfp.b32 t3 <- t1, 6.0f;\n"
        "add t2 <- t2, t3;\nendloop;\nsel.fp.b32 t1 <- t0, t1, 9.0f;\n"
        "f2i.s t1 <- t1;\nmad t0 <- t1, 5, t2;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"ParameterWithASignForUnsignedSums",
       {".set __late_n5=0 null[-1]\n.external_type __late_n5 INT 16\n"
        "input t0 <- __in[x][y][0];\nadd.b32 t1 <- t0, __late_n5;\n"
        "output.b32 __out[x][y][0] <- t1;\n"}},
      {"ParameterOf32Bits",
       {".set __late_n70000=0 null[-1]\n.external_type __late_n70000 INT 32\n"
        "input.s.b32 t0 <- __in[x][y][0];\n"
        "mad.s.b32 t0 <- t0, 3, __late_n70000;\n"
        "output.s.b32 __out[x][y][0] <- t0;\n"}},
      {"PredicatesThatCount",
       {".set __late_5=0 null[-1]\nslt p0 <- x, 9;\nslt sp0 <- __late_5, 9;\n"
        "input t0 <- __in[x][y][sp0];\nmov t1 <- 0;\n"
        "loop st0 <- sp0, 4, sp0;\nadd t1 <- t1, 1;\nendloop;\n"
        "loop st0 <- 0, sp0, 1;\nadd t1 <- t1, 10;\nendloop;\n"
        "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"
        "aadd __out2[x/4][y/4][p0] <- 1;\n"}},
      {"ScalarPredicateThatABranchChanges",
       {".set __late_5=0 null[-1]\nslt p0 <- x, 9;\nslt sp0 <- __late_5, 9;\n"
        "mov p1 <- sp0;\nif <- sp0;\npand p1 <- p1, p0;\nendif;\n"
        "add t0 <- y, p1;\noutput __out[x][y][0] <- t0;\n"}},
      {"LoopThatBeginsInTheLastColumnOfASheet",
       {"input t0 <- __in[x+-4][y][0];\nloop st0 <- 11, 14, 1;\n"
        "input t1 <- __in[x+st0][y][0];\nmad t0 <- t0, 3, t1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"MemoriesThatOnlyFitIntoTwoStages",
       {".property __translator_option_stage_merge_strategy=2\n"
        "input t0 <- __in[x][y][0];\nand t1 <- t0, 63;\n"
        "loop st0 <- 0, 100, 1;\nstore __a, st0 <- st0;\nendloop;\n"
        "load t1 <- __a, t1;\noutput __mid[x][y][0] <- t1;\n",
        "input t0 <- __mid[x][y][0];\nand t1 <- t0, 63;\n"
        "loop st0 <- 0, 100, 1;\nstore __b, st0 <- st0;\nendloop;\n"
        "load t1 <- __b, t1;\noutput __out[x][y][0] <- t1;\n"}},
      {"PartitionsOfAMergedTable",
       {".property __translator_option_stage_merge_strategy=2\n"
        "input t0 <- __in[x][y][0];\noutput __mid[x][y][0] <- t0;\n",
        ".partition __lut /4,1\ninput t0 <- __mid[x][y][0];\n"
        "and t0 <- t0, 2047;\nlut t0 <- __lut, t0;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"PartitionsThatOneStageNames",
       {".partition __lut /2,1\ninput t0 <- __in[x][y][0];\n"
        "and t0 <- t0, 255;\nlut t0 <- __lut, t0;\n"
        "output __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x][y][0];\nand t0 <- t0, 255;\n"
        "lut t0 <- __lut, t0;\noutput __out[x][y][0] <- t0;\n"}},
      {"PartitionedTableForAllLanes",
       {".partition __lut /2,1\nlut t0 <- __lut, 7;\n"
        "loop st0 <- 0, 4, 2;\nlut t1 <- __lut, st0;\nadd st1 <- st0, 1;\n"
        "lut t2 <- __lut, st1;\nmad t0 <- t0, 3, t1;\n"
        "mad t0 <- t0, 3, t2;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"FractionThatCopiesCannotShare",
       {".property __translator_option_clone_pipeline=3\n"
        "input t0 <- __in[(x*3+0)/2][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"SumsThatCopiesCannotShare",
       {".property __translator_option_clone_pipeline=3\n"
        "input t0 <- __in[x][y][0];\naadd __out[x/8][y/8][0] <- t0;\n"}},
      {"PixelsWithAndWithoutASign",
       {"sub.s t0 <- x, 20;\noutput.s __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x][y][0];\ninput.s t1 <- __mid[x+1][y][0];\n"
        "mad.s.b32 t0 <- t0, 9, t1;\ninput.s t1 <- __mid[x][y][0];\n"
        "mad.s.b32 t0 <- t0, 9, t1;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"OneRatioInOtherNumbers",
       {"input t0 <- __in[x][y/2][0];\n"
        "input t1 <- __in[(x*2+3)/2][(y*3+-4)/6][0];\nmad t0 <- t0, 3, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"CounterOfALoopWithoutRoundsInABranch",
       {".set __late_3=0 null[-1]\nmov st0 <- 5;\nslt sp0 <- __late_3, 5;\n"
        "if <- sp0;\nloop st0 <- 2, 1, 3;\nendloop;\nendif;\n"
        "add t0 <- x, st0;\noutput __out[x][y][0] <- t0;\n"}},
      {"CounterBelow0OfALoopWithoutRounds",
       {".set __late_0=0 null[-1]\nloop.s.b32 st0 <- -2, -2, 1;\nendloop;\n"
        "slt sp0 <- st0, 1;\nif <- sp0;\nloop.s.b32 st0 <- 0, __late_0, 1;\n"
        "endloop;\nendif;\nmov.b32 t0 <- st0;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"LoopThatBeginsBehindALimitBelow0",
       {".set __late_3=0 null[-1]\nmov t0 <- x;\nand st1 <- __late_3, 3;\n"
        "loop.s st0 <- st1, -2, 3;\nadd t0 <- t0, 1;\nendloop;\n"
        "add t0 <- t0, st0;\noutput __out[x][y][0] <- t0;\n"}},
      {"LimitThatALoopAlsoComputesWith",
       {".set __late_1=0 null[-1]\nmov t0 <- x;\nloop.s.b32 st0 <- -3, -2, 1;\n"
        "loop.s.b32 st1 <- -3, st0, __late_1;\nadd t0 <- t0, st0;\n"
        "endloop;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"OffsetThatABranchMayReplace",
       {".set __late_6=0 null[-1]\nmov st0 <- 2;\nsub st0 <- st0, 5;\n"
        "max.s st1 <- st0, -3;\ninput t0 <- __in[x][y+st1][0];\n"
        "slt sp0 <- __late_6, 4;\nif <- sp0;\nmov st0 <- 1;\nendif;\n"
        "add.b32 t0 <- t0, st0;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"DelayBesideAMemory",
       {"mov t0 <- 7;\nmov t1 <- x;\nstore __memory, 2 <- t0;\nmov t3 <- 0;\n"
        "loop st0 <- 0, 4, 1;\nmad t3 <- t3, 3, t1;\nmov t1 <- t0;\n"
        "input t0 <- __in[x][y+st0][0];\nendloop;\nload t2 <- __memory, 2;\n"
        "mad t3 <- t3, 3, t2;\nmad t3 <- t3, 3, t1;\n"
        "output __out[x][y][0] <- t3;\n"}},
      {"SwapInABranchBesideAMemory",
       {"mov t0 <- 7;\nmov t1 <- x;\nstore __memory, 2 <- t0;\n"
        "loop st0 <- 1, 3, 1;\nsle sp0 <- st0, 1;\nif <- sp0;\n"
        "mov t2 <- t0;\nmov t0 <- t1;\nmov t1 <- t2;\nendif;\n"
        "mov t0 <- t1;\nendloop;\nload t2 <- __memory, 2;\n"
        "mad t0 <- t0, 3, t2;\noutput __out[x][y][0] <- t0;\n"}},
      {"CounterInABranchInPlaceOfANumberBelow0",
       {".set __late_3=0 null[-1]\nmov.s.b32 st0 <- -1;\n"
        "slt sp0 <- __late_3, 2;\nif <- sp0;\nloop st0 <- 0, 5, 3;\nendloop;\n"
        "endif;\nadd.b32 t0 <- x, st0;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"CounterOf32BitsInAnotherLoop",
       {".set __late_7=0 null[-1]\nmov t0 <- x;\n"
        "loop.s.b32 st0 <- 2, __late_7, 3;\nloop.s st1 <- -2, -1, 1;\n"
        "and st2 <- st0, 7;\nldc st3 <- __taps, st2;\nadd t0 <- t0, st3;\n"
        "endloop;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"CounterBelow0AsTheLimitOfALoopWithoutASign",
       {"mov t0 <- x;\nloop.s st0 <- -2, 0, 2;\nloop st1 <- 2, st0, 16383;\n"
        "add t0 <- t0, 1;\nendloop;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"LoopFromACounterBelow0",
       {".set __late_2=0 null[-1]\nand st0 <- __late_2, 3;\nsub st1 <- 0, "
        "st0;\n"
        "mov t0 <- x;\nloop.s st2 <- st1, 3, 1;\nloop st3 <- st2, 3, 1;\n"
        "add t0 <- t0, 1;\nendloop;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"LoopFromACopyThatHasLostItsSign",
       {".set __late_2=0 null[-1]\nand st0 <- __late_2, 3;\nsub st1 <- 0, "
        "st0;\n"
        "mov t0 <- x;\nloop.s st2 <- st1, 3, 1;\nmov st3 <- st2;\n"
        "loop st4 <- st3, 3, 1;\nadd t0 <- t0, 1;\nendloop;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"LoopFromItsStepThatTheBlockChanges",
       {".set __late_2=0 null[-1]\nmov t0 <- x;\nmov st1 <- __late_2;\n"
        "loop st0 <- st1, 9, st1;\nadd t0 <- t0, st0;\nmov st1 <- 1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"LoopInABranchThatGoesOnWhereAnotherEnded",
       {".set __late_1=0 null[-1]\nmov t0 <- x;\nmov st1 <- __late_1;\n"
        "slt sp0 <- st1, 5;\nif <- sp0;\nloop.s st2 <- st1, 4, 1;\n"
        "mov st1 <- 1;\nendloop;\nloop.s st3 <- st2, 7, 2;\n"
        "add t0 <- t0, st2;\nendloop;\nendif;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetsUpToTheStartOfALoopWithoutRounds",
       {".set __late_2=0 null[-1]\nmov t0 <- 0;\nand st1 <- __late_2, 3;\n"
        "loop st0 <- st1, 1, 1;\nendloop;\nloop st1 <- 0, st0, 1;\n"
        "input t1 <- __in[x][y+st1][0];\nadd t0 <- t0, t1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"ImageBesideALimitThatTheBlockRaises",
       {"mov t0 <- 0;\nmov st1 <- 3;\nloop.s st0 <- 0, st1, 1;\n"
        "input t1 <- __in[x+st0][y][0];\nmad t0 <- t0, 3, t1;\n"
        "mov st1 <- 6;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"WindowWhoseSizeAParameterSays",
       {".set __late_1=0 null[-1]\nmin st1 <- __late_1, 2;\n"
        "sub.s st2 <- 0, st1;\nadd.s st3 <- st1, 1;\nmov t0 <- 0;\n"
        "loop.s st4 <- st2, st3, 1;\nloop.s st5 <- st2, st3, 1;\n"
        "input t1 <- __in[x+st5][y+st4][0];\nadd t0 <- t0, t1;\nendloop;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"CounterThatItsBlockMovesOn",
       {"mov t0 <- 0;\nmov st0 <- 0;\nloop st0 <- 1, 6, 1;\n"
        "add st0 <- st0, 1;\nadd t0 <- t0, st0;\nendloop;\n"
        "mad t0 <- t0, 9, st0;\noutput __out[x][y][0] <- t0;\n"}},
      {"CounterThatItsBlockMovesBehindTheLimit",
       {"loop st0 <- 1, 4, 1;\nmov st0 <- 9;\nendloop;\n"
        "add t0 <- x, st0;\noutput __out[x][y][0] <- t0;\n"}},
      {"CounterOf32BitsThatItsBlockMovesOn",
       {".set __late_1=0 null[-1]\nloop.b32 st0 <- 2, 5, __late_1;\n"
        "add st0 <- st0, st0;\nendloop;\nadd t0 <- x, st0;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"CounterThatItsBlockMovesOnBesideAnImage",
       {"mov t0 <- 0;\nloop.s st0 <- -2, 5, 1;\n"
        "input t1 <- __in[x][y+st0][0];\nmad t0 <- t0, 3, t1;\n"
        "add.s st0 <- st0, 1;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"CounterOf32BitsThatItsBlockReplaces",
       {".set __late_6=0 null[-1]\nmul.b32 st1 <- __late_6, 20000;\n"
        "loop.b32 st0 <- 1, 5, 1;\nmov.b32 st0 <- st1;\nendloop;\n"
        "add.b32 t0 <- x, st0;\noutput.b32 __out[x][y][0] <- t0;\n"}},
      {"ComponentWithASignThatAParameterChooses",
       {".set __late_3=0 null[-1]\nmov.s st0 <- __late_3;\n"
        "input t0 <- __in[x][y][st0];\noutput __out[x][y][0] <- t0;\n"}},
      {"ComponentBeforeACounter",
       {"mov t0 <- 0;\nloop st0 <- 1, 4, 1;\nsub st1 <- st0, 1;\n"
        "input t1 <- __in[x][y][st1];\nmad t0 <- t0, 3, t1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"KnownLimitThatItsBlockChanges",
       {"mov t0 <- x;\nmov st1 <- 9;\nloop st0 <- 0, st1, 1;\n"
        "add t0 <- t0, 3;\nsub st1 <- st1, 1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"LimitThatABranchInItsBlockChanges",
       {"mov t0 <- 0;\nmov st1 <- 5;\nloop.s st0 <- -2, st1, 1;\n"
        "input t1 <- __in[x+st0][y][0];\nmad t0 <- t0, 3, t1;\n"
        "seq.s sp0 <- st0, 1;\nif <- sp0;\nmov st1 <- 0;\nendif;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"StepThatItsBlockChanges",
       {".set __late_3=0 null[-1]\nmov t0 <- x;\nmov st1 <- __late_3;\n"
        "loop st0 <- 0, 9, st1;\nadd t0 <- t0, 3;\nmov st1 <- 1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"MemoryBehindALoopWithoutRounds",
       {".set __late_3=0 null[-1]\nstore __memory, 0 <- y;\n"
        "loop st0 <- __late_3, __late_3, 1;\nand t1 <- y, 3;\n"
        "store __memory, t1 <- x;\nendloop;\nload t0 <- __memory, 0;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetsOfAByteThatOverflows",
       {"mov t0 <- 0;\nloop st0 <- 0, 4, 1;\nadd st1 <- st0, 254;\n"
        "mov.b8 st1 <- st1;\ninput t1 <- __in[x+st1][y][0];\n"
        "mad t0 <- t0, 3, t1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetFromTheLowBitsOfAPixel",
       {"input t0 <- __in[x][y][0];\nshl.s t1 <- t0, 13;\n"
        "shr.s t1 <- t1, 13;\ninput t0 <- __in[x+t1][y][0];\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetBelow0InAllItsBits",
       {"mov t0 <- 0;\nloop st0 <- 0, 3, 1;\nsub st1 <- st0, 65534;\n"
        "input t1 <- __in[x+st1][y][0];\nmad t0 <- t0, 3, t1;\n"
        "add st1 <- st0, 65533;\ninput t1 <- __in[x][y+st1][0];\n"
        "mad t0 <- t0, 3, t1;\nendloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"OffsetThatStopsAt0",
       {"mov t0 <- 0;\nloop st0 <- 0, 3, 1;\nsub.sat st1 <- st0, 1;\n"
        "input t1 <- __in[x+st1][y][0];\nmad t0 <- t0, 3, t1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetThatStopsAt0BesideAnother",
       {".set __late_0=0 null[-1]\nand st0 <- __late_0, 3;\n"
        "sub.sat st1 <- st0, 1;\ninput t0 <- __in[x][y+st0][0];\n"
        "input t1 <- __in[x][y+st1][0];\nmad t0 <- t0, 3, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"OffsetsOfHalfTheRounds",
       {"mov t0 <- 0;\nloop st0 <- 0, 4, 1;\nmul.f1 st1 <- st0, 3;\n"
        "input t1 <- __in[x][y+st1][0];\nmad t0 <- t0, 3, t1;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"NumbersAsConditions",
       {"mov t0 <- x;\nif <- 1;\nadd t0 <- t0, 3;\nendif;\nif <- 0;\n"
        "add t0 <- t0, 50;\nendif;\noutput __out[x][y][0] <- t0;\n"}},
      {"KnownConditionThatItsBranchChanges",
       {"slt sp0 <- 5, 6;\nif <- sp0;\npnot sp0 <- sp0;\nendif;\n"
        "add t0 <- x, sp0;\noutput __out[x][y][0] <- t0;\n"}},
      {"ConditionThatItsBranchChangesInALoop",
       {".set __late_5=0 null[-1]\nslt sp0 <- __late_5, 9;\nmov t0 <- x;\n"
        "loop st0 <- 1, __late_5, 2;\nif <- sp0;\nadd t0 <- t0, 100;\n"
        "slt sp0 <- st0, 3;\nendif;\nendloop;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"ConditionBesideOneThatItsBranchChanges",
       {"mov t0 <- y;\nslt sp0 <- __early_6, 5;\npnot sp1 <- sp0;\n"
        "loop st0 <- 0, 1, 1;\noutput __out[x][y][0] <- t0;\n"
        "pnot sp2 <- sp1;\nif <- sp2;\nmov t0 <- x;\nendif;\nif <- sp0;\n"
        "pnot sp1 <- sp1;\nendif;\nendloop;\n"}},
      {"ConditionThatALoopInItsBranchChanges",
       {".set __late_5=0 null[-1]\nslt sp0 <- __late_5, 9;\nmov t0 <- x;\n"
        "loop st0 <- 0, 3, 1;\nif <- sp0;\nloop st1 <- 2, __late_5, 1;\n"
        "sne sp0 <- st0, 1;\nendloop;\nadd t0 <- t0, 100;\nendif;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"ConditionThatABranchInItsBranchChanges",
       {".set __late_2=0 null[-1]\nslt sp0 <- 1, 2;\nmov t0 <- x;\n"
        "loop st0 <- 0, 3, 1;\nif <- sp0;\nif <- sp0;\n"
        "slt sp0 <- st0, __late_2;\nendif;\nadd t0 <- t0, 100;\nendif;\n"
        "endloop;\nadd t0 <- t0, sp0;\noutput __out[x][y][0] <- t0;\n"}},
      {"KnownProductThatNeedsMoreThan32Bits",
       {"mul.f4.b32 t0 <- -2, 7;\nadd.b32 t0 <- t0, x;\n"
        "output.b32 __out[x][y][0] <- t0;\n"}},
      {"KnownPredicatesAsNumbers",
       {"slt sp0 <- __early_3, 5;\nadd t0 <- sp0, 5;\nand t1 <- x, pt;\n"
        "mad t0 <- t0, 3, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"KnownNumbersAsConditions",
       {"not p0 <- 200;\nsel t0 <- p0, 7, 3;\nslt sp0 <- __early_3, 5;\n"
        "xor p0 <- sp0, 2;\nsel t1 <- p0, 50, 30;\nadd t0 <- t0, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"KnownConditionsOfOtherWidths",
       {".set __k=65536\nslt p0 <- x, 9;\npand.b32 p1 <- p0, __k;\n"
        "sel t0 <- p1, 7, 3;\nmov.b32 t1 <- 65536;\npand p1 <- p0, t1;\n"
        "sel t1 <- p1, 50, 30;\nadd t0 <- t0, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"TestOfAllBits",
       {"shl.b32 t0 <- x, 17;\nand.b32 p0 <- t0, -1;\nsel t0 <- p0, 7, 3;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"NamedNumberBelow0BehindAnotherNumber",
       {".set __late_5=0 null[-1]\n.set __k=-3\nand st0 <- __late_5, 6;\n"
        "add.s st0 <- st0, __k;\nadd t0 <- x, st0;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"ParameterBelow0WithAndWithoutASign",
       {".set __late_n2=0 null[-1]\nsub.s.b32 t0 <- 0, __late_n2;\n"
        "sub.b32 t0 <- x, t0;\nmul.s.b32 t1 <- x, __late_n2;\n"
        "add.b32 t1 <- t1, t0;\noutput.b32 __out[x][y][0] <- t1;\n"}},
      {"KnownPredicateThatIsStored",
       {"slt p0 <- __early_3, 5;\nstore __memory, 0 <- p0;\n"
        "load t0 <- __memory, 0;\nadd t0 <- t0, x;\n"
        "output __out[x][y][0] <- t0;\noutput __out2[x][y][0] <- p0;\n"}},
      {"KnownConditionThatABranchFlips",
       {".set __late_3=0 null[-1]\nmov p0 <- pt;\nslt sp0 <- __late_3, 5;\n"
        "if <- sp0;\nxor p0 <- pt, 1;\nendif;\nsel t0 <- p0, 7, x;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"NumberThatBecomesAConditionAmongOthers",
       {"input t0 <- __in[x][y][0];\nmov p0 <- t0;\nand p1 <- p0, 4;\n"
        "sel t1 <- p1, 5, 9;\noutput __out[x][y][0] <- t1;\n"}},
      {"TestOfBitsThatAreAlsoANumber",
       {"input t0 <- __in[x][y][0];\nand p0 <- t0, 4;\nand t1 <- t0, 4;\n"
        "sel t2 <- p0, 50, 90;\nadd t1 <- t1, t2;\n"
        "output __out[x][y][0] <- t1;\n"}},
  };
}

INSTANTIATE_TEST_SUITE_P(
    Devices, WrittenProgramsTest,
    testing::Combine(testing::Values(korvane::kTavik, korvane::kPelmar),
                     testing::ValuesIn(GetWrittenPrograms())),
    [](const auto& info) {
      return absl::StrCat(std::get<1>(info.param).name, "On",
                          NameOfChip(std::get<0>(info.param)));
    });

// With its driver on this chip, all others look at the same images.
class OtherChipsTest : public testing::TestWithParam<
                           std::pair<korvane::Chip, SimulatedDevice::Place>> {};

TEST_P(OtherChipsTest, FindTheBorderOfAnImage) {
  base::RunInNewProcess([] {
    const SummingGraph summing(GetParam().first, GetParam().second);
    for (const bool repeats_edge : {false, true}) {
      ExpectRight({R"([window]
!visa
mov t0 <- 0;
loop.s st0 <- -2, 3, 1;
  input t1 <- __in[x+-3][y+st0][0];
  input t2 <- __in[x+2][y+st0][0];
  add t0 <- t0, t1;
  sub t0 <- t0, t2;
endloop;
output __mid[x][y][0] <- t0;
terminate;
)",
                   R"([shift]
!visa
input t0 <- __mid[x+1][y+-1][0];
output __out[x][y][0] <- t0;
terminate;
)"},
                  summing, {0, repeats_edge, /*has_inner_borders=*/true});
    }
  });
}

INSTANTIATE_TEST_SUITE_P(
    Devices, OtherChipsTest,
    testing::Values(
        std::pair(korvane::kTavik, SimulatedDevice::Place::kLinkedChip),
        std::pair(korvane::kMirlox, SimulatedDevice::Place::kOtherChip)),
    [](const auto& info) {
      return info.param.first == korvane::kTavik ? "Link" : "JobQueues";
    });

INSTANTIATE_TEST_SUITE_P(Devices, CompiledPipelinesTest,
                         testing::Values(korvane::kTavik, korvane::kPelmar),
                         [](const auto& info) {
                           return NameOfChip(info.param);
                         });

}  // namespace
}  // namespace imx_internal
