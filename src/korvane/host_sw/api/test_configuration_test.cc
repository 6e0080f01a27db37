/*
 * Checks the configuration that is dumped for a job while FLAGS_dump_path names a folder. An
 * AddingGraph job gets two amounts in turn, and the text file found afterwards is parsed as a
 * FrontendConfig. It must describe one test, with the symbols of the last amount and an input set
 * for each of the two.
 */
#include "korvane/host_sw/api/test_configuration.h"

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

TEST(TestConfigurationTest, HasImagesAndParameters) {
  const base::TempFolder folder;
  AddingGraph adding;
  ImxJob* const job = adding.MakeJob();
  FLAGS_dump_path = folder.PathOf("");
  for (const int16_t amount : {7, 8}) {
    EXPECT_EQ(AddingGraph::Set("amount", amount, job), IMX_SUCCESS);
  }
  // The flag is global, so it must not stay set for tests that run later in this process.
  FLAGS_dump_path.clear();
  ImxDeleteJob(job);

  std::ifstream file(folder.PathOf(adding.graph()->name + "/pipeline2.cfg"));
  // A missing file gives an empty text, which fails at the latest where one test is expected.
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
  // A missing name would read as 0 here, so this also checks that the symbol is there.
  EXPECT_EQ(symbols["amount"], 8);
  EXPECT_EQ(symbols.count("__halve.start.0"), 0u);
  // This has to stop the test, since input_set(1) needs two sets.
  ASSERT_EQ(test.input_set_size(), 2);
  EXPECT_EQ(test.input_set(1).golden(0).filename(), "./__out.tmp");
}

}  // namespace
}  // namespace imx_internal
