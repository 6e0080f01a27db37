/*
 * Checks the questions that a PipelineBuffer answers about its stages, its programs and its
 * memory. The tests share the small pipeline of the fixture, in which halve_ writes __mid and add_
 * reads it, and change its connections step by step, so the order of the steps within a test
 * matters. Wrong questions must end the process.
 */
#include "korvane/compiler/representation/pipeline_buffer.h"

#include "gtest/gtest.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/test_pipelines.h"

namespace korvane {
namespace {

class PipelineBufferTest : public testing::Test {
 protected:
  const TestPipeline pipeline_ = MakeTestPipeline();
  PipelineStage* const halve_ = pipeline_->stages()[0];
  PipelineStage* const add_ = pipeline_->stages()[1];
  PipelineBuffer* const mid_ = pipeline_->buffers()[0];
  PipelineBuffer* const in_ = pipeline_->buffers()[1];
  PipelineBuffer* const constants_ = pipeline_->buffers()[3];
};

TEST_F(PipelineBufferTest, TheWriterIsTheOneThatIsConfigured) {
  EXPECT_EQ(mid_->GetUniqueWriter(), halve_);
  // The new buffer starts without stages. Skipped transfers don't count as writers, so the first
  // of two is returned until add_ joins them. With halve_ there are two that count, which is
  // fatal.
  PipelineBuffer* const buffer =
      pipeline_->AddBuffer("__b", PipelineBuffer::INPUT_OUTPUT);
  EXPECT_DEATH(buffer->GetUniqueWriter(), "No writer for buffer __b");
  for (int i = 0; i < 2; ++i) {
    auto operation = MakeInputOperation("__b");
    operation->skip_configure_dma = true;
    buffer->ConnectWriter(pipeline_->AddDmaStage(std::move(operation)));
  }
  EXPECT_EQ(buffer->GetUniqueWriter(), buffer->writers()[0]);
  buffer->ConnectWriter(add_);
  EXPECT_EQ(buffer->GetUniqueWriter(), add_);
  buffer->ConnectWriter(halve_);
  EXPECT_DEATH(buffer->GetUniqueWriter(), "Multiple writers found");
}

TEST_F(PipelineBufferTest, ReadersAreNumberedByTheirIds) {
  // halve_ is connected after add_ but has the lower id, so it becomes reader 0 and add_ moves to
  // 1.
  mid_->ConnectReader(halve_);
  EXPECT_EQ(mid_->ReaderIndex(halve_), 0);
  EXPECT_EQ(mid_->ReaderIndex(add_), 1);
  EXPECT_DEATH(in_->ReaderIndex(add_), "Cannot find reader stage1 in buffer1");
  EXPECT_DEATH(mid_->GetUniqueReader(), "Non-unique reader for buffer __mid");
}

TEST_F(PipelineBufferTest, ProgramsDescribeIt) {
  EXPECT_EQ(in_->GetProgramBuffer(halve_).x.scale, 2);
  EXPECT_DEATH(in_->GetWriterProgramBuffer(halve_), "HasWriter");
  EXPECT_TRUE(constants_->IsPreloaded());
  EXPECT_FALSE(mid_->IsPreloaded());
  EXPECT_FALSE(mid_->UsesPhysicalAddressing());
  // Only the writer's program changes. The reader still addresses the image, and such a
  // disagreement is fatal.
  halve_->program()->FindBuffer("__mid")->element.Add(
      INSTRUCTION_MODIFIER_phys);
  EXPECT_DEATH(mid_->UsesPhysicalAddressing(), "has_physical");
}

TEST_F(PipelineBufferTest, ImagesNeedLineBuffersAndConstantsDoNot) {
  EXPECT_TRUE(in_->RequiresLineBuffer());
  EXPECT_FALSE(constants_->RequiresLineBuffer());
  in_->GetUniqueWriter()->CombineWith(halve_);
  EXPECT_FALSE(in_->RequiresLineBuffer());
  EXPECT_DEATH(halve_->CombineWith(in_->GetUniqueWriter()), "stage0");
}

TEST_F(PipelineBufferTest, SlicesShareItsMemory) {
  common::hardware::LineBufferSize size;
  size.type = common::hardware::MAPPING_FULLWIDTH;
  size.fb_rows = 4;
  mid_->set_preferred_size(size);
  EXPECT_EQ(mid_->SizeInBytes(), 0) << "No image";
  mid_->set_image_region({0, 63, 0, 47});
  mid_->set_component_range({0, 0});
  EXPECT_EQ(mid_->NumElements(), 64 * 48);
  // Memory is counted for the 4 rows held, not for the 48 of the image: 64 * 4 * 2 = 512 bytes.
  EXPECT_EQ(mid_->SizeInBytes(), 64 * 4 * 2);
  // One id bit makes 1 << 1 = 2 slices. Slice 1 holds 32 of the 64 columns, thus 256 bytes, and 2
  // is no longer a valid id.
  mid_->SetSlices(1, 4);
  EXPECT_EQ(mid_->num_mapped_slices(), 2);
  EXPECT_EQ(mid_->SliceSizeInBytes(1), 32 * 4 * 2);
  EXPECT_DEATH(mid_->SliceSizeInBytes(2), "slice_id");
}

}  // namespace
}  // namespace korvane
