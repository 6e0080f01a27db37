/*
 * Turns a compiled pipeline into a PipelineIr message: its stages and buffers, their shapes and
 * places on the device, and a graph of nodes from which sizes can be derived. The constructor of
 * Writer picks what belongs in the message, and Write() then fills it in a fixed order, in which
 * later steps look up nodes and processors that earlier ones recorded. Constants come last, as
 * extra stages and buffers with ids of their own. Whatever is looked up with at() must be there,
 * so the CompiledGraph has to be complete and belong to the same pipeline.
 */
#include "korvane/compiler/driver/pipeline_ir_writer.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/mapping/transfer_regions.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/interfaces/hardware/noc_description.h"

namespace korvane::translation {
namespace {

using common::hardware::kNocDataBlockHeight;
using common::hardware::kNocDataBlockWidth;
using common::hardware::PaddingMethod;
using common::software::BufferDescription;
using pipeline_ir::IpuNodeIdentifier;
using pipeline_ir::PaddingParameter;
using pipeline_ir::PipelineIr;
using pipeline_ir::ProcessorMemoryLocation;
using pipeline_ir::TransferDescription;
using DataEdge = pipeline_ir::PipelineReshapeInfo::DataEdge;

constexpr size_t kWordBytes = 16;

// Dimensions carry no names, so the order of calls decides which is which. Both bounds must fit
// into 32 bits.
void AddRange(int64_t start, int64_t end, pipeline_ir::ImageShape* shape) {
  auto* const dimension = shape->add_dimension();
  dimension->set_start(static_cast<int32_t>(start));
  dimension->set_end(static_cast<int32_t>(end));
}

// Columns come before rows, the order that alignments and edges follow as well.
void AddRegion(const base::ImageRegion& region,
               pipeline_ir::ImageShape* shape) {
  AddRange(region.left, region.right, shape);
  AddRange(region.top, region.bottom, shape);
}

void SetNode(IpuNodeIdentifier::Kind kind, int32_t id,
             IpuNodeIdentifier* node) {
  node->set_kind(kind);
  node->set_id(id);
}

// Whatever isn't BUFFER_NUMERIC_TYPE_SINT is written as unsigned. Sizes other than 8 and 16 bits
// end the process.
pipeline_ir::NumericType NumericTypeOf(const BufferDescription& image) {
  const bool is_signed =
      image.numeric_type == common::software::BUFFER_NUMERIC_TYPE_SINT;
  switch (image.bits_per_component) {
    case 8:
      return is_signed ? pipeline_ir::INT8 : pipeline_ir::UINT8;
    case 16:
      return is_signed ? pipeline_ir::INT16 : pipeline_ir::UINT16;
    default:
      LOG(FATAL) << "No such pixels: " << image;
      return pipeline_ir::NUMERIC_TYPE_UNSPECIFIED;
  }
}

// Without what fills up the processor's memory.
std::string GetWords(const assembler::AssembledProgram& program) {
  // Searches from the back for the last byte that isn't 0. If that is byte 20, the size is 21 and
  // 32 bytes are kept, so the last word stays whole with the zeros that belong to it. The binary
  // must consist of whole words, or rounding up could go past its end.
  const auto end = std::find_if(program.binary.rbegin(), program.binary.rend(),
                                [](uint8_t byte) { return byte != 0; });
  const auto size = static_cast<size_t>(program.binary.rend() - end);
  return {
      program.binary.begin(),
      program.binary.begin() + base::RoundUpToCongruent(size, kWordBytes, 0)};
}

class Writer {
 public:
  // Keeps references to both arguments, which must outlive the writer.
  Writer(const CompiledGraph& graph, const Pipeline& pipeline)
      : graph_(graph), pipeline_(pipeline) {
    ir_.mutable_pipeline_symbol_tables();
    for (const PipelineStage* stage : pipeline.stages()) {
      if (!mapping::DoesRequireMapping(*stage)) continue;
      stages_.push_back(stage);
      // Ends up one above the highest id among the mapped stages, where AddData begins to number
      // its own.
      next_stage_ = std::max(next_stage_, stage->stage_id() + 1);
    }
    for (const PipelineBuffer* buffer : pipeline.buffers()) {
      // Counts buffers without a line buffer too, so a new id can't meet any that the pipeline
      // uses: after buffers 0 and 3, the next is 4.
      next_buffer_ = std::max(next_buffer_, buffer->buffer_id() + 1);
      if (buffer->RequiresLineBuffer()) buffers_.push_back(buffer);
    }
  }

