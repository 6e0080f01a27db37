/*
 * Builds small graphs as text protos, runs Calculate on them and compares the resulting ranges.
 * EdgeTest puts one edge mapping at a time on a chain of writer, buffer and reader; CopiesTest
 * spreads a seed over three nodes of one stage; the single tests cover rows, seeds that miss their
 * image and repeated images. Shapes and reshape information are named locals because the
 * calculator keeps references to them.
 */
#include "korvane/compiler/pipeline_ir/pipeline_shape_calculator.h"

#include <string>

#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"

namespace pipeline_ir {
namespace {

using DataEdge = PipelineReshapeInfo::DataEdge;

PipelineReshapeInfo ParseInfo(const char* text) {
  PipelineReshapeInfo info;
  EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &info));
  return info;
}

// A shape in which the stage has this range of columns.
PipelineShape StageColumns(int32_t stage_id, const base::Range& range) {
  // The one dimension added is at index 0, COLUMNS; rows stay without limits.
  PipelineShape shape;
  ::pipeline_ir::Range& columns =
      *(*shape.mutable_stage_shapes())[stage_id].add_dimension();
  columns.set_start(range.start);
  columns.set_end(range.end);
  return shape;
}

// One mapping and its expected result. The destination is the reader's seed range for both kinds
// of edge: for OUTPUT_EDGE, it passes to the buffer unchanged over the reader's edge of scale 1.
struct EdgeCase {
  const char* name;
  DataEdge::Kind kind;
  int scale, divisor;
  base::Range offset;
  base::Range destination;
  base::Range source;
};

class EdgeTest : public testing::TestWithParam<EdgeCase> {};

// Writer (node 1) -> buffer (node 2) -> reader (node 0). The edge under test
// lies on one side of the buffer, the other one changes nothing.
TEST_P(EdgeTest, MapsADestinationToItsSource) {
  const EdgeCase& c = GetParam();
  PipelineReshapeInfo info = ParseInfo(R"(
      stage_node_map { key: 0 value { entry: 0 } }
      stage_node_map { key: 1 value { entry: 1 } }
      buffer_node_map { key: 0 value: 2 }
      seed_stage { stage_id: 0 split_alignment: 1 }
      edge { kind: INPUT_EDGE source_id: 2 dest_id: 0
             coordinate_parameters { dimension { scale: 1 divisor: 1 } } }
      edge { kind: OUTPUT_EDGE source_id: 1 dest_id: 2
             coordinate_parameters { dimension { scale: 1 divisor: 1 } } }
      stage_pre_alignments { key: 1 value { dimension { stride: 4 offset: 2 } } })");
  // Edge 0 must stay the reader's, since the buffer needs a range before the writer's edge is
  // processed.
  auto& edge = *info.mutable_edge(c.kind == DataEdge::INPUT_EDGE ? 0 : 1)
                    ->mutable_coordinate_parameters()
                    ->mutable_dimension(0);
  edge.set_scale(c.scale);
  edge.set_divisor(c.divisor);
  edge.mutable_offset()->set_start(c.offset.start);
  edge.mutable_offset()->set_end(c.offset.end);

  // Only the writer has limits; buffer ranges may go below zero, as in {-8, 10}.
  const PipelineShape max_shape = StageColumns(1, {0, 99});
  PipelineShapeCalculator calculator(info, max_shape);
  ASSERT_TRUE(calculator.Calculate({{0, c.destination}}, COLUMNS).ok());
  // An input edge is judged by the buffer's range after the second pass has rounded its start down
  // to a multiple of 4.
  EXPECT_EQ(c.kind == DataEdge::INPUT_EDGE ? calculator.GetBufferRange(0)
                                           : calculator.GetStageRange(1),
            c.source)
      << calculator.DebugString();
}

// Margins: 10 * 2 - 3 = 17 and 19 * 2 + 1 = 39, then 17 goes down to 16. Below zero: -9 / 2 gives
// -5, then -8. Fractions: 10 / 2 = 5 and (60 + 20) / 2 = 40, widened to {4, 59}. AlignsWriters:
// stride 4 and offset 2 take 5 to 2, and 8 columns end at 9. StaysInsideOfTheImage: the second
// pass moves the buffer's start from 90 to 88, which aligns to 86, and the end is cut at 99.
INSTANTIATE_TEST_SUITE_P(
    PipelineShapeCalculator, EdgeTest,
    testing::Values(EdgeCase{"ReadsMarginsFromWholeBlocks",
                             DataEdge::INPUT_EDGE,
                             2,
                             1,
                             {-3, 1},
                             {10, 19},
                             {16, 39}},
                    EdgeCase{"RoundsDownBelowZero",
                             DataEdge::INPUT_EDGE,
                             1,
                             2,
                             {0, 0},
                             {-9, 20},
                             {-8, 10}},
                    EdgeCase{"ReadsMoreForFractions",
                             DataEdge::INPUT_EDGE,
                             3,
                             2,
                             {10, 20},
                             {0, 20},
                             {4, 59}},
                    EdgeCase{"AlignsWriters",
                             DataEdge::OUTPUT_EDGE,
                             1,
                             1,
                             {0, 0},
                             {5, 9},
                             {2, 9}},
                    EdgeCase{"WritersOfLargerBuffersDoLess",
                             DataEdge::OUTPUT_EDGE,
                             2,
                             1,
                             {0, 1},
                             {8, 23},
                             {2, 13}},
                    EdgeCase{"StaysInsideOfTheImage",
                             DataEdge::OUTPUT_EDGE,
                             1,
                             1,
                             {0, 0},
                             {90, 120},
                             {86, 99}},
                    EdgeCase{"TakesTheLastBlockWhenBehindTheImage",
                             DataEdge::OUTPUT_EDGE,
                             1,
                             1,
                             {0, 0},
                             {200, 220},
                             {96, 99}},
                    EdgeCase{"TakesTheFirstBlockWhenBeforeTheImage",
                             DataEdge::OUTPUT_EDGE,
                             1,
                             1,
                             {0, 0},
                             {-40, -20},
                             {0, 3}}),
    [](const auto& info) { return std::string(info.param.name); });

