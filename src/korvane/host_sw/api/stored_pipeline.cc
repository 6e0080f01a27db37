/*
 * Turns the compiler's options, mapping and shape for a pipeline into protobuf messages and back.
 * The functions come in pairs that must change together: a field that one writes and the other
 * doesn't read is lost on loading. Maps are stored as lists whose entries carry their own key, and
 * loading rebuilds the maps from them. Options and shapes can be refused while loading; a mapping
 * is taken over as it stands.
 */
#include "korvane/host_sw/api/stored_pipeline.h"

#include <cstdint>

#include "korvane/host_sw/api/stored_region.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

namespace proto = precompiled_graph_proto;
using common::hardware::LineBufferSize;
using korvane::mapping::PipelineMapping;
using korvane::mapping::PipelineShape;
using korvane::translation::TranslatorOptions;

// --- Values of both kinds

void Store(const LineBufferSize& size, proto::LineBufferSize* stored) {
  // The cast keeps the number, so both enums must give the same number to the same kind. Load
  // relies on this too.
  stored->set_type(static_cast<proto::LineBufferSize::Type>(size.type));
  // LineBufferSize has the fields of all kinds side by side, while the message has a part for each
  // kind with sizes. Just the fields of the current kind are stored; values in the others don't
  // survive a round trip.
  switch (size.type) {
    case common::hardware::MAPPING_UNKNOWN:
      break;
    case common::hardware::MAPPING_FULLWIDTH:
      stored->mutable_fb_size()->set_fb_rows(size.fb_rows);
      stored->mutable_fb_size()->set_reuse_rows(size.reuse_rows);
      break;
    case common::hardware::MAPPING_SLIDING: {
      proto::LineBufferSize::SlidingSize* const window =
          stored->mutable_sb_size();
      window->set_fb_rows(size.fb_rows);
      window->set_sb_rows(size.sb_rows);
      window->set_sb_cols(size.sb_cols);
      window->set_fb_offset(size.fb_offset);
      window->set_reuse_rows(size.reuse_rows);
      break;
    }
    case common::hardware::MAPPING_CONSTANT:
      stored->mutable_cb_size()->set_num_entries(size.cb_num_entries);
      break;
  }
}

LineBufferSize Load(const proto::LineBufferSize& stored) {
  LineBufferSize size;
  size.type = static_cast<common::hardware::LineBufferSizeType>(stored.type());
  // The type alone decides which part is read. If the file lacks that part, protobuf's getters
  // give the defaults of its fields rather than an error. Fields of other kinds keep the defaults
  // of LineBufferSize.
  switch (size.type) {
    case common::hardware::MAPPING_UNKNOWN:
      break;
    case common::hardware::MAPPING_FULLWIDTH:
      size.fb_rows = stored.fb_size().fb_rows();
      size.reuse_rows = stored.fb_size().reuse_rows();
      break;
    case common::hardware::MAPPING_SLIDING:
      size.fb_rows = stored.sb_size().fb_rows();
      size.sb_rows = stored.sb_size().sb_rows();
      size.sb_cols = stored.sb_size().sb_cols();
      size.fb_offset = stored.sb_size().fb_offset();
      size.reuse_rows = stored.sb_size().reuse_rows();
      break;
    case common::hardware::MAPPING_CONSTANT:
      size.cb_num_entries = stored.cb_size().num_entries();
      break;
  }
  return size;
}

}  // namespace

proto::TranslatorOptions TranslatorOptionsToProto(
    const TranslatorOptions& options) {
  proto::TranslatorOptions stored;
  // Names and values go into two parallel lists: the value at index i belongs to the name at index
  // i, so both must be added in the same round.
  for (const auto& [name, value] : options.List()) {
    stored.add_option_name(name);
    stored.add_option_value(value);
  }
  return stored;
}

util::StatusOr<TranslatorOptions> ProtoToTranslatorOptions(
    const proto::TranslatorOptions& stored) {
  // Must come before the loop, which uses one index for both lists: with three names and two
  // values it would ask for value 2, which doesn't exist.
  if (stored.option_name_size() != stored.option_value_size()) {
    return util::MakeInvalidArgumentStatus()
           << stored.option_name_size() << " options have "
           << stored.option_value_size() << " values";
  }
  TranslatorOptions options;
  for (int i = 0; i < stored.option_name_size(); ++i) {
    RETURN_IF_ERROR(
        options.TrySetOption(stored.option_name(i), stored.option_value(i)));
  }
  // Comes after the loop so that it judges the complete set, not one that is half filled.
  RETURN_IF_ERROR(options.Validate());
  return options;
}

