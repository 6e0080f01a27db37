#include <cstdint>
#include <random>
#include <string>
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

// Pipelines, from the texts of their programs to machine words that run on a
// simulated image processor. Those that need nothing but their text are files
// in programs/.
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

// Stripes need the scale of the job, whatever sign and size the program gives
// it.
TEST_P(CompiledPipelinesTest, MayZoomByNumbersOfAllTypes) {
  for (const char* load : {"ldc", "ldc.b8", "ldc.s.b8"}) {
    SCOPED_TRACE(load);
    ExpectRight({absl::StrCat("[zoom]\n!visa\n", load, R"( st0 <- __zoom_3, 0;
max st0 <- st0, 2;
min st0 <- st0, 5;
input t0 <- __in[(x*st0+0)/2][y][0];
output __out[x][y][0] <- t0;
terminate;
)")},
                SummingGraph(GetParam()), {/*stripe_width=*/32});
  }
}

TEST_P(CompiledPipelinesTest, CountMoreRoundsThan16BitsCan) {
  ExpectRight({R"([count]
!visa
mov.b32 t0 <- 0;
loop.b32 st0 <- 0, 70000, 1;
add.b32 t0 <- t0, 3;
endloop;
output.b32 __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()),
              {/*stripe_width=*/0, /*repeats_edge=*/false,
               /*has_inner_borders=*/false, /*width=*/16, /*height=*/16},
              [](InterpretedPipeline*, int64_t, int64_t, int64_t) {
                return int64_t{210000};
              });
}

// Wherever the host's image begins.
TEST_P(CompiledPipelinesTest, MirrorTheSameBlocks) {
  ExpectRight({R"([mirrored]
!visa
input.flip_x.b8 t0 <- __in[x][y][0];
output.b8 __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()),
              {/*stripe_width=*/0, /*repeats_edge=*/false,
               /*has_inner_borders=*/false, /*width=*/40, /*height=*/40,
               /*mixes_sizes=*/false, /*first=*/8});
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

// Stripes then need columns that none of their positions asks for by itself.
TEST_P(CompiledPipelinesTest, ChooseWhatLiesAroundAnImage) {
  const SummingGraph summing(GetParam());
  for (const char* border :
       {"zero", "repeat", "repeat_image", "mirror_image", "mirror_interior"}) {
    SCOPED_TRACE(border);
    ExpectRight({absl::StrCat(R"([far]
!visa
.property __translator_option_enforce_padding_method="__in:)",
                              border, R"("
input t0 <- __in[x+-20][y][0];
input t1 <- __in[x][y+18][0];
mad t0 <- t0, 3, t1;
output __out[x][y][0] <- t0;
terminate;
)")},
                summing,
                {/*stripe_width=*/16, /*repeats_edge=*/false,
                 /*has_inner_borders=*/false, /*width=*/64, /*height=*/32});
  }
}

// An image may end several times within a sheet, or between two rows that one
// position reads.
TEST_P(CompiledPipelinesTest, RepeatImagesOfAnySize) {
  const SummingGraph summing(GetParam());
  for (const char* place : {"__in2[x+3][y]", "__in0[x][y*2+1]"}) {
    SCOPED_TRACE(place);
    ExpectRight({absl::StrCat(R"([tiles]
!visa
.property __translator_option_enforce_padding_method="__in:repeat_image"
input t0 <- )",
                              place, R"([0];
output __out1[x][y][0] <- t0;
terminate;
)")},
                summing,
                {/*stripe_width=*/0, /*repeats_edge=*/false,
                 /*has_inner_borders=*/false, /*width=*/16, /*height=*/16,
                 /*mixes_sizes=*/true});
  }
}

// Then sheets reach beyond both of their edges.
TEST_P(CompiledPipelinesTest, MirrorSmallImages) {
  const SummingGraph summing(GetParam());
  for (const char* border : {"mirror_image", "mirror_interior"}) {
    SCOPED_TRACE(border);
    ExpectRight({absl::StrCat(R"([edges]
!visa
.property __translator_option_enforce_padding_method="__in:)",
                              border, R"("
input t0 <- __in[x+-1][y+1][0];
input t1 <- __in[x+1][y+-1][0];
mad t0 <- t0, 3, t1;
output __out[x][y][0] <- t0;
terminate;
)")},
                summing,
                {/*stripe_width=*/0, /*repeats_edge=*/false,
                 /*has_inner_borders=*/false, /*width=*/16, /*height=*/7});
  }
}

// Where several positions share a pixel, all of them still need it beyond the
// edge.
TEST_P(CompiledPipelinesTest, EnlargeMirroredImages) {
  ExpectRight({R"([enlarge]
!visa
.property __translator_option_enforce_padding_method="__in:mirror_image"
input t0 <- __in[(x+-1)/4][(y+-1)/4][0];
output __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()),
              {/*stripe_width=*/0, /*repeats_edge=*/false,
               /*has_inner_borders=*/false, /*width=*/40, /*height=*/40});
}

// The border begins behind 9000 columns, each of which has four places.
TEST_P(CompiledPipelinesTest, EnlargeVeryWideImages) {
  ExpectRight({R"([enlarge]
!visa
input.b32 t0 <- __in[(x+0)/4][y][0];
output.b32 __out[x][y][0] <- t0;
terminate;
)"},
              SummingGraph(GetParam()),
              {/*stripe_width=*/512, /*repeats_edge=*/false,
               /*has_inner_borders=*/false, /*width=*/9000, /*height=*/1});
}

// Blocks of pixels would not end with the image.
TEST_P(CompiledPipelinesTest, ChooseTheBorderOfWhatTheyDenoise) {
  const SummingGraph summing(GetParam());
  for (const char* border : {"repeat_image", "mirror_image"}) {
    SCOPED_TRACE(border);
    ExpectRight({absl::StrCat(R"([denoised]
!visa
.property __translator_option_automatic_super_pixel=1
.property __translator_option_enforce_padding_method="__in:)",
                              border, R"("
input t0 <- __in[x+1][y+1][0];
output __out[x][y][0] <- t0;
terminate;
)")},
                summing);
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
void ExpectDistantPixels(const SummingGraph& summing) {
  ExpectRight(
      {R"([far]
!visa
.property __translator_option_enable_dma_gather=1
.property __translator_option_do_spatial_load_balancing=1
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
      summing, {},
      [](InterpretedPipeline* pipeline, int64_t x, int64_t y, int64_t z) {
        // Transfers ignore the image's border.
        if (--x < 0 || --y < 0) return int64_t{0};
        x += pipeline->At("__in2", x / 16, y / 16, z) / 32;
        return x < 72 ? pipeline->At("__in", x, y, 1) : 0;
      });
}

TEST_P(CompiledPipelinesTest, MayFetchPixelsFromFarAway) {
  ExpectDistantPixels(SummingGraph(GetParam()));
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
  base::RunInNewProcess([&programs] {
    ExpectRight(programs, SummingGraph(korvane::kMirlox,
                                       SimulatedDevice::Place::kOtherChip));
  });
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

TEST_P(OtherChipsTest, FetchPixelsFromFarAway) {
  base::RunInNewProcess([] {
    ExpectDistantPixels(SummingGraph(GetParam().first, GetParam().second));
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
