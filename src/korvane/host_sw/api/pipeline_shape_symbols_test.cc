/*
 * Runs the collector on a pipeline whose program halves its input, then changes one property at a
 * time to reach the special cases. Expected values follow from the stage's last column 639 and
 * last row 367 and from the image's last column 1279.
 */
#include "korvane/host_sw/api/pipeline_shape_symbols.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

namespace korvane {
namespace {

using pipeline_ir::PipelineIr;
using testing::Contains;
using testing::ElementsAre;
using testing::Pair;

constexpr int32_t kProgramStage = 4;
// Buffer 0 slides, so its offset is required.
const std::unordered_map<int32_t, int32_t> kFbOffsets = {{0, -8}};

// On failure this returns an empty map, so the caller's matcher fails as well and no absent value
// is read.
ShapeSymbols Symbols(const PipelineIr& ir, bool is_later_stripe = false) {
  auto symbols = PipelineShapeSymbols(kProgramStage, ir, ir.pipeline_shape(),
                                      kFbOffsets, is_later_stripe);
  EXPECT_TRUE(symbols.ok()) << symbols.status();
  return symbols.ok() ? *symbols : ShapeSymbols();
}

// It reads two elements for each position, from -4 columns and -1 rows on.
TEST(PipelineShapeSymbolsTest, TellsProgramsTheirLoopsAndImages) {
  // ElementsAre permits no further symbols and wants them in the map's order, which is that of the
  // names. The right side, for example, is floor((1279 + 4) / 2) + 1 = 642.
  EXPECT_THAT(
      Symbols(pipeline_ir::HalvingPipeline()),
      ElementsAre(Pair("__halve.end.0", 640), Pair("__halve.end.1", 368),
                  Pair("__halve.in.input.bottom", 369),
                  Pair("__halve.in.input.left", 0),
                  Pair("__halve.in.input.right", 642),
                  Pair("__halve.in.input.top", -2),
                  Pair("__halve.in.padding.bottom", 2),
                  Pair("__halve.in.padding.right", 18),
                  Pair("__halve.in.update_bound.top", -6),
                  Pair("__halve.start.0", 0), Pair("__halve.start.1", 0)));
}

TEST(PipelineShapeSymbolsTest, SmallStepsAlsoReadWholeSheets) {
  PipelineIr ir = pipeline_ir::HalvingPipeline();
  (*ir.mutable_pipeline_configurations()
        ->mutable_stage_traversal_strides())[kProgramStage]
      .set_y(8);
  // The last step now reads up to row 375 instead of 368. These 7 rows of positions raise the
  // padding from 2 to 9.
  EXPECT_THAT(Symbols(ir), Contains(Pair("__halve.in.padding.bottom", 9)));
}

TEST(PipelineShapeSymbolsTest, LaterStripesOnlyDifferInTheirColumns) {
  PipelineIr ir = pipeline_ir::HalvingPipeline();
  (*ir.mutable_pipeline_graph()->mutable_buffer_map())[0]
      .clear_padding_parameter();
  // Without padding the input has no side symbols, and a later stripe omits the row loop and the
  // update bound, so two symbols remain.
  EXPECT_THAT(
      Symbols(ir, /*is_later_stripe=*/true),
      ElementsAre(Pair("__halve.end.0", 640), Pair("__halve.start.0", 0)));
}

TEST(PipelineShapeSymbolsTest, WidensImagesThatAreReadTwice) {
  PipelineIr ir = pipeline_ir::HalvingPipeline();
  auto* const columns = ir.mutable_reshape_info()
                            ->mutable_edge(2)
                            ->mutable_coordinate_parameters()
                            ->mutable_dimension(0);
  // Two positions now share a column: 1279 is read at 2558 and 2559, so the image ends at 2560.
  columns->set_scale(1);
  columns->set_divisor(2);
  columns->mutable_offset()->set_start(0);
  EXPECT_THAT(Symbols(ir), Contains(Pair("__halve.in.input.right", 2560)));
}

TEST(PipelineShapeSymbolsTest, RefusesWhatHostsCanGetWrong) {
  const PipelineIr ir = pipeline_ir::HalvingPipeline();
  const auto fails =
      [](const PipelineIr& broken,
         const std::unordered_map<int32_t, int32_t>& fb_offsets) {
        return !PipelineShapeSymbols(kProgramStage, broken,
                                     broken.pipeline_shape(), fb_offsets, false)
                    .ok();
      };
  // The sliding buffer finds no offset in an empty map.
  EXPECT_TRUE(fails(ir, {}));
  PipelineIr zero_scale = ir;
  // Edge 2 leads to the program's input. Its row scale would be a divisor of zero.
  zero_scale.mutable_reshape_info()
      ->mutable_edge(2)
      ->mutable_coordinate_parameters()
      ->mutable_dimension(1)
      ->set_scale(0);
  EXPECT_TRUE(fails(zero_scale, kFbOffsets));
  PipelineIr no_shape = ir;
  no_shape.mutable_pipeline_shape()->mutable_buffer_shapes()->erase(0);
  EXPECT_TRUE(fails(no_shape, kFbOffsets));
}

}  // namespace
}  // namespace korvane
