#include "korvane/host_sw/api/replay_configuration.h"

#include <fstream>
#include <iterator>
#include <map>
#include <string>

#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/host_sw/api/adding_graph.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/simulator/proto/frontend_config.pb.h"

namespace imx_internal {
namespace {

TEST(ReplayConfigurationTest, HasImagesAndParameters) {
  const base::TempFolder folder;
  AddingGraph adding;
  ImxJob* const job = adding.MakeJob();
  FLAGS_dump_path = folder.PathOf("");
  for (const int16_t amount : {7, 8}) {
    EXPECT_EQ(AddingGraph::Set("amount", amount, job), IMX_SUCCESS);
  }
  FLAGS_dump_path.clear();
  ImxDeleteJob(job);

  std::ifstream file(folder.PathOf(adding.graph()->name + "/pipeline2.cfg"));
  const std::string text(std::istreambuf_iterator<char>(file), {});
  proto::FrontendConfig config;
  ASSERT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &config));
  ASSERT_EQ(config.test_size(), 1);
  const proto::TestConfig& test = config.test(0);
  EXPECT_EQ(test.name(), "pipeline2");
  const proto::PipelineConfig& pipeline = test.pipeline();
  ASSERT_EQ(pipeline.output_parameter_size(), 1);
  const proto::ImageParameter& output = pipeline.output_parameter(0);
  EXPECT_EQ(output.width(), AddingGraph::kWidth);
  EXPECT_EQ(output.height(), 32);
  EXPECT_EQ(output.numeric_type(), proto::Unsigned);
  std::map<std::string, int64_t> symbols;
  for (const proto::Symbol& symbol : pipeline.symbol()) {
    symbols[symbol.name()] = symbol.value();
  }
  EXPECT_EQ(symbols["amount"], 8);
  EXPECT_EQ(symbols.count("__halve.start.0"), 0u);
  ASSERT_EQ(test.input_set_size(), 2);
  EXPECT_EQ(test.input_set(1).golden(0).filename(), "./__out.tmp");
}

// The front end's own layout, down to the blanks.
TEST(ReplayConfigurationTest, LooksAsItsReadersExpect) {
  ImxNode input, output, inside;
  input.kind = output.kind = NodeKind::kDmaTransfer;
  input.is_input = true;
  input.parameter_type.shape = {3,
                                {{IMX_ACTUAL_SIZE, 64, -2},
                                 {IMX_ACTUAL_SIZE, 48, 1},
                                 {IMX_ACTUAL_SIZE, 3}}};
  input.storage.element_type = IMX_UINT16;
  output.parameter_type.shape = {1, {{IMX_ACTUAL_SIZE, 32}}};
  output.storage = {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10};
  output.stripe_tag = 16;
  inside.parameter_type.shape = {
      2, {{IMX_MAXIMUM_SIZE, 64, -2}, {IMX_MAXIMUM_SIZE, 48}}};
  inside.border.mode = IMX_BORDER_REPEAT_EDGE;
  ImxCompiledGraph graph("graph0");
  graph.transfer_nodes = {{&output, "out"}, {&input, "in"}};
  graph.internal_nodes["blurred"] = &inside;

  korvane::mapping::CompiledApplication application(korvane::PROGRAM_PISA);
  auto table = std::make_unique<korvane::mapping::DataBlob>("curve", "curve");
  table->set_data_type(common::software::DATA_TYPE_INT32);
  ASSERT_TRUE(table->SetExtents({256}).ok());
  application.AddDataBlob(std::move(table));

  const base::TempFolder folder;
  DumpReplayConfiguration(application, folder.PathOf("a/b"), &graph);
  EXPECT_EQ(base::ReadFile(folder.PathOf("a/b/pipeline.cfg")),
            R"(test: {
  name: "pipeline"
  pipeline: {
    isa_filename: "./pipeline.init.visa"
    output_parameter: {
      name: "out"
      width: 32
      height: 1
      origin_x: 0
      origin_y: 0
      components: 1
      components_per_plane: 1
      bits_per_component: 10
      numeric_type: Unsigned
      stripe_width: 16
      encoding: RAW10
    }
    input_parameter: {
      name: "in"
      width: 64
      height: 48
      origin_x: -2
      origin_y: 1
      components: 3
      components_per_plane: 1
      bits_per_component: 16
      numeric_type: Unsigned
    }
    input_parameter: {
      name:"curve"
      width: 128
      bits_per_component: 32
      numeric_type: Integer
      preload: 1
    }
    image_border_padding_config: {
      global_parameter: { method: CONSTANT value_or_period: 1 }
      location: PAD_IN_INPUT_BUFFER_ONLY
      buffer_parameters: {
        buffer_name: "blurred"
        method: PERIODIC
        value_or_period: 1
        padding_region: {
          x_min: -2
          y_min: 0
          x_max: 61
          y_max: 47
        }
      }
    }
  }
  input_set: {
    name: "test_pattern"
    input: {
      name:"in"
      pattern: ShadedCheckerboard
    }
    input: {
      name:"curve"
      pattern: Gradient
    }
  }
  input_set: {
    name: "original"
    input: {
      name:"in"
      filename: "./in.tmp"
    }
    input: {
      name:"curve"
      filename: "./curve.tmp"
    }
    golden: {
      name:"out"
      filename: "./out.tmp"
    }
  }
  compiler_option: { name: "use_late_bound_pipeline_symbols" value: "1" }
}
)");
}

}  // namespace
}  // namespace imx_internal
