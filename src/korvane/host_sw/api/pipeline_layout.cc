/*
 * Turns a pipeline layout into the stored graph's messages and back. Loading takes more care than
 * storing: it demands all four parts, converts them one by one, rebuilds the pipeline from its
 * message and then checks that the mapping and the shape cover its stages and buffers. The first
 * problem ends the load with a status, so callers get either a checked layout or none. The rebuilt
 * pipeline serves the check alone and is dropped afterwards.
 */
#include "korvane/host_sw/api/pipeline_layout.h"

#include <cstdint>
#include <numeric>
#include <utility>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/host_sw/api/stored_pipeline.h"
#include "korvane/host_sw/api/stored_pipeline_graph.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using korvane::PipelineBuffer;
using korvane::PipelineStage;

// Whether the program begins where it may, and other stripes can do so, too:
// whole steps away that keep its alignment.
bool IsOnGrid(int64_t start, int32_t step, int32_t alignment, int32_t offset) {
  // The remainder rounds down, so starts left of or above the origin work too: -24 with alignment
  // 16 is -2 * 16 + 8 and suits offset 8. Stripes can move by common multiples of step and
  // alignment; for 24 and 16 that is 48. The least one is computed in 64 bits, where it cannot
  // overflow, and must fit into 32.
  return base::remainder_round_minus_inf(start, alignment) == offset &&
         std::lcm<int64_t>(step, alignment) <= INT32_MAX;
}

bool SuitsProgram(const PipelineStage& stage, const base::ImageRegion& region) {
  // Short-circuiting matters here: a DMA stage passes before its program is asked for.
  if (stage.IsDmaStage() || !stage.program()->HasStartAddressAlignment()) {
    return true;
  }
  const auto alignment = stage.program()->GetStartAddressAlignment();
  const korvane::Pixels step = stage.Stride();
  return IsOnGrid(region.left, step.x, alignment.x, alignment.x_offset) &&
         IsOnGrid(region.top, step.y, alignment.y, alignment.y_offset);
}

// Whether everything has a shape and a place.
util::Status Check(const PipelineLayout& layout,
                   const korvane::Pipeline& pipeline) {
  const auto& [stages, buffers] =
      std::tie(layout.shape.stages(), layout.shape.buffers());
  for (const PipelineStage* stage : pipeline.stages()) {
    const int32_t id = stage->stage_id();
    bool is_mapped = layout.mapping.stencil_processors().count(id) != 0;
    if (stage->IsDmaStage()) {
      // A transfer needs one channel for each buffer that it reads or writes, so a list of the
      // wrong length counts as unmapped.
      const auto channels = layout.mapping.dma_channels().find(id);
      is_mapped = channels != layout.mapping.dma_channels().end() &&
                  channels->second.size() == stage->input_buffers().size() +
                                                 stage->output_buffers().size();
    }
    const auto shape = stages.find(id);
    // The order protects the iterator: the shape is read only once it is known to exist.
    if (!is_mapped || shape == stages.end() ||
        !SuitsProgram(*stage, shape->second)) {
      return util::MakeInvalidArgumentStatus()
             << "The stored pipeline has no place for " << *stage;
    }
  }
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    const auto shape = buffers.find(buffer->buffer_id());
    // Here, too, the end of the map is ruled out before the size is read. A buffer that no stage
    // writes is refused even if it has a shape.
    bool is_good = shape != buffers.end() && shape->second.size.IsValid() &&
                   !buffer->writers().empty();
    for (int32_t slice = 0; slice < buffer->num_slices(); ++slice) {
      is_good &=
          layout.mapping.slices().count({buffer->buffer_id(), slice}) != 0;
    }
    if (!is_good) {
      return util::MakeInvalidArgumentStatus()
             << "The stored pipeline has no place for " << *buffer;
    }
  }
  return util::OkStatus();
}

}  // namespace

// Replaces the four parts that LoadPipelineLayout demands and leaves the other fields of the
// message as they are.
void StorePipelineLayout(const PipelineLayout& layout,
                         precompiled_graph_proto::PrecompiledGraph* stored) {
  *stored->mutable_pipeline_graph() = layout.pipeline;
  *stored->mutable_pipeline_mapping() = PipelineMappingToProto(layout.mapping);
  *stored->mutable_pipeline_shape() = PipelineShapeToProto(layout.shape);
  *stored->mutable_translator_options() =
      TranslatorOptionsToProto(layout.options);
}

util::StatusOr<std::shared_ptr<const PipelineLayout>> LoadPipelineLayout(
    const precompiled_graph_proto::PrecompiledGraph& stored) {
  // Absent messages would read as empty ones, so presence is asked for explicitly. std::pair turns
  // the literals into pointers, which gives all entries the one type that the braced list needs.
  for (const auto& [is_there, check] :
       {std::pair(stored.has_pipeline_graph(),
                  "proto_pcg.has_pipeline_graph()"),
        std::pair(stored.has_pipeline_mapping(),
                  "proto_pcg.has_pipeline_mapping()"),
        std::pair(stored.has_pipeline_shape(),
                  "proto_pcg.has_pipeline_shape()"),
        std::pair(stored.has_translator_options(),
                  "proto_pcg.has_translator_options()")}) {
    if (!is_there) {
      return util::MakeInvalidArgumentStatus()
             << "The stored pipeline is incomplete: " << check;
    }
  }
  auto layout = std::make_shared<PipelineLayout>();
  layout->pipeline = stored.pipeline_graph();
  layout->mapping = ProtoToPipelineMapping(stored.pipeline_mapping());
  ASSIGN_OR_RETURN(layout->shape,
                   ProtoToPipelineShape(stored.pipeline_shape()));
  ASSIGN_OR_RETURN(layout->options,
                   ProtoToTranslatorOptions(stored.translator_options()));
  layout->options.dump_path.clear();  // Of another process.
  ASSIGN_OR_RETURN(const std::unique_ptr<PipelineBundle> bundle,
                   ProtoToPipeline(layout->pipeline));
  // Comes last because it compares the converted mapping and shape with the rebuilt pipeline.
  RETURN_IF_ERROR(Check(*layout, bundle->pipeline));
  return std::shared_ptr<const PipelineLayout>(std::move(layout));
}

}  // namespace imx_internal
