#include "korvane/apps/halide/compiled_message.h"

#include <map>
#include <set>
#include <string>
#include <utility>

#include "gtest/gtest.h"
#include "korvane/compiler/hardware_setup/known_ipus.h"
#include "korvane/compiler/mapping/pipeline_runner.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_splitter.h"
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::halide {
namespace {

using pipeline_ir::PipelineIr;
using pipeline_ir::PipelineShape;

struct Size {
  int32_t width, height;
};

// Of all images, for an output of this size.
std::map<std::string, Size> GetSizes(const Graph& graph, const Size& output) {
  std::map<std::string, Size> sizes;
  for (size_t i = 0; i < graph.outputs.size(); ++i) {
    const size_t halvings = graph.outputs.size() > 2 ? i : 0;
    sizes[graph.outputs[i]] = {((output.width - 1) >> halvings) + 1,
                               ((output.height - 1) >> halvings) + 1};
  }
  for (auto program = graph.programs.rbegin(); program != graph.programs.rend();
       ++program) {
    Size size = {};
    for (const GraphImage& image : program->outputs) {
      if (sizes.count(image.name) != 0) size = sizes[image.name];
    }
    for (const auto& [name, footprint] : program->inputs) {
      const auto scale = [&footprint = footprint](int32_t length) {
        return (length * footprint.scale + footprint.divisor - 1) /
               footprint.divisor;
      };
      sizes.emplace(name, Size{scale(size.width), scale(size.height)});
    }
  }
  return sizes;
}

// As hosts tell the sizes of their images.
PipelineShape DescribeImages(const std::map<std::string, Size>& sizes,
                             const PipelineIr& ir) {
  PipelineShape shape;
  const auto set = [&](const std::string& name, auto* image) {
    // Such as "__gradient" or "__gradient.splitted_one".
    const Size& size = sizes.at(name.substr(2, name.find('.') - 2));
    for (const int32_t length : {size.width, size.height}) {
      auto* const dimension = image->add_dimension();
      dimension->set_start(0);
      dimension->set_end(length - 1);
    }
  };
  for (const auto& [id, stage] : ir.pipeline_graph().stage_map()) {
    if (stage.transfer().is_streaming()) {
      set(stage.transfer().name(), &(*shape.mutable_stage_shapes())[id]);
    }
  }
  for (const auto& [id, buffer] : ir.pipeline_graph().buffer_map()) {
    if (buffer.has_padding_parameter()) {
      set(buffer.name(), &(*shape.mutable_buffer_shapes())[id]);
    }
  }
  return shape;
}

base::ImageRegion RegionOf(const pipeline_ir::ImageShape& shape) {
  return {shape.dimension(0).start(), shape.dimension(0).end(),
          shape.dimension(1).start(), shape.dimension(1).end()};
}

// Lets all stages go over their rows. A processor would wait for ever for those
// that a line buffer has no room for; simulated ones hold whole images.
void CheckRows(const PipelineIr& ir, const PipelineShape& stripe,
               const Pipeline& pipeline) {
  for (const auto& [id, stage] : ir.pipeline_graph().stage_map()) {
    if (stage.has_program() || stage.transfer().is_streaming()) {
      pipeline.FindStageById(id)->set_image_region(
          RegionOf(stripe.stage_shapes().at(id)));
    }
  }
  const auto& sizes =
      ir.pipeline_configurations().line_buffer_size_parameters();
  std::set<const PipelineBuffer*> sliding;
  for (const auto& [id, size] : sizes) {
    PipelineBuffer* const buffer = pipeline.FindBufferById(id);
    buffer->set_image_region(RegionOf(stripe.buffer_shapes().at(id)));
    if (size.has_sb_size()) sliding.insert(buffer);
  }
  mapping::PipelineRunner runner(analysis::Dimension::kRows, pipeline, sliding);
  runner.Run();
  for (const auto& [id, size] : sizes) {
    const PipelineBuffer& buffer = *pipeline.FindBufferById(id);
    const mapping::BufferStats& needed = runner.GetBufferStats(buffer);
    EXPECT_GE(size.has_sb_size()
                  ? size.sb_size().sb_rows() + size.sb_size().fb_rows()
                  : size.fb_size().fb_rows(),
              needed.min_required_lines)
        << buffer;
    EXPECT_FALSE(size.has_sb_size() && needed.sliding_buffer_disabled)
        << buffer;
  }
}

class CompiledMessageTest : public testing::TestWithParam<Chip> {};

INSTANTIATE_TEST_SUITE_P(HardwareId, CompiledMessageTest,
                         testing::Values(kTavik, kMirlox, kOstrel),
                         [](const auto& info) {
                           return NameOfChip(info.param);
                         });

TEST_P(CompiledMessageTest, HasRoomForTheRowsOfImagesOfAnySize) {
  for (const Graph& graph : GetGraphCatalog()) {
    SCOPED_TRACE(graph.name);
    const auto message = CompileMessage(graph, GetParam());
    ASSERT_TRUE(message.ok()) << message.status();
    const PipelineIr& ir = message->ir;
    EXPECT_EQ(pipeline_ir::ValidatePipelineIr(ir), util::OkStatus());
    // The outputs of searches have an element for each tile.
    const int32_t scale = graph.width < 64 ? 16 : 1;
    for (const auto& [width, height] :
         {std::pair(64, 64), {61, 61}, {100, 37}, {130, 270}, {1920, 1080}}) {
      SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height));
      const Size output = {(width + scale - 1) / scale,
                           (height + scale - 1) / scale};
      const auto stripes = pipeline_ir::SplitPipelineShape(
          ir.reshape_info(), ir.pipeline_shape(),
          DescribeImages(GetSizes(graph, output), ir));
      ASSERT_TRUE(stripes.ok()) << stripes.status();
      for (const PipelineShape& stripe : *stripes) {
        CheckRows(ir, stripe, *message->pipeline);
      }
    }
  }
}

}  // namespace
}  // namespace korvane::halide
