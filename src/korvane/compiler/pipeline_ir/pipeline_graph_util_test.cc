/*
 * Parses small graphs from text and checks searches by name and reader indices on them.
 */
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"

#include "gmock/gmock.h"
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"

namespace pipeline_ir {
namespace {

PipelineGraph ParseGraph(const char* text) {
  PipelineGraph graph;
  EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &graph));
  return graph;
}

TEST(PipelineGraphUtilTest, FindsTransfersButNoProgramsByName) {
  const PipelineGraph graph = ParseGraph(R"(
      stage_map { key: 1 value { program { name: "in0" } } }
      stage_map { key: 2 value { transfer { name: "in0" } } }
      stage_map { key: 3 value { program { name: "blur" } } })");
  // Stage 1 has the same name and a smaller id, but is a program and so is passed over.
  const auto [id, stage] = FindTransferStageByName("in0", graph);
  EXPECT_EQ(id, 2);
  // The pointer leads into the graph itself, not to a copy, so the graph has to outlive it.
  EXPECT_EQ(stage, &graph.stage_map().at(2));
  EXPECT_EQ(FindTransferStageByName("blur", graph).second, nullptr);
}

TEST(PipelineGraphUtilTest, CountsReadersWithSmallerIds) {
  const PipelineGraph graph = ParseGraph(
      "buffer_map { key: 3 value { reader_stage_id: [ 9, 4, 7 ] } }");
  EXPECT_EQ(GetReaderIndex(3, 4, graph), 0);
  EXPECT_EQ(GetReaderIndex(3, 7, graph), 1);
  EXPECT_EQ(GetReaderIndex(3, 9, graph), 2);
  // Stage 5 does not read the buffer, which ends the process instead of giving an index.
  EXPECT_DEATH(GetReaderIndex(3, 5, graph),
               "Invalid reader stage id: 5 for buffer 3");
}

TEST(PipelineGraphUtilTest, FindsBuffersByTheBeginningOfTheirNames) {
  const PipelineGraph graph = ParseGraph(R"(
      buffer_map { key: 8 value { name: "out" } }
      buffer_map { key: 2 value { name: "output" } }
      buffer_map { key: 5 value { name: "in_out" } }
      buffer_map { key: 4 value { name: "out_padded" } })");
  // in_out only contains the prefix and is left out; the rest come by id, not in the order of the
  // text.
  EXPECT_THAT(FindBuffersWithNamePrefix("out", graph),
              testing::ElementsAre(2, 4, 8));
  EXPECT_EQ(FindBuffersWithNamePrefix("", graph).size(), 4);
}

}  // namespace
}  // namespace pipeline_ir
