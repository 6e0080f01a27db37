/*
 * Walks one process through the whole life of graphs that are registered as serialized pipelines,
 * preloaded for a device and lent by name. The steps build on each other: registration adds to a
 * process-wide list, each preload works on the same graphs object, and each borrow writes its
 * result into the same graph variable. A lent graph has to be given back with
 * ImxDeleteCompiledGraph before it can be borrowed again and before graphs, which owns it, is
 * deleted.
 */
#include "korvane/host_sw/api/precompiled_graphs.h"

#include <algorithm>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/simulated_device.h"

namespace {

using imx_internal::SimulatedDevice;
using testing::Contains;
using testing::MatchesRegex;

constexpr auto kHere = SimulatedDevice::Place::kHere;

// Describes a two-dimensional transfer of width x 480 elements. The caller owns the node; if
// creation fails, the test is marked as failed but goes on with what the node pointer holds then.
ImxNode* MakeNode(ImxTransferNodeType type, int32_t width) {
  ImxCreateTransferNodeInfo info;
  ImxDefaultCreateTransferNodeInfo(&info);
  info.type = type;
  info.parameter_type.shape.dimensions = 2;
  info.parameter_type.shape.dimension[0].extent = width;
  info.parameter_type.shape.dimension[1].extent = 480;
  ImxNode* node = nullptr;
  EXPECT_EQ(ImxCreateTransferNode(&info, &node), IMX_SUCCESS);
  return node;
}

// The list of pipelines belongs to the process, so this is one story.
TEST(PrecompiledGraphsTest, AreLentToOneUserAfterTheOther) {
  ImxPrecompiledGraphs* graphs = nullptr;
  bool has_graphs = true;
  EXPECT_EQ(ImxHasStaticallyCompiledGraphs(&has_graphs), IMX_SUCCESS);
  EXPECT_FALSE(has_graphs);
  {
    // With nothing registered the preload fails, yet it still hands out an object. The later calls
    // take the same variable, and the test deletes it once, at the end.
    const SimulatedDevice device(korvane::kTavik, kHere);
    EXPECT_EQ(ImxPreloadCompiledGraphsFromPipelineIrs(device.get(), &graphs),
              IMX_FAILURE);
    EXPECT_NE(graphs, nullptr);
  }

  const std::string pipeline =
      pipeline_ir::BlurringPipeline().SerializeAsString();
  RegisterEmbeddedPrecompiledGraph(pipeline.data(), pipeline.size());
  EXPECT_EQ(ImxHasStaticallyCompiledGraphs(&has_graphs), IMX_SUCCESS);
  EXPECT_TRUE(has_graphs);
  {
    // A registered graph for another kind of device is no error: it counts among those found, but
    // none is loaded.
    const SimulatedDevice other_device(korvane::kMirlox, kHere);
    const base::LogCapture log;
    EXPECT_EQ(
        ImxPreloadCompiledGraphsFromPipelineIrs(other_device.get(), &graphs),
        IMX_SUCCESS);
    EXPECT_THAT(log.Infos(),
                Contains(MatchesRegex("Preloaded 0 built-in graphs in .* "
                                      "\\(1 graphs for all target devices "
                                      "found\\)")));
  }

  const SimulatedDevice device(korvane::kTavik, kHere);
  ASSERT_EQ(ImxPreloadCompiledGraphsFromPipelineIrs(device.get(), &graphs),
            IMX_SUCCESS);
  ImxNode* const nodes[] = {MakeNode(IMX_DMA_INPUT_NODE, 1280),
                            MakeNode(IMX_DMA_OUTPUT_NODE, 1280)};
  const char* const names[] = {"__in", "__out"};
  ImxCompileGraphInfo info;
  info.device = device.get();
  ImxCompiledGraph* graph = nullptr;
  // Every call overwrites graph, also when it fails, so a graph that is still needed has to be
  // remembered elsewhere, as lent does.
  const auto borrow = [&](const char* name, int32_t num_nodes) {
    return ImxStaticCreateCompiledGraph(graphs, name, nodes, names, num_nodes,
                                        &info, &graph);
  };
  EXPECT_EQ(borrow("sharpening", 2), IMX_NOT_FOUND);
  EXPECT_EQ(borrow("halving_cluster0", 1), IMX_FAILURE);  // And free again.
  ASSERT_EQ(borrow("halving_cluster0", 2), IMX_SUCCESS);
  ImxCompiledGraph* const lent = graph;
  EXPECT_EQ(lent->stripes->size(), 2u);
  EXPECT_EQ(borrow("halving_cluster0", 2), IMX_PRECOMPILED_GRAPH_IN_USE);
  EXPECT_EQ(graph, nullptr);

  // What somebody uses stays as it is.
  EXPECT_EQ(ImxPreloadCompiledGraphsFromPipelineIrs(device.get(), &graphs),
            IMX_SUCCESS);
  EXPECT_EQ(lent->stripes->size(), 2u);
  EXPECT_EQ(ImxDeleteCompiledGraph(lent), IMX_SUCCESS);
  // Deleting a borrowed graph only returned it, so the next user gets the same object.
  EXPECT_EQ(borrow("halving_cluster0", 2), IMX_SUCCESS);
  EXPECT_EQ(graph, lent);
  EXPECT_EQ(ImxDeleteCompiledGraph(graph), IMX_SUCCESS);

  // One that is broken ends the preload, after those before it.
  pipeline_ir::PipelineIr broken = pipeline_ir::BlurringPipeline();
  // Without its mapping the pipeline can still be serialized and registered; the error shows only
  // in the preload.
  broken.set_pipeline_name("broken");
  broken.clear_pipeline_mapping();
  std::string bytes = broken.SerializeAsString();
  RegisterEmbeddedPrecompiledGraph(bytes.data(), bytes.size());
  EXPECT_EQ(ImxPreloadCompiledGraphsFromPipelineIrs(device.get(), &graphs),
            IMX_FAILURE);
  EXPECT_EQ(borrow("broken", 2), IMX_NOT_FOUND);
  std::fill(bytes.begin(), bytes.end(), '\xff');
  // Which error the overwritten bytes lead to is left open, hence the comparison with success
  // only.
  EXPECT_NE(ImxPreloadCompiledGraphsFromPipelineIrs(device.get(), &graphs),
            IMX_SUCCESS);
  // Neither failed preload took away the graph that was loaded earlier.
  EXPECT_EQ(borrow("halving_cluster0", 2), IMX_SUCCESS);
  EXPECT_EQ(ImxDeleteCompiledGraph(graph), IMX_SUCCESS);
  for (ImxNode* node : nodes) ImxDeleteNode(node);
  delete graphs;
}

}  // namespace
