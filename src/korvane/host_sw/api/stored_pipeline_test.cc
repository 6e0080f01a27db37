/*
 * Checks that translator options, pipeline shapes and pipeline mappings survive the way into their
 * protos and back. The tests compare printed text from before and after, so a field that printing
 * leaves out is not covered. Other cases hand damaged or doubled entries to the loaders, and
 * expect either a refusal or that the first entry wins.
 */
#include "korvane/host_sw/api/stored_pipeline.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/buffer_size_calculator.h"
#include "korvane/compiler/mapping/mapper_selection.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace imx_internal {
namespace {

namespace mapping = korvane::mapping;
namespace proto = precompiled_graph_proto;
using korvane::translation::TranslatorOptions;

// Works for whatever has a stream operator, which lets one helper turn shapes and mappings into
// comparable text.
template <typename T>
std::string ToString(const T& value) {
  std::ostringstream text;
  text << value;
  return text.str();
}

TEST(StoredTranslatorOptionsTest, ComeBack) {
  TranslatorOptions options;
  options.max_unrolled_visa_size = 100;
  options.emulate_8bit = false;
  options.fb_extra_rows = "__in:3";
  const proto::TranslatorOptions stored = TranslatorOptionsToProto(options);
  // The count is a lower bound, so more options may join, but position 94 is pinned together with
  // its name and value.
  EXPECT_GE(stored.option_name_size(), 102);
  EXPECT_EQ(stored.option_name(94), "force_stp_mapping");
  EXPECT_EQ(stored.option_value(94), "-1");
  const auto loaded = ProtoToTranslatorOptions(stored);
  ASSERT_TRUE(loaded.ok()) << loaded.status();
  std::ostringstream before, after;
  options.Print(before);
  loaded->Print(after);
  EXPECT_EQ(after.str(), before.str());
}

TEST(StoredTranslatorOptionsTest, RefuseWhatNobodyKnows) {
  proto::TranslatorOptions stored;
  // A name without a value leaves the two lists unequal in length.
  stored.add_option_name("emulate_8bit");
  EXPECT_FALSE(ProtoToTranslatorOptions(stored).ok());
  stored.add_option_value("yes");
  EXPECT_FALSE(ProtoToTranslatorOptions(stored).ok());
  stored.set_option_value(0, "0");
  const auto loaded = ProtoToTranslatorOptions(stored);
  ASSERT_TRUE(loaded.ok()) << loaded.status();
  EXPECT_FALSE(loaded->emulate_8bit);
  // The value 0 has just loaded well under a known name, so only the unknown name can cause this
  // refusal.
  stored.set_option_name(0, "speed");
  EXPECT_FALSE(ProtoToTranslatorOptions(stored).ok());
  stored.set_option_name(0, "dma_transfer_region_width_words");
  EXPECT_FALSE(ProtoToTranslatorOptions(stored).ok()) << "0 is no width";
}

TEST(StoredPipelineTest, ShapeAndMappingComeBack) {
  const auto ipu = mapping::DescribeIpu(korvane::kTavik);
  const auto target = mapping::MakeWholeTarget(ipu);
  const korvane::TestPipeline pipeline = mapping::MakeImagePipeline(
      mapping::SumStage("a", {{"__in", -1, 1}}, "__x") +
          mapping::SumStage("b", {{"__x"}}, "__out"),
      48, 64);
  // The DMA stages get their buffers here, before sizes are calculated and the mapper runs.
  for (korvane::PipelineStage* stage : pipeline->dma_stages()) {
    stage->dma_operation()->buffer.emplace(48, 64, 1, 16);
  }
  mapping::BufferSizeCalculator(ipu.stp_desc, {}, pipeline.get()).Calculate();
  ASSERT_TRUE(mapping::CreatePipelineMapper(pipeline.get(), target.get(), {})
                  ->Map()
                  .ok());
  ASSERT_TRUE(target->dma_node()->AllocateChannels().ok());

  const mapping::PipelineShape shape(*pipeline);
  proto::PipelineShape stored_shape = PipelineShapeToProto(shape);
  // Of two entries, the first counts.
  *stored_shape.add_buffer_shape() = stored_shape.buffer_shape(0);
  // The doubled entry loses its components, so the texts would differ if it replaced the first
  // one.
  stored_shape.mutable_buffer_shape()->rbegin()->clear_components();
  *stored_shape.add_stage_shape() = stored_shape.stage_shape(0);
  stored_shape.mutable_stage_shape()->rbegin()->clear_image_region();
  const auto loaded_shape = ProtoToPipelineShape(stored_shape);
  ASSERT_TRUE(loaded_shape.ok()) << loaded_shape.status();
  EXPECT_EQ(ToString(*loaded_shape), ToString(shape));

  const mapping::PipelineMapping placed(*pipeline);
  proto::PipelineMapping stored_mapping = PipelineMappingToProto(placed);
  *stored_mapping.add_compute_stage_mapping() =
      stored_mapping.compute_stage_mapping(0);
  // 77 marks the doubled entry; the text must still equal that of the mapping it was not added to.
  stored_mapping.mutable_compute_stage_mapping()->rbegin()->set_stp_id(77);
  *stored_mapping.add_buffer_mapping() = stored_mapping.buffer_mapping(0);
  stored_mapping.mutable_buffer_mapping()->rbegin()->set_lbp_id(77);
  EXPECT_EQ(ToString(ProtoToPipelineMapping(stored_mapping)), ToString(placed));
}

}  // namespace
}  // namespace imx_internal
