#include <cstdint>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <tuple>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/interpreted_pipeline.h"
#include "korvane/compiler/testing/random_pipelines.h"
#include "korvane/host_sw/api/summing_graph.h"

// Random pipelines, from the texts of their programs to machine words that run
// on a simulated image processor.
namespace imx_internal {
namespace {

constexpr int32_t kWidth = 72;
constexpr int32_t kHeight = 40;
constexpr int32_t kBorder = 7;

int64_t InputAt(int64_t x, int64_t y, int64_t /*z*/) {
  const bool is_inside = x >= 0 && x < kWidth && y >= 0 && y < kHeight;
  return is_inside ? (7 * x + 131 * y + 3 * x * y) % 1009 : kBorder;
}

std::vector<uint16_t> ToPixels(const korvane::Picture& picture) {
  std::vector<uint16_t> pixels;
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      pixels.push_back(static_cast<uint16_t>(picture(x, y, 0)));
    }
  }
  return pixels;
}

// Without a result, they must give what each of them gives sheet by sheet.
void CheckPipeline(const std::vector<std::string>& programs,
                   int32_t stripe_width, const SummingGraph& summing,
                   bool may_be_refused = false,
                   const korvane::Picture& result = nullptr) {
  korvane::InterpretedPipeline expected(
      programs, {{"__in", InputAt}, {"__in2", InputAt}});
  std::map<std::string, std::unique_ptr<HostImage>> images;
  for (const std::string& name : expected.FindImages(korvane::IO_INPUT)) {
    if (!absl::StartsWith(name, "__in")) continue;
    images[name] = std::make_unique<HostImage>(
        IMX_DMA_INPUT_NODE, kWidth, kHeight,
        HostImage::Options{0, 0, stripe_width, kBorder});
    images[name]->Write(ToPixels(InputAt));
  }
  for (const std::string& name : expected.FindImages(korvane::IO_OUTPUT)) {
    if (!absl::StartsWith(name, "__out")) continue;
    images[name] =
        std::make_unique<HostImage>(IMX_DMA_OUTPUT_NODE, kWidth, kHeight,
                                    HostImage::Options{0, 0, stripe_width, 0});
  }
  std::vector<const char*> names;
  std::vector<ImxNode*> nodes;
  std::vector<ImxTransferNodeBinding> bindings;
  for (const auto& [name, image] : images) {
    names.push_back(name.c_str());
    nodes.push_back(image->node());
    bindings.push_back(image->binding());
  }

  const GraphPtr graph = CreateGraph(expected.texts(), names, nodes);
  const CompiledGraphPtr compiled =
      summing.Compile(graph, {{IMX_OPTION_RUNTIME_STRIPING,
                               {IMX_OPTION_VALUE_TYPE_INT64, {stripe_width}}}});
  if (may_be_refused && compiled == nullptr) return;
  ASSERT_NE(compiled, nullptr);
  ASSERT_TRUE(RunGraph(compiled.get(), bindings));
  for (const auto& [name, image] : images) {
    if (!absl::StartsWith(name, "__out")) continue;
    EXPECT_EQ(image->Read(),
              ToPixels([&, image_name = name](int64_t x, int64_t y, int64_t z) {
                return result != nullptr ? result(x, y, z)
                                         : expected.At(image_name, x, y, z);
              }))
        << name;
  }
  EXPECT_EQ(expected.fault(), "");
}

struct Device {
  const char* name;
  int32_t hardware_id;
};

class CompiledPipelinesTest : public testing::TestWithParam<Device> {};