  // May be called once, as it moves the message out. AddEdges needs the nodes from AddStage and
  // AddBuffer, and AddData needs the processors that AddProgram recorded.
  PipelineIr Write() {
    for (const PipelineStage* stage : stages_) AddStage(*stage);
    for (const PipelineBuffer* buffer : buffers_) AddBuffer(*buffer);
    AddSeeds();
    AddEdges();
    for (const auto& blob : graph_.application->data_blobs()) AddData(*blob);
    return std::move(ir_);
  }

 private:
  // Like the three functions after it, this makes an empty entry on first use. The order in which
  // the parts of an entry are filled thus doesn't matter, but a wrong id would add an entry
  // instead of failing.
  pipeline_ir::Stage* stage(int32_t id) {
    return &(*ir_.mutable_pipeline_graph()->mutable_stage_map())[id];
  }
  pipeline_ir::Buffer* buffer(int32_t id) {
    return &(*ir_.mutable_pipeline_graph()->mutable_buffer_map())[id];
  }
  pipeline_ir::StageMapping* stage_mapping(int32_t id) {
    return &(*ir_.mutable_pipeline_mapping()->mutable_stage_mappings())[id];
  }
  pipeline_ir::BufferMapping* buffer_mapping(int32_t id) {
    return &(*ir_.mutable_pipeline_mapping()->mutable_buffer_mappings())[id];
  }

  // --- Stages

  void AddStage(const PipelineStage& compiled) {
    const int32_t id = compiled.stage_id();
    for (const PipelineBuffer* input : compiled.input_buffers()) {
      // Buffers without a line buffer have no entry in the message, so no stage may refer to their
      // ids.
      if (input->RequiresLineBuffer()) {
        stage(id)->add_input_buffer_id(input->buffer_id());
      }
    }
    for (const PipelineBuffer* output : compiled.output_buffers()) {
      if (output->RequiresLineBuffer()) {
        stage(id)->add_output_buffer_id(output->buffer_id());
      }
    }
    const Pixels stride = compiled.Stride();
    auto& steps = (*ir_.mutable_pipeline_configurations()
                        ->mutable_stage_traversal_strides())[id];
    steps.set_x(stride.x);
    steps.set_y(stride.y);
    AddRegion(graph_.shape.stages().at(id),
              &(*ir_.mutable_pipeline_shape()->mutable_stage_shapes())[id]);
    AddStageNodes(compiled);
    if (compiled.IsDmaStage()) {
      AddTransfer(compiled);
    } else {
      AddProgram(compiled);
    }
  }

  // An output has a node for each buffer that it is made of.
  void AddStageNodes(const PipelineStage& compiled) {
    const int32_t id = compiled.stage_id();
    // An output of three buffers gets three nodes, entered in the order of its input buffers;
    // AddEdges hands them out in that order.
    const size_t num_nodes =
        compiled.IsOutputDmaStage() ? compiled.input_buffers().size() : 1;
    auto& info = *ir_.mutable_reshape_info();
    for (size_t i = 0; i < num_nodes; ++i) {
      const int32_t node = next_node_++;
      (*info.mutable_stage_node_map())[id].add_entry(node);
      pipeline_ir::NodeAlignment& before =
          (*info.mutable_stage_pre_alignments())[node];
      pipeline_ir::NodeAlignment& after =
          (*info.mutable_stage_post_alignments())[node];
      AddAlignment(compiled, &before);
      // Must follow AddAlignment, as only the rows of an input differ after the stage; its columns
      // are the same on both sides.
      after = before;
      // Whatever the steps of a transfer, its line buffer may begin at any
      // block of rows.
      if (compiled.IsInputDmaStage()) {
        after.mutable_dimension(1)->set_stride(kNocDataBlockHeight);
        after.mutable_dimension(1)->set_offset(0);
      }
    }
  }

