/*
 * Builds applications from the halving test pipeline and compares the blobs with what the pipeline
 * stores. The image processor is just large enough for it, so the last test can take away one kind
 * of unit at a time and expect a refusal.
 */
#include "korvane/compiler/mapping/compiled_application_builder.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

namespace korvane::mapping {
namespace {

using common::hardware::IpuDescription;
using pipeline_ir::PipelineIr;
using testing::ElementsAre;
using testing::Pair;

// The lane counts and the DMA channels keep their defaults, which the tests below rely on.
IpuDescription SmallIpu() {
  IpuDescription ipu;
  ipu.num_stencil_processors = 1;
  ipu.num_line_buffer_pools = 2;
  return ipu;
}

TEST(CompiledApplicationBuilderTest, MakesABlobForEachListOfParameters) {
  const auto application = BuildCompiledApplicationFromPipelineIr(
      pipeline_ir::HalvingPipeline(), SmallIpu());
  ASSERT_TRUE(application.ok()) << application.status();
  EXPECT_TRUE((*application)->emulate_32bit_io());
  const auto& blobs = (*application)->data_blobs();
  ASSERT_EQ(blobs.size(), 2);

  // Blobs follow the buffers' ids, so the scalars come before the curve.
  const DataBlob& scalars = *blobs[0];
  EXPECT_EQ(scalars.name(), "halve.ipu_params.data");
  EXPECT_EQ(scalars.data_type(), common::software::DATA_TYPE_INT16);
  EXPECT_THAT(scalars.extents(), ElementsAre(7));
  // In order of name, not of entry. The list's own name and its first scalar share entry 0.
  EXPECT_THAT(scalars.parameters(),
              ElementsAre(Pair("end_x", 6), Pair("halve.ipu_params", 0),
                          Pair("scale_x", 0)));

  const DataBlob& curve = *blobs[1];
  EXPECT_THAT(curve.extents(), ElementsAre(256));
  EXPECT_EQ(curve.partition_parameters(), base::PartitionParameters(4, 1));
  EXPECT_EQ(curve.minimum_size_for_partitioning(), 64);
  const common::hardware::IpuMemoryLocation location = {
      {{common::hardware::STP_NODE, 1},
       common::hardware::STP_VECTOR_BROADCAST_MEMORY},
      0};
  EXPECT_THAT(curve.ipu_locations(), ElementsAre(location));
}

TEST(CompiledApplicationBuilderTest, GivesEachLaneItsBlockConstants) {
  PipelineIr ir = pipeline_ir::HalvingPipeline();
  // Buffer 2 is the list of scalars, which becomes the first blob.
  auto& buffer = (*ir.mutable_pipeline_graph()->mutable_buffer_map())[2];
  buffer.set_kind(pipeline_ir::Buffer::BLOCK_CONSTANTS);
  const auto application =
      BuildCompiledApplicationFromPipelineIr(ir, SmallIpu());
  ASSERT_TRUE(application.ok()) << application.status();
  // The lanes' dimensions come first and vary fastest; the 7 constants of 16 by 16 lanes make 1792
  // entries.
  EXPECT_THAT((*application)->data_blobs()[0]->extents(),
              ElementsAre(16, 16, 7));
}

TEST(CompiledApplicationBuilderTest, RefusesUnitsThatTheProcessorLacks) {
  const PipelineIr ir = pipeline_ir::HalvingPipeline();
  IpuDescription ipu = SmallIpu();
  // Ids now end at 1, so stencil processor 1 is refused.
  ipu.num_stencil_processors = 0;
  EXPECT_FALSE(BuildCompiledApplicationFromPipelineIr(ir, ipu).ok());
  ipu = SmallIpu();
  // Only pool 0 is left, and the pipeline also uses pool 1.
  ipu.num_line_buffer_pools = 1;
  EXPECT_FALSE(BuildCompiledApplicationFromPipelineIr(ir, ipu).ok());
  ipu = SmallIpu();
  // Only channel 0 is left.
  ipu.dma_desc.num_channels = 1;
  EXPECT_FALSE(BuildCompiledApplicationFromPipelineIr(ir, ipu).ok());
}

}  // namespace
}  // namespace korvane::mapping