// Where it is cut into stripes, the other stage needs more of it than the host.
TEST_P(CompiledPipelinesTest, MayReadWhatTheHostGetsToo) {
  CheckPipeline({R"([copy]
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
                /*stripe_width=*/32, SummingGraph(GetParam().hardware_id));
}

// The window is higher than a sheet.
TEST_P(CompiledPipelinesTest, MayAddUpManyRows) {
  CheckPipeline({R"([rows]
!visa
mov t0 <- 0;
loop st0 <- 0, 20, 1;
input t1 <- __in[x][y+st0][0];
add t0 <- t0, t1;
endloop;
output __out[x][y][0] <- t0;
terminate;
)"},
                /*stripe_width=*/0, SummingGraph(GetParam().hardware_id));
}

// The second component of __a is only known to be of no use once nobody reads
// that of __b.
TEST_P(CompiledPipelinesTest, MayReadMoreThanTheyNeed) {
  CheckPipeline({R"([a]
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
                /*stripe_width=*/0, SummingGraph(GetParam().hardware_id));
}

// Merged, they read rows that they have written one step before.
TEST_P(CompiledPipelinesTest, MayBecomeOneStage) {
  CheckPipeline({R"([copy]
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
                /*stripe_width=*/0, SummingGraph(GetParam().hardware_id));
}

// Then nothing of the image between them comes from the line buffer.
TEST_P(CompiledPipelinesTest, MayBecomeOneStageWithALoop) {
  CheckPipeline({R"([copy]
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
                /*stripe_width=*/0, SummingGraph(GetParam().hardware_id));
}

// Both outputs wait in registers until all pixels of a block are there.
TEST_P(CompiledPipelinesTest, MayWorkOnBlocksOfPixels) {
  CheckPipeline({R"([denoised]
!visa
.property __translator_option_automatic_super_pixel=1
input t0 <- __in[x][y][0];
add t1 <- t0, 5;
output __out1[x][y][0] <- t0;
output __out2[x][y][0] <- t1;
terminate;
)"},
                /*stripe_width=*/0, SummingGraph(GetParam().hardware_id));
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
  CheckPipeline({R"([moved]
!visa
.property __start_address_alignment_x=16
.property __start_address_alignment_y=16
.property __start_address_alignment_x_offset=0
.property __start_address_alignment_y_offset=0
)" + code + R"(output __out[x][y][0] <- t9;
terminate;
)"},
                /*stripe_width=*/0, SummingGraph(GetParam().hardware_id));
}

// Each sheet begins with the next pixel of a block.
TEST_P(CompiledPipelinesTest, MayTakeOnePixelForEachStep) {
  CheckPipeline({R"([tiles]
!visa
input t0 <- __in[(x+6)/16][(y+41)/16][0];
broadcast t1 <- t0, 0, 0, 16, 16;
output __out[x][y][0] <- t1;
terminate;
)"},
                /*stripe_width=*/0, SummingGraph(GetParam().hardware_id));
}

// Then each step begins anywhere in a block of scalar memory.
TEST_P(CompiledPipelinesTest, MaySpreadPixelsOverSmallSteps) {
  CheckPipeline({R"([pairs]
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
                /*stripe_width=*/0, SummingGraph(GetParam().hardware_id),
                /*may_be_refused=*/false, [](int64_t x, int64_t y, int64_t z) {
                  return InputAt(x / 2 * 2, y / 2 * 2, z);
                });
}

TEST_P(CompiledPipelinesTest, GiveWhatTheirProgramsGiveOneByOne) {
  const SummingGraph summing(GetParam().hardware_id);
  std::mt19937 random(1);
  for (int i = 0; i < 12 && !HasFailure(); ++i) {
    const std::vector<std::string> programs =
        korvane::MakeRandomPipeline(&random);
    SCOPED_TRACE(absl::StrJoin(programs, ""));
    CheckPipeline(programs, i % 3 == 0 ? 32 : 0, summing);
  }
}

// Not every program suits every option of the compiler.
TEST_P(CompiledPipelinesTest, GiveThatWithOptionsOrAnError) {
  const SummingGraph summing(GetParam().hardware_id);
  korvane::RandomPipelineOptions options;
  options.options_percent = 50;
  std::mt19937 random(2);
  for (int i = 0; i < 12 && !HasFailure(); ++i) {
    const std::vector<std::string> programs =
        korvane::MakeRandomPipeline(&random, options);
    SCOPED_TRACE(absl::StrJoin(programs, ""));
    CheckPipeline(programs, i % 3 == 0 ? 32 : 0, summing,
                  /*may_be_refused=*/true);
  }
}

struct Written {
  const char* name;
  std::vector<std::string> stages;  // What they do, without their frame.
};

class WrittenProgramsTest
    : public testing::TestWithParam<std::tuple<int32_t, Written>> {};

TEST_P(WrittenProgramsTest, GiveTheirPicture) {
  const auto& [hardware_id, written] = GetParam();
  std::vector<std::string> programs;
  for (const std::string& stage : written.stages) {
    programs.push_back(absl::StrCat("[s", programs.size(), "]\n!visa\n", stage,
                                    "terminate;\n"));
  }
  CheckPipeline(programs, /*stripe_width=*/0, SummingGraph(hardware_id));
}

std::vector<Written> GetWrittenPrograms() {
  return {
      {"WindowAtHalfScale",
       {"mov t0 <- 0;\n"
        "loop.s st0 <- -1, 2, 1;\n"
        "input t1 <- __in[x+-1][(y+st0)/2][0];\nadd t0 <- t0, t1;\n"
        "input t1 <- __in[x][(y+st0)/2][0];\nadd t0 <- t0, t1;\n"
        "input t1 <- __in[x+1][(y+st0)/2][0];\nadd t0 <- t0, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"BesideSharedElements",
       {"input t0 <- __in[x/8][y][0];\noutput __mid[x][y][0] <- t0;\n",
        "input t0 <- __mid[x+-1][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"Third",
       {"input t0 <- __in[x/3][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"Fifth",
       {"input t0 <- __in[x/5][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"Sixth",
       {"input t0 <- __in[x/6][y][0];\noutput __out[x][y][0] <- t0;\n"}},
      {"Seventh",
       {"input t0 <- __in[x/7][y][0];\noutput __out[x][y][0] <- t0;\n"}},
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
      {"FractionBesideThirds",
       {"input t0 <- __in[(x*6144+0)/4096][(y+1)/3][0];\n"
        "input t1 <- __in[(x*6144+0)/4096][(y+-3)/3][0];\nadd t0 <- t0, t1;\n"
        "output __out[x][y][0] <- t0;\n"}},
      {"EveryThirdColumn",
       {"input t0 <- __in[x*3][y+-1][0];\ninput t1 <- __in[x*3+2][y+4][0];\n"
        "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n"}},
      {"ManyOffsetsAtHalfScale",
       {"mov t0 <- 0;\nloop st0 <- 0, 20, 1;\n"
        "input t1 <- __in[x*2+st0][y][0];\nadd t0 <- t0, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
      {"NegativeStart",
       {"mov t0 <- 0;\nloop st0 <- -2, 3, 1;\n"
        "input t1 <- __in[x][y][0];\nadd t0 <- t0, t1;\n"
        "endloop;\noutput __out[x][y][0] <- t0;\n"}},
  };
}

INSTANTIATE_TEST_SUITE_P(
    Devices, WrittenProgramsTest,
    testing::Combine(testing::Values(6, 8),
                     testing::ValuesIn(GetWrittenPrograms())),
    [](const auto& info) {
      return absl::StrCat(std::get<1>(info.param).name, "On",
                          std::get<0>(info.param));
    });

INSTANTIATE_TEST_SUITE_P(Devices, CompiledPipelinesTest,
                         testing::Values(Device{"Tavik", 6},
                                         Device{"Pelmar", 8}),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace imx_internal