  // Line buffers have no more rows than it takes if all stages go on in the
  // steps for which they were compiled.
  void AddAlignment(const PipelineStage& compiled,
                    pipeline_ir::NodeAlignment* alignment) const {
    // The default for transfers, and for programs that don't state an alignment of their own.
    StartAddressAlignment start = {kNocDataBlockWidth, kNocDataBlockWidth};
    if (compiled.IsComputeStage() &&
        compiled.program()->HasStartAddressAlignment()) {
      start = compiled.program()->GetStartAddressAlignment();
    }
    auto* const columns = alignment->add_dimension();
    columns->set_stride(start.x);
    columns->set_offset(start.x_offset);
    // The larger of the two wins: an alignment of 16 rows with a stride of 32 gives steps of 32.
    const int32_t step = std::max(start.y, compiled.Stride().y);
    auto* const rows = alignment->add_dimension();
    rows->set_stride(step);
    // Rounding towards minus infinity keeps the offset between 0 and step - 1 even if the stage
    // begins above the image: with steps of 16, a top of -4 gives 12.
    rows->set_offset(static_cast<int32_t>(base::remainder_round_minus_inf(
        graph_.shape.stages().at(compiled.stage_id()).top, int64_t{step})));
  }

  void AddTransfer(const PipelineStage& compiled) {
    const int32_t id = compiled.stage_id();
    const DmaOperation& operation = *compiled.dma_operation();
    const bool is_input = compiled.IsInputDmaStage();
    TransferDescription* const transfer = stage(id)->mutable_transfer();
    // An input is named after what it writes, and an output after what it reads.
    transfer->set_name(is_input ? operation.output_name : operation.input_name);
    transfer->set_direction(is_input ? TransferDescription::HOST_TO_IPU
                                     : TransferDescription::IPU_TO_HOST);
    transfer->mutable_layout()->set_element_type(
        NumericTypeOf(*operation.buffer));
    transfer->mutable_layout()->set_num_dimensions(operation.num_dimensions);
    transfer->set_is_streaming(true);

    // Steps that can't be had end the process here, since the writer has no way to return an
    // error.
    const auto steps = mapping::GetTransferSteps(compiled, graph_.options);
    CHECK(steps.ok()) << steps.status();
    auto& parameters = (*ir_.mutable_pipeline_configurations()
                             ->mutable_dma_transfer_parameters())[id];
    parameters.mutable_sheet_size()->set_width(steps->sheet_size.x);
    parameters.mutable_sheet_size()->set_height(steps->sheet_size.y);
    parameters.set_stripe_height(steps->stripe_height);

    SetNode(IpuNodeIdentifier::DMA_NODE, 0,
            stage_mapping(id)->mutable_node_id());
    const std::vector<int32_t>& channels = graph_.mapping.dma_channels().at(id);
    const std::vector<PipelineBuffer*>& moved =
        mapping::GetTransferredBuffers(compiled);
    // Channels and buffers are matched by position, so the mapping must list a channel for each
    // moved buffer, in the order of GetTransferredBuffers.
    for (size_t i = 0; i < moved.size(); ++i) {
      (*stage_mapping(id)
            ->mutable_dma_channel_id_map())[moved[i]->buffer_id()] =
          channels[i];
    }
  }

  void AddProgram(const PipelineStage& compiled) {
    const int32_t id = compiled.stage_id();
    const int32_t stp_id = graph_.mapping.stencil_processors().at(id);
    // The way back from processor to stage, for AddDataReader. It presumes one stage per
    // processor: a second one would replace the first.
    stages_by_processor_[stp_id] = id;
    SetNode(IpuNodeIdentifier::STP_NODE, stp_id,
            stage_mapping(id)->mutable_node_id());
    stage(id)->mutable_program()->set_name(
        compiled.program_or_operation_name());
    // Programs are found by processor and not by stage.
    stage(id)->mutable_program()->set_pisa_binary(
        GetWords(graph_.programs.at(stp_id)));
  }

  // --- Images between them

