/*
 * Builds pipelines of one or two compute stages, sets the addresses of their tables and constants
 * by hand, and checks which blobs come out and where they lie. Stage writes the text of a program,
 * Build makes a mapped pipeline from such texts and passes it on, and At spells out the places
 * that the tests expect. Addresses and expected offsets count in different units: constants at
 * address 5 are expected at offset 10, and the table at address 1 at offset 512.
 */
#include "korvane/compiler/mapping/pipeline_application_builder.h"

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

// Adds a constant to what it looks up.
std::string Stage(const std::string& name, const std::string& input,
                  const std::string& output, int32_t num_constants = 1024) {
  // The highest index that ldc reads is num_constants - 1, so 8 leads to a list with entries 0 to
  // 7. The and with 255 bounds the table in the same way, to 256 entries.
  return "[" + name + "]\n!visa\ninput t0 <- " + input +
         "[x][y][0];\nand t0 <- t0, 255;\nlut t0 <- __lut, t0;\n"
         "ldc st0 <- __k, " +
         std::to_string(num_constants - 1) +
         ";\nadd t0 <- t0, st0;\nadd t0 <- t0, __strength;\noutput " + output +
         "[x][y][0] <- t0;\nterminate;\n";
}

IpuMemoryLocation At(int32_t processor, IpuMemoryType memory, int32_t offset) {
  return {{{common::hardware::STP_NODE, processor}, memory}, offset};
}

class BuildCompiledApplicationTest : public testing::Test {
 protected:
  // Each stage has a processor, and its constants lie at these places there.
  util::StatusOr<std::unique_ptr<CompiledApplication>> Build(
      const std::string& text, const std::vector<int64_t>& constants) const {
    const TestPipeline pipeline = MakeImagePipeline(text, 48, 64);
    // Stage i goes to compute node i and finds its constants at constants[i], so a test must not
    // pass more addresses than it has stages.
    for (size_t i = 0; i < constants.size(); ++i) {
      PipelineStage* const stage = pipeline->compute_stages()[i];
      stage->program()->FindBuffer("__k")->address = constants[i];
      stage->program()->FindBuffer("__lut")->address = 1;
      stage->SetMappedIpuNode(target_->compute_nodes()[i].get());
    }
    return BuildCompiledApplication(*pipeline, target_->description());
  }

  const std::unique_ptr<IpuTarget> target_ = MakeRingTarget(2, 2);
};

// Both programs use __lut and __k with equal sizes, so one blob for each name is enough, with one
// location per stage.
TEST_F(BuildCompiledApplicationTest, StagesShareBlobs) {
  const auto application =
      Build(Stage("a", "__in", "__x") + Stage("b", "__x", "__out"), {5, 7});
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
TEST_F(BuildCompiledApplicationTest, NoProgramGetsMoreThanItHasRoomFor) {
  const auto application = Build(
      Stage("a", "__in", "__x", 8) + Stage("b", "__x", "__out", 6), {5, 7});
  ASSERT_TRUE(application.ok()) << application.status();
  constexpr IpuMemoryType kData = common::hardware::STP_SCALAR_DATA_MEMORY;
  const auto constants = (*application)->GetDataBlobsWithParameter("__k");
  ASSERT_EQ(constants.size(), 2u);
  for (const DataBlob* blob : constants) {
    // The order of the two blobs is left open. Their sizes tell them apart: 8 entries belong to
    // stage a at offset 10, 6 to stage b at offset 14.
    const bool is_first = blob->num_entries() == 8;
    EXPECT_THAT(blob->extents(), ElementsAre(is_first ? 8 : 6));
    EXPECT_THAT(blob->ipu_locations(),
                ElementsAre(is_first ? At(1, kData, 10) : At(2, kData, 14)));
  }
}

TEST_F(BuildCompiledApplicationTest, ConstantMemoryLiesBehindThatForData) {
  // An address equal to the number of scalar memory entries is the first one past the data memory,
  // hence offset 0 in the constant memory.
  const auto application =
      Build(Stage("a", "__in", "__out"),
            {target_->description().stp_desc.scalar_memory_entries});
  ASSERT_TRUE(application.ok()) << application.status();
  EXPECT_THAT(
      (*application)->GetDataBlobsWithParameter("__k")[0]->ipu_locations(),
      ElementsAre(At(1, common::hardware::STP_SCALAR_CONSTANT_MEMORY, 0)));
}

TEST_F(BuildCompiledApplicationTest, StagesAgreeOnTheTypeOfConstants) {
  std::string other = Stage("b", "__x", "__out");
  // Only b's load changes, so the two stages ask for different types under the same name. This
  // comes back as an error status and doesn't end the process.
  other.replace(other.find("ldc "), 4, "ldc.s ");
  EXPECT_THAT(
      std::string(
          Build(Stage("a", "__in", "__x") + other, {5, 7}).status().message()),
      HasSubstr("Stages read __k with different data types"));
}

}  // namespace
}  // namespace korvane::mapping
