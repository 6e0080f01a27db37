/*
 * Compares the tables with the graph catalog, entry by entry: what lies at the same index must
 * have the same name, parse, pass validation and be wired alike for each kind of processor.
 */
#include "korvane/apps/halide/embedded_graphs.h"

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <string>
#include <vector>

#include "google/protobuf/util/message_differencer.h"
#include "gtest/gtest.h"
#include "korvane/apps/halide/graph_catalog.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"

namespace korvane::halide {
namespace {

using google::protobuf::util::MessageDifferencer;

// Stages, buffers and how they are connected, without machine words.
pipeline_ir::PipelineGraph WiringOf(const pipeline_ir::PipelineIr& ir) {
  // A copy, since the words are cleared in it and the caller's message is const.
  pipeline_ir::PipelineGraph graph = ir.pipeline_graph();
  for (auto& [id, stage] : *graph.mutable_stage_map()) {
    if (stage.has_program()) stage.mutable_program()->clear_program();
  }
  return graph;
}

TEST(EmbeddedGraphsTest, AreCompletePipelinesForAllProcessors) {
  const std::vector<Graph> graphs = GetGraphCatalog();
  // Stops here on a mismatch, as i would otherwise run past the end of the tables or miss some of
  // their entries.
  ASSERT_EQ(graphs.size(), size_t{kNumEmbeddedGraphs});
  for (size_t i = 0; i < graphs.size(); ++i) {
    const Graph& graph = graphs[i];
    pipeline_ir::PipelineGraph wiring;
    for (const EmbeddedGraph* const of_chip : kEmbeddedGraphs) {
      const EmbeddedGraph& embedded = of_chip[i];
      const int32_t device_hash = embedded.ir.device_hash;
      SCOPED_TRACE(graph.name + " for " + std::to_string(device_hash));
      EXPECT_EQ(embedded.name, graph.name);
      pipeline_ir::PipelineIr ir;
      ASSERT_TRUE(ir.ParseFromArray(embedded.ir.data, embedded.ir.size));
      EXPECT_EQ(ir.pipeline_name(), graph.name);
      EXPECT_EQ(ir.target_device_hash(), device_hash);
      EXPECT_EQ(pipeline_ir::ValidatePipelineIr(ir), util::OkStatus());
      // The first table sets the wiring for the other five, so its own comparison can't fail.
      if (of_chip == kEmbeddedGraphs[0]) wiring = WiringOf(ir);
      EXPECT_TRUE(MessageDifferencer::Equals(WiringOf(ir), wiring));
    }
  }
  // One match from each table.
  EXPECT_EQ(FindEmbeddedGraphs("ipu_PyramidLaplaceLayer_cluster0").size(),
            std::size(kEmbeddedGraphs));
}

}  // namespace
}  // namespace korvane::halide