proto::PipelineMapping PipelineMappingToProto(const PipelineMapping& mapping) {
  proto::PipelineMapping stored;
  for (const auto& [stage_id, stp_id] : mapping.stencil_processors()) {
    proto::ComputeStageMapping* const stage =
        stored.add_compute_stage_mapping();
    stage->set_stage_id(stage_id);
    stage->set_stp_id(stp_id);
  }
  // A DMA stage can have several channels; they are stored in the order of the list and come back
  // in it.
  for (const auto& [stage_id, channels] : mapping.dma_channels()) {
    proto::DmaStageMapping* const stage = stored.add_dma_stage_mapping();
    stage->set_stage_id(stage_id);
    for (const int32_t channel : channels) stage->add_channel_id(channel);
  }
  for (const auto& [key, slice] : mapping.slices()) {
    proto::BufferMapping* const buffer = stored.add_buffer_mapping();
    // The key is a pair of buffer and slice, so a buffer with three slices gives three entries
    // with the same buffer id.
    buffer->set_buffer_id(key.first);
    buffer->set_slice_id(key.second);
    buffer->set_lbp_id(slice.lbp_id);
    buffer->set_lb_id(slice.lb_id);
    buffer->set_fb_base_address(slice.fb_base_address);
    buffer->set_sb_base_address(slice.sb_base_address);
    // The size must fit a signed 32-bit number, at most 2147483647 bytes, to come back unchanged.
    buffer->set_allocated_size(static_cast<int32_t>(slice.size_in_bytes));
  }
  return stored;
}

// Has no status to return: ids and addresses are copied without comparing them with a pipeline, so
// a result doesn't mean that the mapping fits one.
PipelineMapping ProtoToPipelineMapping(const proto::PipelineMapping& stored) {
  PipelineMapping mapping;
  for (const proto::ComputeStageMapping& stage :
       stored.compute_stage_mapping()) {
    // emplace leaves an existing key alone: if stage 3 is listed with processor 1 and later with
    // 2, it stays on 1. Assigning with [] would let the last entry win.
    mapping.stencil_processors().emplace(stage.stage_id(), stage.stp_id());
  }
  for (const proto::DmaStageMapping& stage : stored.dma_stage_mapping()) {
    mapping.dma_channels().emplace(
        stage.stage_id(), std::vector<int32_t>(stage.channel_id().begin(),
                                               stage.channel_id().end()));
  }
  for (const proto::BufferMapping& buffer : stored.buffer_mapping()) {
    // The values are matched to the members of Slice by position. Swapping two ids or addresses
    // would still compile, so keep this order in step with the struct.
    const PipelineMapping::Slice slice = {
        buffer.lbp_id(), buffer.lb_id(), buffer.fb_base_address(),
        buffer.sb_base_address(), buffer.allocated_size()};
    mapping.slices().emplace(
        PipelineMapping::SliceKey(buffer.buffer_id(), buffer.slice_id()),
        slice);
  }
  return mapping;
}

proto::PipelineShape PipelineShapeToProto(const PipelineShape& shape) {
  proto::PipelineShape stored;
  for (const auto& [stage_id, region] : shape.stages()) {
    proto::StageShape* const stage = stored.add_stage_shape();
    stage->set_stage_id(stage_id);
    StoreRegion(region, stage->mutable_image_region());
  }
  for (const auto& [buffer_id, buffer_shape] : shape.buffers()) {
    proto::BufferShape* const buffer = stored.add_buffer_shape();
    buffer->set_buffer_id(buffer_id);
    StoreRegion(buffer_shape.region, buffer->mutable_image_region());
    // Stored as the two bounds, which LoadRange checks and joins into a range again.
    buffer->mutable_components()->set_start(buffer_shape.component_range.start);
    buffer->mutable_components()->set_end(buffer_shape.component_range.end);
    Store(buffer_shape.size, buffer->mutable_line_buffer_size());
  }
  return stored;
}

util::StatusOr<PipelineShape> ProtoToPipelineShape(
    const proto::PipelineShape& stored) {
  PipelineShape shape;
  for (const proto::StageShape& stage : stored.stage_shape()) {
    shape.stages().emplace(stage.stage_id(), LoadRegion(stage.image_region()));
  }
  for (const proto::BufferShape& buffer : stored.buffer_shape()) {
    // A bad range ends the loading with its error, and the shape filled so far is dropped, so
    // callers never get part of one.
    ASSIGN_OR_RETURN(const base::Range components,
                     LoadRange(buffer.components()));
    // Also filled by position: region, components, then line buffer size.
    const PipelineShape::BufferShape buffer_shape = {
        LoadRegion(buffer.image_region()), components,
        Load(buffer.line_buffer_size())};
    shape.buffers().emplace(buffer.buffer_id(), buffer_shape);
  }
  return shape;
}

}  // namespace imx_internal