  void AddBuffer(const PipelineBuffer& compiled) {
    const int32_t id = compiled.buffer_id();
    pipeline_ir::Buffer* const written = buffer(id);
    written->set_name(compiled.program_buffer_name());
    written->set_kind(pipeline_ir::Buffer::INPUT_OUTPUT);
    SetPadding(compiled, written);
    written->set_writer_stage_id(compiled.GetUniqueWriter()->stage_id());
    // Programs know their read pointers by this order.
    std::set<int32_t> readers;
    // The set sorts the ids and drops repeated ones: readers 5, 2 and 5 are written as 2 and 5.
    for (const PipelineStage* reader : compiled.readers()) {
      readers.insert(reader->stage_id());
    }
    for (const int32_t reader : readers) written->add_reader_stage_id(reader);
    // Nodes of buffers and stages are numbered by the same counter, so an edge can name either
    // kind by its number alone.
    buffer_nodes_[id] = next_node_;
    (*ir_.mutable_reshape_info()->mutable_buffer_node_map())[id] = next_node_++;

    const mapping::PipelineShape::BufferShape& shape =
        graph_.shape.buffers().at(id);
    auto& written_shape =
        (*ir_.mutable_pipeline_shape()->mutable_buffer_shapes())[id];
    AddRegion(shape.region, &written_shape);
    // Components are the third dimension, after columns and rows.
    AddRange(shape.component_range.start, shape.component_range.end,
             &written_shape);
    SetSize(shape.size, &(*ir_.mutable_pipeline_configurations()
                               ->mutable_line_buffer_size_parameters())[id]);

    // Only slice 0 of the buffer is written, as its single location.
    const mapping::PipelineMapping::Slice& slice =
        graph_.mapping.slices().at({id, 0});
    auto* const location = buffer_mapping(id)->add_location();
    SetNode(IpuNodeIdentifier::LBP_NODE, slice.lbp_id,
            location->mutable_node_id());
    auto* const place = location->mutable_line_buffer_location();
    place->set_line_buffer_id(slice.lb_id);
    place->set_fb_base_address(slice.fb_base_address);
    place->set_sb_base_address(slice.sb_base_address);
    place->set_allocation_size(static_cast<int32_t>(slice.size_in_bytes));
  }

  static void SetPadding(const PipelineBuffer& compiled,
                         pipeline_ir::Buffer* written) {
    const common::hardware::BufferPadding& padding = compiled.padding();
    // Has to return before mutable_padding_parameter(), which would make the parameter present
    // even if nothing were set in it.
    if (padding.method == PaddingMethod::DO_NOT_PAD) return;
    PaddingParameter* const parameter = written->mutable_padding_parameter();
    // One field of the padding holds either the value for CONSTANT or the period for PERIODIC. The
    // mirroring methods need neither.
    switch (padding.method) {
      case PaddingMethod::CONSTANT:
        parameter->set_method(PaddingParameter::CONSTANT);
        parameter->set_value(padding.value_or_period);
        break;
      case PaddingMethod::PERIODIC:
        parameter->set_method(PaddingParameter::PERIODIC);
        parameter->set_period(padding.value_or_period);
        break;
      case PaddingMethod::MIRROR_IMAGE:
        parameter->set_method(PaddingParameter::MIRROR_IMAGE);
        break;
      case PaddingMethod::MIRROR_INTERIOR:
        parameter->set_method(PaddingParameter::MIRROR_INTERIOR);
        break;
      default:
        LOG(FATAL) << "Messages don't know the padding of " << compiled;
    }
  }

  // Fills either fb_size or sb_size, so that a reader can tell the type of the line buffer by
  // which one is present.
  static void SetSize(const common::hardware::LineBufferSize& size,
                      pipeline_ir::LineBufferSizeParameter* written) {
    if (size.type == common::hardware::MAPPING_FULLWIDTH) {
      written->mutable_fb_size()->set_fb_rows(size.fb_rows);
      written->mutable_fb_size()->set_reuse_rows(size.reuse_rows);
      return;
    }
    // Anything that is neither full-width nor sliding ends the process, rather than being written
    // with sizes that mean something else.
    CHECK_EQ(size.type, common::hardware::MAPPING_SLIDING);
    auto* const sliding = written->mutable_sb_size();
    sliding->set_fb_rows(size.fb_rows);
    sliding->set_reuse_rows(size.reuse_rows);
    sliding->set_sb_rows(size.sb_rows);
    sliding->set_sb_cols(size.sb_cols);
    sliding->set_fb_offset(size.fb_offset);
  }

  // --- How sizes depend on each other: from the outputs back to the inputs

