#include "korvane/compiler/mapping/pipeline_application_builder.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/compiler/representation/pipeline_construction.h"
#include "korvane/compiler/representation/test_pipelines.h"

namespace korvane::mapping {
namespace {

using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using testing::ElementsAre;
using testing::Pair;

// A stage that adds a constant to what it looks up.
std::string Stage(const std::string& name, int32_t constants_address,
                  int32_t num_constants = 1024) {
  return "[" + name + "]\n!visa\n.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0]" +
         "[0..0][0..-1][0..-1] 0 1 16\n"
         ".buffer __k CONST[0].b16 1/1:1/1 "
         "[0..0][0..0][0.." +
         std::to_string(num_constants - 1) + "][0..-1][0..-1] " +
         std::to_string(constants_address) + " " +
         std::to_string(num_constants) +
         " 16\n"
         ".buffer __lut LUT[0].b16 1/1:1/1 [0..0][0..0][0..255][0..-1][0..-1] "
         "1 256 16\n"
         ".buffer __" +
         name +
         " OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16\n"
         ".external_type __k UINT 16\n.external_type __lut UINT 16\n"
         "input t0 <- __in[x][y][0];\nlut t1 <- __lut, t0;\nldc st0 <- __k, "
         "5;\n"
         "add t2 <- t1, st0;\nadd t3 <- t2, __strength;\noutput __" +
         name + "[x][y][0] <- t3;\nterminate;\n";
}

TestPipeline MakePipeline(const std::string& text, TargetNode* processors[]) {
  TestPipeline pipeline = ReadPipeline(text);
  pipeline->AddDmaStage(MakeInputOperation("__in"));
  for (const char* name : {"__a", "__b"}) {
    if (text.find(std::string(name) + " OUT") == std::string::npos) continue;
    pipeline->AddDmaStage(MakeOutputOperation(name));
  }
  AddDmaStagesForPrograms(pipeline.get());
  FinalizeTestPipeline(pipeline.get());
  for (PipelineStage* stage : pipeline->compute_stages()) {
    stage->SetMappedIpuNode(*processors++);
  }
  return pipeline;
}

IpuMemoryLocation At(int32_t processor, IpuMemoryType memory, int32_t offset) {
  return {{{common::hardware::STP_NODE, processor}, memory}, offset};
}

TEST(BuildCompiledApplicationTest, StagesShareBlobs) {
  const common::hardware::IpuDescription ipu;
  ComputeNode processors[] = {{1, ipu.stp_desc}, {2, ipu.stp_desc}};
  TargetNode* nodes[] = {&processors[0], &processors[1]};
  const TestPipeline pipeline =
      MakePipeline(Stage("a", 5) + Stage("b", 7), nodes);
  const auto application = BuildCompiledApplication(*pipeline, ipu);
  ASSERT_TRUE(application.ok()) << application.status();

  const auto tables = (*application)->GetDataBlobsWithParameter("__lut");
  ASSERT_EQ(tables.size(), 1u);
  EXPECT_THAT(tables[0]->extents(), ElementsAre(256));
  constexpr IpuMemoryType kTables =
      common::hardware::STP_VECTOR_BROADCAST_MEMORY;
  EXPECT_THAT(tables[0]->ipu_locations(),
              ElementsAre(At(1, kTables, 512), At(2, kTables, 512)));
  const auto constants = (*application)->GetDataBlobsWithParameter("__k");
  ASSERT_EQ(constants.size(), 1u);
  EXPECT_THAT(constants[0]->extents(), ElementsAre(1024));
  EXPECT_THAT(constants[0]->parameters(), ElementsAre(Pair("__k", 0)));
  constexpr IpuMemoryType kData = common::hardware::STP_SCALAR_DATA_MEMORY;
  EXPECT_THAT(constants[0]->ipu_locations(),
              ElementsAre(At(1, kData, 10), At(2, kData, 14)));
  EXPECT_EQ(*(*application)->FindParameterInfo("__strength"),
            (ParameterInfo{2, true, true, 0}));
}

// They would write over what lies behind them.
TEST(BuildCompiledApplicationTest, NoProgramGetsMoreThanItHasRoomFor) {
  const common::hardware::IpuDescription ipu;
  ComputeNode processors[] = {{1, ipu.stp_desc}, {2, ipu.stp_desc}};
  TargetNode* nodes[] = {&processors[0], &processors[1]};
  const TestPipeline pipeline =
      MakePipeline(Stage("a", 5, 8) + Stage("b", 7, 6), nodes);
  const auto application = BuildCompiledApplication(*pipeline, ipu);
  ASSERT_TRUE(application.ok()) << application.status();
  constexpr IpuMemoryType kData = common::hardware::STP_SCALAR_DATA_MEMORY;
  const auto constants = (*application)->GetDataBlobsWithParameter("__k");
  ASSERT_EQ(constants.size(), 2u);
  for (const DataBlob* blob : constants) {
    const bool is_first = blob->num_entries() == 8;
    EXPECT_THAT(blob->extents(), ElementsAre(is_first ? 8 : 6));
    EXPECT_THAT(blob->ipu_locations(),
                ElementsAre(is_first ? At(1, kData, 10) : At(2, kData, 14)));
  }
}

TEST(BuildCompiledApplicationTest, ConstantMemoryLiesBehindThatForData) {
  const common::hardware::IpuDescription ipu;
  ComputeNode processor(1, ipu.stp_desc);
  TargetNode* nodes[] = {&processor};
  const TestPipeline pipeline =
      MakePipeline(Stage("a", ipu.stp_desc.scalar_memory_entries), nodes);
  const auto application = BuildCompiledApplication(*pipeline, ipu);
  ASSERT_TRUE(application.ok()) << application.status();
  EXPECT_THAT(
      (*application)->GetDataBlobsWithParameter("__k")[0]->ipu_locations(),
      ElementsAre(At(1, common::hardware::STP_SCALAR_CONSTANT_MEMORY, 0)));
}

TEST(BuildCompiledApplicationTest, DataNeedAType) {
  const common::hardware::IpuDescription ipu;
  ComputeNode processor(1, ipu.stp_desc);
  TargetNode* nodes[] = {&processor};
  std::string text = Stage("a", 5);
  text.erase(text.find(".external_type __k UINT 16\n"), 27);
  EXPECT_FALSE(BuildCompiledApplication(*MakePipeline(text, nodes), ipu).ok());
}

}  // namespace
}  // namespace korvane::mapping
