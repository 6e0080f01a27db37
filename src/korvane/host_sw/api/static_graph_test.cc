/*
 * Sends pipelines through the static graph API on a simulated device, whole, damaged or with
 * images that do not fit, and compares the error codes. The fixture owns a device and two images;
 * its Build() serializes a pipeline, creates and compiles a graph from it and deletes both. Tests
 * change the images, the names or the pipeline before they call it. Two further tests run a graph
 * from its stored form and limit the units that the device holds.
 */
#include "korvane/host_sw/api/static_graph.h"

#include <functional>
#include <initializer_list>
#include <random>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/base/message_damage.h"
#include "korvane/base/temp_folder.h"
#include "korvane/compiler/driver/graph_compiler.h"
#include "korvane/compiler/driver/pipeline_ir_writer.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/imx_graph.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/simulated_device.h"
#include "korvane/host_sw/api/summing_graph.h"

namespace {

using imx_internal::SimulatedDevice;
using pipeline_ir::PipelineIr;

class StaticGraphTest : public testing::Test {
 protected:
  // The device is made before nodes_ and destroyed after the destructor has deleted them, as it is
  // declared first.
  explicit StaticGraphTest(
      const ImxDeviceDescription& units = SimulatedDevice::AllUnits())
      : device_(korvane::kTavik, SimulatedDevice::Place::kHere, units) {
    info_.device = device_.get();
  }
  ~StaticGraphTest() override {
    for (ImxNode* node : nodes_) ImxDeleteNode(node);
  }

  static ImxNode* MakeNode(ImxTransferNodeType type,
                           std::initializer_list<int64_t> extents) {
    ImxCreateTransferNodeInfo info;
    ImxDefaultCreateTransferNodeInfo(&info);
    info.type = type;
    ImxShape& shape = info.parameter_type.shape;
    // The count grows with the extents: {640, 480} fills dimension[0] and dimension[1] and leaves
    // 2.
    shape.dimensions = 0;
    for (const int64_t extent : extents) {
      shape.dimension[shape.dimensions++].extent = extent;
    }
    ImxNode* node = nullptr;
    EXPECT_EQ(ImxCreateTransferNode(&info, &node), IMX_SUCCESS);
    return node;
  }

  // Deletes the graph again. Says what went wrong, wherever that was.
  ImxError Build(const PipelineIr& pipeline) {
    const std::string bytes = pipeline.SerializeAsString();
    ImxGraph* graph = nullptr;
    ImxError error = ImxStaticCreateGraphFromPipelineIr(
        nullptr, bytes.data(), bytes.size(), nodes_.data(), names_.data(),
        static_cast<int32_t>(nodes_.size()), &graph);
    if (error != IMX_SUCCESS) return error;
    name_ = graph->name;
    ImxCompiledGraph* compiled_graph = nullptr;
    error = ImxStaticCompileGraph(graph, &info_, &compiled_graph);
    // A compiled graph must be handed over exactly when the call succeeds.
    EXPECT_EQ(compiled_graph != nullptr, error == IMX_SUCCESS);
    // The compiled graph must not need the graph it came from, which goes first. After a failure
    // the pointer to the compiled one is null, and deleting it must do no harm.
    ImxDeleteGraph(graph);
    ImxDeleteCompiledGraph(compiled_graph);
    return error;
  }