  // Copies of a stage share its image at multiples of what the compiler chose.
  void AddSeeds() {
    // The outputs are where the sizes start from, and they all belong to group 0.
    for (const PipelineStage* stage : stages_) {
      if (!stage->IsOutputDmaStage()) continue;
      auto* const seed = ir_.mutable_reshape_info()->add_seed_stage();
      seed->set_stage_id(stage->stage_id());
      seed->set_group_id(0);
      // A boundary narrower than a block is raised to the width of a block; a wider one is kept as
      // it is.
      seed->set_split_alignment(
          std::max(kNocDataBlockWidth, stage->dma_operation()->split_boundary));
    }
  }

  // Each stage behind those that read what it writes.
  void AddEdges() {
    const std::vector<PipelineStage*>& order = pipeline_.topological_order();
    // Walking the topological order backwards puts the edges of readers into the list before those
    // of the stages that write for them.
    for (auto it = order.rbegin(); it != order.rend(); ++it) {
      const PipelineStage& stage = **it;
      // The same test as in the constructor. Stages that fail it have no nodes, and at() below
      // would not find them.
      if (!mapping::DoesRequireMapping(stage)) continue;
      // This reference stays valid throughout the loops, because AddEdge adds to the edges and
      // their index maps but not to stage_node_map.
      const auto& nodes =
          ir_.reshape_info().stage_node_map().at(stage.stage_id()).entry();
      for (const PipelineBuffer* output : stage.output_buffers()) {
        if (!output->RequiresLineBuffer()) continue;
        // The first node will do: only outputs to the host have more than one.
        AddEdge(DataEdge::OUTPUT_EDGE, nodes[0],
                buffer_nodes_.at(output->buffer_id()), stage, *output);
      }
      int copy = 0;
      for (const PipelineBuffer* input : stage.input_buffers()) {
        if (!input->RequiresLineBuffer()) continue;
        // With several nodes, the first input goes to node 0 of the stage, the second to node 1
        // and so on. Otherwise all inputs meet in the only node, and the count isn't touched.
        AddEdge(DataEdge::INPUT_EDGE, buffer_nodes_.at(input->buffer_id()),
                nodes[nodes.size() > 1 ? copy++ : 0], stage, *input);
      }
    }
  }

  void AddEdge(DataEdge::Kind kind, int32_t source, int32_t destination,
               const PipelineStage& stage, const PipelineBuffer& buffer) {
    auto& info = *ir_.mutable_reshape_info();
    // Taken before add_edge(), so it is the place that the new edge is about to get. Both index
    // maps refer to the edge by it.
    const int32_t index = info.edge_size();
    (*info.mutable_incoming_edge_index_map())[destination].add_entry(index);
    (*info.mutable_outgoing_edge_index_map())[source].add_entry(index);
    DataEdge* const edge = info.add_edge();
    edge->set_kind(kind);
    edge->set_source_id(source);
    edge->set_dest_id(destination);
    const bool is_read = kind == DataEdge::INPUT_EDGE;
    // Transfers have no program whose accesses could be asked, hence the null pointer, which the
    // loop below replaces with a default axis.
    const ProgramBuffer* const access =
        stage.IsDmaStage() ? nullptr
        : is_read          ? &buffer.GetProgramBuffer(&stage)
                           : &buffer.GetWriterProgramBuffer(&stage);
    for (const auto axis : {&ProgramBuffer::x, &ProgramBuffer::y}) {
      // Transfers use each element once.
      const BufferAxis used = access == nullptr ? BufferAxis() : access->*axis;
      // A program's writes go by the offsets that EffectiveWriteOffsets() works out; reads and
      // transfers use the smallest and largest offset directly.
      const BufferAxis::Span offsets =
          is_read || access == nullptr
              ? BufferAxis::Span{used.min_offset, used.max_offset}
              : used.EffectiveWriteOffsets();
      auto* const parameters =
          edge->mutable_coordinate_parameters()->add_dimension();
      parameters->set_scale(static_cast<int32_t>(used.scale));
      parameters->set_divisor(static_cast<int32_t>(used.divisor));
      parameters->mutable_offset()->set_start(
          static_cast<int32_t>(offsets.first));
      parameters->mutable_offset()->set_end(static_cast<int32_t>(offsets.last));
    }
  }

  // --- Constants, which the host loads before