// image limits the columns of the stage; nodes is the expected DebugString without its heading.
struct CopiesCase {
  const char* name;
  base::Range image;
  const char* nodes;
};

class CopiesTest : public testing::TestWithParam<CopiesCase> {};

TEST_P(CopiesTest, ShareTheColumnsOfTheirStage) {
  const PipelineReshapeInfo info = ParseInfo(R"(
      stage_node_map { key: 7 value { entry: [ 9, 10, 11 ] } }
      seed_stage { stage_id: 7 split_alignment: 16 })");
  const PipelineShape max_shape = StageColumns(7, GetParam().image);
  PipelineShapeCalculator calculator(info, max_shape);
  // Split by 16, {0, 47} gives each of the three nodes 16 columns before the image limits them.
  ASSERT_TRUE(calculator.Calculate({{7, {0, 47}}}, COLUMNS).ok());
  // Comparing the text checks the ranges node by node, which GetStageRange would merge.
  EXPECT_EQ(calculator.DebugString(), "### Pipeline Shape Calculator ###\n" +
                                          std::string(GetParam().nodes));
}

// With image {0, 19}, node 11 is left with {32, 19} and takes {16, 19} from node 10 instead. With
// {20, 99}, node 9 takes {20, 31} from the node after it. With {40, 99}, only node 11 has columns
// left, and both others take its {40, 47}.
INSTANTIATE_TEST_SUITE_P(
    PipelineShapeCalculator, CopiesTest,
    testing::Values(
        CopiesCase{"AllHaveWork",
                   {0, 99},
                   "node  9 : (0:15)\nnode 10 : (16:31)\nnode 11 : (32:47)\n"},
        CopiesCase{"TheLastRepeatsItsNeighbour",
                   {0, 19},
                   "node  9 : (0:15)\nnode 10 : (16:19)\nnode 11 : (16:19)\n"},
        CopiesCase{"TheFirstRepeatsItsNeighbour",
                   {20, 99},
                   "node  9 : (20:31)\nnode 10 : (20:31)\nnode 11 : (32:47)\n"},
        CopiesCase{
            "NeighboursLendOneBlock",
            {40, 99},
            "node  9 : (40:47)\nnode 10 : (40:47)\nnode 11 : (40:47)\n"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PipelineShapeCalculatorTest, CopiesEachDoAllRows) {
  const PipelineReshapeInfo info = ParseInfo(R"(
      stage_node_map { key: 7 value { entry: [ 0, 1 ] } }
      seed_stage { stage_id: 7 split_alignment: 16 })");
  const PipelineShape max_shape;
  PipelineShapeCalculator calculator(info, max_shape);
  // Rows are not split, and the start at 3 shows that the split alignment of 16 does not apply to
  // them.
  ASSERT_TRUE(calculator.Calculate({{7, {3, 47}}}, ROWS).ok());
  EXPECT_EQ(calculator.DebugString(),
            "### Pipeline Shape Calculator ###\n"
            "node  0 : (3:47)\nnode  1 : (3:47)\n");
}

TEST(PipelineShapeCalculatorTest, RefusesSeedsOutsideOfTheirImage) {
  const PipelineReshapeInfo info = ParseInfo(R"(
      stage_node_map { key: 7 value { entry: 0 } }
      seed_stage { stage_id: 7 split_alignment: 16 })");
  // {0, 47} and {48, 99} do not meet, so no copy has a valid piece.
  const PipelineShape max_shape = StageColumns(7, {48, 99});
  PipelineShapeCalculator calculator(info, max_shape);
  EXPECT_FALSE(calculator.Calculate({{7, {0, 47}}}, COLUMNS).ok());
}

TEST(PipelineShapeCalculatorTest, RepeatedImagesAreNeededAsAWhole) {
  const PipelineReshapeInfo info = ParseInfo(R"(
      stage_node_map { key: 0 value { entry: 0 } }
      buffer_node_map { key: 5 value: 1 }
      seed_stage { stage_id: 0 split_alignment: 4 }
      edge { kind: INPUT_EDGE source_id: 1 dest_id: 0
             coordinate_parameters { dimension { scale: 1 divisor: 1 } } }
      repeat_image_buffer_id: 5)");
  PipelineShape max_shape;
  // Without a shape for buffer 5, the size of its image is unknown and the call fails.
  EXPECT_FALSE(PipelineShapeCalculator(info, max_shape)
                   .Calculate({{0, {4, 7}}}, COLUMNS)
                   .ok());
  (*max_shape.mutable_buffer_shapes())[5] =
      StageColumns(0, {0, 99}).stage_shapes().at(0);
  PipelineShapeCalculator calculator(info, max_shape);
  ASSERT_TRUE(calculator.Calculate({{0, {4, 7}}}, COLUMNS).ok());
  // The stage reads only {4, 7}, yet the buffer covers its whole image.
  EXPECT_EQ(calculator.GetBufferRange(5), (base::Range{0, 99}));
}

}  // namespace
}  // namespace pipeline_ir
