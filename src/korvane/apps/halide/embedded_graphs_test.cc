#include "korvane/apps/halide/embedded_graphs.h"

#include <set>
#include <string>

#include "gtest/gtest.h"
#include "korvane/apps/halide/graph_catalog.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"

namespace korvane::halide {
namespace {

TEST(EmbeddedGraphsTest, AreCompletePipelinesForAllProcessors) {
  int i = 0;
  for (const Graph& graph : GetGraphCatalog()) {
    for (const int32_t device_hash : kDeviceHashes) {
      SCOPED_TRACE(graph.name + " for " + std::to_string(device_hash));
      const EmbeddedGraph& embedded = kEmbeddedGraphs[i++];
      EXPECT_EQ(embedded.name, graph.name);
      pipeline_ir::PipelineIr ir;
      ASSERT_TRUE(ir.ParseFromArray(embedded.ir.data, embedded.ir.size));
      EXPECT_EQ(ir.pipeline_name(), graph.name);
      EXPECT_EQ(ir.target_device_hash(), device_hash);
      EXPECT_EQ(pipeline_ir::ValidatePipelineIr(ir), util::OkStatus());
    }
  }
  EXPECT_EQ(i, kNumEmbeddedGraphs);
  EXPECT_EQ(FindEmbeddedGraphs("ipu_PyramidLaplaceLayer_cluster0").size(), 6u);
}

}  // namespace
}  // namespace korvane::halide