  void AddData(const mapping::DataBlob& blob) {
    // The pipeline has no stage that loads constants, so the blob gets a transfer and a buffer of
    // its own, under ids that nothing else uses.
    const int32_t writer = next_stage_++;
    const int32_t id = next_buffer_++;
    TransferDescription* const transfer = stage(writer)->mutable_transfer();
    transfer->set_name(blob.buffer_name());
    transfer->set_direction(TransferDescription::HOST_TO_IPU);
    transfer->mutable_layout()->set_element_type(pipeline_ir::INT16);
    transfer->mutable_layout()->set_num_dimensions(1);
    // Unlike the images in AddTransfer, which are streamed.
    transfer->set_is_streaming(false);
    stage(writer)->add_output_buffer_id(id);
    buffer(id)->set_name(blob.buffer_name());
    buffer(id)->set_kind(pipeline_ir::Buffer::CONSTANTS);
    buffer(id)->set_writer_stage_id(writer);
    // One blob can lie in the memories of several processors. The buffer then has a reader and a
    // location for each.
    for (const auto& location : blob.ipu_locations()) {
      AddDataReader(blob, location, id);
    }
    auto& shapes = *ir_.mutable_pipeline_shape();
    // The end is the last entry and not one past it: ten entries are written as 0 to 9.
    AddRange(0, blob.num_entries() - 1,
             &(*shapes.mutable_stage_shapes())[writer]);
    AddRange(0, blob.num_entries() - 1, &(*shapes.mutable_buffer_shapes())[id]);
  }

  void AddDataReader(const mapping::DataBlob& blob,
                     const common::hardware::IpuMemoryLocation& location,
                     int32_t buffer_id) {
    const int32_t stp_id = location.memory_identifier.node.id;
    // Succeeds only for processors that run a stage of this pipeline, and only after AddStage has
    // seen them all.
    const int32_t reader = stages_by_processor_.at(stp_id);
    buffer(buffer_id)->add_reader_stage_id(reader);
    stage(reader)->add_input_buffer_id(buffer_id);
    auto* const written = buffer_mapping(buffer_id)->add_location();
    SetNode(IpuNodeIdentifier::STP_NODE, stp_id, written->mutable_node_id());
    auto* const place = written->mutable_processor_memory_location();
    // Any memory other than the scalar data memory is written as scalar constant memory.
    place->set_kind(location.memory_identifier.type ==
                            common::hardware::STP_SCALAR_DATA_MEMORY
                        ? ProcessorMemoryLocation::SCALAR_DATA_MEMORY
                        : ProcessorMemoryLocation::SCALAR_CONSTANT_MEMORY);
    place->set_offset_in_bytes(location.offset);
    // Two bytes for each entry, in line with the INT16 that AddData declares: ten entries take 20
    // bytes.
    place->set_allocation_size(2 * blob.num_entries());
    if (!blob.IsIpuParamsBlob()) return;
    // Where the program finds the bounds of its loops.
    auto& symbols = *(*ir_.mutable_pipeline_symbol_tables()
                           ->mutable_stage_symbol_tables())[reader]
                         .mutable_symbol_map();
    for (const auto& [name, index] : blob.parameters()) {
      // The entry under the blob's own name is passed over. The others become symbols that name
      // this buffer and an index in it, filed under the stage that reads them.
      if (name == blob.buffer_name()) continue;
      symbols[name].set_buffer_id(buffer_id);
      symbols[name].set_index(index);
    }
  }

  const CompiledGraph& graph_;
  const Pipeline& pipeline_;
  std::vector<const PipelineStage*> stages_;
  std::vector<const PipelineBuffer*> buffers_;
  // From a buffer's id to its node, for AddEdges.
  std::map<int32_t, int32_t> buffer_nodes_;
  // From a processor's id to the id of the stage that it runs.
  std::map<int32_t, int32_t> stages_by_processor_;
  int32_t next_node_ = 0;
  int32_t next_stage_ = 0;
  int32_t next_buffer_ = 0;
  PipelineIr ir_;
};

}  // namespace

PipelineIr WritePipelineIr(const CompiledGraph& graph,
                           const Pipeline& pipeline) {
  return Writer(graph, pipeline).Write();
}

}  // namespace korvane::translation