  const SimulatedDevice device_;
  ImxCompileGraphInfo info_;
  // nodes_[i] goes with names_[i]. Build() passes the length of nodes_ for both, so a test that
  // adds an image must add a name.
  std::vector<ImxNode*> nodes_ = {MakeNode(IMX_DMA_INPUT_NODE, {640, 480}),
                                  MakeNode(IMX_DMA_OUTPUT_NODE, {640, 480})};
  std::vector<const char*> names_ = {"__in", "__out"};
  std::string name_;  // Of the last graph.
};

TEST_F(StaticGraphTest, ShowsDevelopersItsPipeline) {
  const base::TempFolder folder;
  const std::string option = "--dump_path=" + folder.PathOf("dumps");
  // The second round switches dumps off again. It also clears the option for tests that run later
  // in this process.
  for (const char* const text : {option.c_str(), "--dump_path="}) {
    const char* const options[] = {"", text};
    ASSERT_EQ(ImxSetCommandLineOptions(options, 2), IMX_SUCCESS);
    ASSERT_EQ(Build(pipeline_ir::BlurringPipeline()), IMX_SUCCESS);
    // In the second round name_ is a new name and no such file exists. The dump is then empty
    // text, which parses as a pipeline with no fields, so has_pipeline_graph() is false.
    const std::string dump =
        base::ReadFile(folder.PathOf("dumps/" + name_ + "/pipeline.pirl"));
    PipelineIr pipeline;
    ASSERT_TRUE(google::protobuf::TextFormat::ParseFromString(dump, &pipeline));
    EXPECT_EQ(pipeline.has_pipeline_graph(), text == option.c_str());
  }
}

TEST_F(StaticGraphTest, SurvivesWrongContent) {
  std::mt19937 random = base::DamageSeed();
  for (int i = 0; i < 300; ++i) {
    PipelineIr damaged = pipeline_ir::BlurringPipeline();
    base::DamageMessage(&random, &damaged);
    // The result is ignored, since damage may leave a usable pipeline. What counts is that no
    // round ends the process and that the checks inside Build() hold.
    Build(damaged);
  }
}

// Equal names get different numbers, and a null name leaves the number alone.
TEST(ImxGraphTest, HasANameOfItsOwn) {
  const ImxGraph a("blur"), b("blur"), c(nullptr);
  EXPECT_NE(a.name, b.name);
  EXPECT_THAT(a.name, testing::MatchesRegex("graph[0-9]+_blur"));
  EXPECT_THAT(c.name, testing::MatchesRegex("graph[0-9]+"));
}

struct FaultCase {
  const char* name;
  std::function<void(PipelineIr*)> spoil;
  ImxError error;
};

class FaultyPipelineTest : public StaticGraphTest,
                           public testing::WithParamInterface<FaultCase> {};

TEST_P(FaultyPipelineTest, GivesAnError) {
  PipelineIr pipeline = pipeline_ir::BlurringPipeline();
  GetParam().spoil(&pipeline);
  EXPECT_EQ(Build(pipeline), GetParam().error);
}

// "None" shows that the pipeline works unspoiled, so the other errors come from the change. An
// empty pipeline fails while the graph is created, as "__in" finds no transfer stage, which gives
// IMX_INVALID_ARGUMENT. The others keep their transfer stages and fail in compiling, which gives
// IMX_FAILURE.
INSTANTIATE_TEST_SUITE_P(
    StaticGraph, FaultyPipelineTest,
    testing::Values(
        FaultCase{"None", [](auto*) {}, IMX_SUCCESS},
        FaultCase{"Empty", [](auto* ir) { ir->Clear(); }, IMX_INVALID_ARGUMENT},
        FaultCase{"NoMapping", [](auto* ir) { ir->clear_pipeline_mapping(); },
                  IMX_FAILURE},
        FaultCase{"NoProgram",
                  [](auto* ir) {
                    (*ir->mutable_pipeline_graph()->mutable_stage_map())[4]
                        .mutable_program()
                        ->clear_pisa_binary();
                  },
                  IMX_FAILURE},
        FaultCase{
            "ProcessorOfALargerDevice",
            [](auto* ir) {
              (*ir->mutable_pipeline_mapping()->mutable_stage_mappings())[4]
                  .mutable_node_id()
                  ->set_id(9);
            },
            IMX_FAILURE}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(StaticGraphTest, RefusesImagesThatItsPipelineCannotHave) {
  ImxDeleteNode(nodes_[0]);
  // One dimension where the pipeline expects two. Creation checks just the names, so the refusal
  // comes from compiling.
  nodes_[0] = MakeNode(IMX_DMA_INPUT_NODE, {640});
  EXPECT_EQ(Build(pipeline_ir::BlurringPipeline()), IMX_FAILURE);
  ImxDeleteNode(nodes_[0]);
  // 2^40 does not fit in 32 bits, so it must be refused and not cut down to 0.
  nodes_[0] = MakeNode(IMX_DMA_INPUT_NODE, {int64_t{1} << 40, 480});
  EXPECT_EQ(Build(pipeline_ir::BlurringPipeline()), IMX_FAILURE);
}

TEST_F(StaticGraphTest, RefusesImagesThatDoNotBeginAtABlock) {
  nodes_[0]->parameter_type.shape.dimension[0] = {IMX_ACTUAL_SIZE, 320, 0};
  // A minimum of 2 is refused and one of 4 accepted, with the same extent both times.
  for (const int64_t min : {2, 4}) {
    nodes_[0]->parameter_type.shape.dimension[0].min = min;
    EXPECT_EQ(Build(pipeline_ir::BlurringPipeline()),
              min == 4 ? IMX_SUCCESS : IMX_FAILURE);
  }
}

// Both inputs pass creation, where "__in" finds its stage twice. Binding then finds the name among
// the transfer nodes already and refuses the second.
TEST_F(StaticGraphTest, TakesOneImageForEachName) {
  nodes_.push_back(MakeNode(IMX_DMA_INPUT_NODE, {640, 480}));
  names_.push_back("__in");
  EXPECT_EQ(Build(pipeline_ir::BlurringPipeline()), IMX_FAILURE);
}

// Programs also read below the last row.
TEST(StoredSumTest, FindsTheBorderWhereTheImageEnds) {
  using imx_internal::SummingGraph;
  const SummingGraph summing;
  const SummingGraph::Images images(64, 40, /*stripe_width=*/0, /*border=*/7);
  const imx_internal::GraphPtr graph = SummingGraph::Create(images);
  // The compiler's result goes through its serialized form and back before it runs, so the writer,
  // the parser and the static API are tested together.
  const auto described = imx_internal::DescribeGraphImages(graph->nodes);
  ASSERT_TRUE(described.ok()) << described.status();
  ImxDevice& device = *summing.device();
  korvane::translation::GraphCompilerOptions options;
  options.config = device.hw_config().compiler_config.imx_api_translator_config;
  options.has_stripes = true;
  const auto compiled = korvane::translation::CompileGraph(
      *described, options, device.target(), graph->programs.get());
  ASSERT_TRUE(compiled.ok()) << compiled.status();
  PipelineIr pipeline =
      korvane::translation::WritePipelineIr(*compiled, *graph->programs);
  pipeline.set_pipeline_name("sum");
  pipeline.set_target_device_hash(device.ipu_description().hardware_id);
  const std::string bytes = pipeline.SerializeAsString();

  ImxGraph* stored = nullptr;
  ASSERT_EQ(ImxStaticCreateGraphFromPipelineIr(
                "sum", bytes.data(), bytes.size(), images.nodes(),
                SummingGraph::Images::names(), 2, &stored),
            IMX_SUCCESS);
  // Owns the graph at once, so that a failing ASSERT below still deletes it.
  const imx_internal::GraphPtr owner(stored);
  ImxCompiledGraph* sum = nullptr;
  ASSERT_EQ(ImxStaticCompileGraph(stored, &summing.info(), &sum), IMX_SUCCESS);
  const imx_internal::CompiledGraphPtr sum_owner(sum);
  EXPECT_EQ(summing.Run(sum, images), images.ExpectedOutput());
}

// Has the first ones. The pipeline needs a processor, and two of the others.
class SomeUnitsTest
    : public StaticGraphTest,
      public testing::WithParamInterface<ImxCoreResourceCounts> {
 protected:
  // GetParam() is static and set before the fixture is made, so it can be read before the base
  // classes are constructed.
  SomeUnitsTest() : StaticGraphTest(Units()) {}

  static ImxDeviceDescription Units() {
    ImxDeviceDescription units;
    units.core_resource_description_mode = IMX_NUMBER_OF_RESOURCES_DESCRIPTION;
    units.core_counts = GetParam();
    return units;
  }
};

// On another chip, the graph would run on them all the same.
TEST_P(SomeUnitsTest, LeaveThoseOfOtherDevicesAlone) {
  const auto& [processors, pools, channels] = GetParam();
  // With {1, 2, 2} the pipeline has just enough. The other cases take away one unit each: {1, 1,
  // 2} leaves one pool where two are needed.
  EXPECT_EQ(
      Build(pipeline_ir::BlurringPipeline()),
      processors > 0 && pools > 1 && channels > 1 ? IMX_SUCCESS : IMX_FAILURE);
}

INSTANTIATE_TEST_SUITE_P(StaticGraph, SomeUnitsTest,
                         testing::Values(ImxCoreResourceCounts{1, 2, 2},
                                         ImxCoreResourceCounts{0, 2, 2},
                                         ImxCoreResourceCounts{1, 1, 2},
                                         ImxCoreResourceCounts{1, 2, 1}));

}  // namespace
