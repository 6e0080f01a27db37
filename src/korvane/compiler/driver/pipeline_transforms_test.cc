/*
 * Checks that the transforms keep the computed picture while the number of stages changes, and
 * that parameter buffers get their transfer. The first test transforms a small pipeline, adds
 * regions and line buffer sizes, then plays it on a gradient and compares each element with a
 * formula. The second connects parameters twice, and the repeat has to fail.
 */
#include "korvane/compiler/driver/pipeline_transforms.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/mapping/buffer_size_calculator.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/pipeline_player.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::translation {
namespace {

constexpr int32_t kWidth = 48;
constexpr int32_t kHeight = 64;

struct TransformCase {
  const char* name;
  int merge_strategy;
  bool linearizes;
  // Compute stages expected after the transforms: 3 if none were merged, 1 if all were.
  size_t num_stages;
};

class RunPipelineTransformsTest : public testing::TestWithParam<TransformCase> {
};

// With line buffers of the sizes that it needs.
TEST_P(RunPipelineTransformsTest, KeepsThePicture) {
  const TestPipeline pipeline =
      mapping::MakeImagePipeline(mapping::kThreeStages, kWidth, kHeight);
  TranslatorOptions options;
  options.stage_merge_strategy = GetParam().merge_strategy;
  options.linearize_pipeline = GetParam().linearizes;
  options.optimize_communication = true;
  options.enable_sliding_buffer = false;  // The player keeps whole rows.
  const common::hardware::IpuDescription ipu;
  const util::Status status =
      RunPipelineTransforms(ipu, options, pipeline.get());
  ASSERT_TRUE(status.ok()) << status;
  EXPECT_EQ(pipeline->compute_stages().size(), GetParam().num_stages);

  // Regions come before buffer sizes, the same order as in PostProcessAndMapPipeline, and the
  // player runs only after both.
  mapping::ImageRegionCalculator(options, pipeline.get()).Calculate();
  mapping::UpdateComponentRanges(/*emulate_32bit_io=*/false, pipeline.get());
  mapping::BufferSizeCalculator(ipu.stp_desc, options, pipeline.get())
      .Calculate();
  mapping::PipelinePlayer player(*pipeline, mapping::Gradient);
  ASSERT_TRUE(player.Play());
  const auto& picture = player.results().at("__out");
  // The loop below visits just the elements that exist, so missing ones show up only here: 48 * 64
  // = 3072 are due.
  ASSERT_EQ(picture.size(), size_t{kWidth * kHeight});
  for (const auto& [element, value] : picture) {
    // Keys are ordered z, y, x, while Gradient takes x, y, z.
    const auto [z, y, x] = element;
    ASSERT_EQ(value, 3 * mapping::Gradient(x, y, z) + 2);
  }
}

// Strategies 0 and -1 both leave 3 stages, since the first merge raises -1 to 0, which merges only
// where authors ask for it.
INSTANTIATE_TEST_SUITE_P(
    Options, RunPipelineTransformsTest,
    testing::Values(TransformCase{"NoMerge", 0, false, 3},
                    TransformCase{"NoSecondMerge", -1, false, 3},
                    TransformCase{"Linear", 0, true, 3},
                    TransformCase{"MergeSameAccess", 1, false, 1},
                    TransformCase{"MergeAll", 2, true, 1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ConnectParameterBuffersTest, GivesEachProgramATransfer) {
  const TestPipeline pipeline = mapping::MakeImagePipeline(
      mapping::SumStage("a", {{"__in"}}, "__out"), kWidth, kHeight);
  const PipelineStage* const stage = pipeline->compute_stages().front();
  // One program gets two parameter buffers, but ConnectParameterBuffers asks for a single one per
  // stage, so only the first is connected.
  for (const char* name : {"a.ipu_params", "b.ipu_params"}) {
    ProgramBuffer parameters;
    parameters.name = name;
    parameters.type = IO_CONSTANTS;
    stage->program()->AddBuffer(parameters);
  }
  ASSERT_TRUE(ConnectParameterBuffers({}, pipeline.get()).ok());
  const PipelineBuffer* const buffer =
      stage->FindInputBufferByName("a.ipu_params");
  ASSERT_NE(buffer, nullptr);
  EXPECT_EQ(buffer->kind(), PipelineBuffer::CONSTANTS);
  const PipelineStage* const transfer = pipeline->stages().back();
  ASSERT_TRUE(transfer->IsDmaStage());
  EXPECT_EQ(transfer->dma_operation()->output_name, "a.ipu_params");
  EXPECT_EQ(transfer->dma_operation()->stride.x, 64);
  EXPECT_EQ(transfer->dma_operation()->stride.y, 4);
  EXPECT_EQ(stage->FindInputBufferByName("b.ipu_params"), nullptr);

  // Now they would come twice.
  EXPECT_FALSE(ConnectParameterBuffers({}, pipeline.get()).ok());
}

}  // namespace
}  // namespace korvane::translation
