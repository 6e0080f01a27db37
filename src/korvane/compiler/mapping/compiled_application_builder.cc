/*
 * Turns a stored pipeline into an application in three steps. First it compares the mapping with
 * the image processor, then it makes a blob for each buffer outside of the line buffers, and last
 * it enters the names from the stages' symbol tables into these blobs. The names come last because
 * they find their blob by buffer id and are checked against its extents. The first failure ends
 * the work with a status, and the unfinished application goes away.
 */
#include "korvane/compiler/mapping/compiled_application_builder.h"

#include <cstdint>
#include <map>
#include <utility>

#include "base/vlog.h"
#include "korvane/compiler/pipeline_ir/message_converter.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::IpuDescription;
using common::hardware::IpuNodeIdentifier;
using pipeline_ir::FindOrDie;
using pipeline_ir::SortedMapEntries;

// Behind the last id of a unit of this type.
int32_t EndOfNodeIds(common::hardware::IpuNodeType type,
                     const IpuDescription& ipu) {
  switch (type) {
    case common::hardware::DMA_NODE:
      // The only DMA unit has id 0.
      return 1;
    case common::hardware::STP_NODE:
      return ipu.num_stencil_processors + 1;  // They count from 1.
    case common::hardware::LBP_NODE:
      return ipu.num_line_buffer_pools;
  }
  // For any other type even id 0 is refused.
  return 0;
}

util::Status CheckNode(const pipeline_ir::IpuNodeIdentifier& stored_node,
                       const IpuDescription& ipu) {
  ASSIGN_OR_RETURN(const IpuNodeIdentifier node,
                   ConvertIpuNodeIdentifier(stored_node));
  // The end is exclusive: with two line buffer pools, ids 0 and 1 pass and 2 does not; with one
  // stencil processor the end is 2, so id 1 passes.
  if (node.id < EndOfNodeIds(node.type, ipu)) return util::OkStatus();
  return util::MakeInvalidArgumentStatus()
         << "Image processor " << ipu.hardware_id << " has no unit "
         << stored_node.ShortDebugString();
}

// Whether the image processor has all units that the pipeline was placed on.
util::Status CheckMapping(const pipeline_ir::PipelineMapping& mapping,
                          const IpuDescription& ipu) {
  for (const auto& [stage_id, stage] : mapping.stage_mappings()) {
    RETURN_IF_ERROR(CheckNode(stage.node_id(), ipu))
        << "for stage " << stage_id;
    for (const auto& [buffer_id, channel] : stage.dma_channel_id_map()) {
      // Channels count from 0, so with one channel only channel 0 passes.
      if (channel >= ipu.dma_desc.num_channels) {
        return util::MakeInvalidArgumentStatus()
               << "Image processor " << ipu.hardware_id
               << " has no DMA channel " << channel;
      }
    }
  }
  for (const auto& [buffer_id, buffer] : mapping.buffer_mappings()) {
    for (const auto& location : buffer.location()) {
      RETURN_IF_ERROR(CheckNode(location.node_id(), ipu))
          << "for buffer " << buffer_id;
      // A location in a processor's memory has no such message and is compared by the field's
      // default value.
      if (location.line_buffer_location().line_buffer_id() >=
          ipu.lbp_desc.max_num_line_buffers) {
        return util::MakeInvalidArgumentStatus()
               << "Image processor " << ipu.hardware_id
               << " has no line buffer for buffer " << buffer_id;
      }
    }
  }
  return util::OkStatus();
}

util::StatusOr<std::unique_ptr<DataBlob>> MakeDataBlob(
    int32_t buffer_id, const pipeline_ir::PipelineIr& ir,
    const IpuDescription& ipu) {
  const pipeline_ir::PipelineGraph& graph = ir.pipeline_graph();
  const pipeline_ir::Buffer& buffer = FindOrDie(graph.buffer_map(), buffer_id);
  // The element type is not stored with the buffer but with the transfer of the stage that writes
  // it.
  const pipeline_ir::TransferDescription& transfer =
      FindOrDie(graph.stage_map(), buffer.writer_stage_id()).transfer();
  // The stored end is the last index, not the one behind it: an end of 6 makes 7 entries.
  const int32_t length =
      FindOrDie(ir.pipeline_shape().buffer_shapes(), buffer_id)
          .dimension(0)
          .end() +
      1;

  auto blob =
      std::make_unique<DataBlob>(buffer.name() + ".data", buffer.name());
  ASSIGN_OR_RETURN(const common::software::DataType type,
                   ConvertNumericType(transfer.layout().element_type()));
  blob->set_data_type(type);
  // Each lane has block constants of its own.
  RETURN_IF_ERROR(
      blob->SetExtents(buffer.kind() == pipeline_ir::Buffer::BLOCK_CONSTANTS
                           ? std::vector{ipu.stp_desc.simd_width,
                                         ipu.stp_desc.simd_height, length}
                           : std::vector{length}));
  // The buffer's own name stands for the whole list, from its first entry. This needs the extents
  // set above, and it refuses a list without entries, as entry 0 then does not exist.
  RETURN_IF_ERROR(blob->AddParameter(buffer.name(), 0));
  if (buffer.has_partition_parameter()) {
    ASSIGN_OR_RETURN(const base::PartitionParameters partition,
                     ConvertPartitionParameter(buffer.partition_parameter()));
    blob->SetPartitioning(partition,
                          buffer.partition_parameter().minimum_entries());
  }
  // One location for each copy. A repeated place, or memories of different types, make
  // AddIpuLocation refuse the pipeline.
  for (const auto& location :
       FindOrDie(ir.pipeline_mapping().buffer_mappings(), buffer_id)
           .location()) {
    ASSIGN_OR_RETURN(const common::hardware::IpuMemoryIdentifier memory,
                     ConvertIpuMemoryLocation(location));
    RETURN_IF_ERROR(blob->AddIpuLocation(
        {memory, location.processor_memory_location().offset_in_bytes()}));
  }
  VLOG(2) << "Adding data blob: " << *blob;
  return blob;
}

}  // namespace

util::StatusOr<std::unique_ptr<CompiledApplication>>
BuildCompiledApplicationFromPipelineIr(const pipeline_ir::PipelineIr& ir,
                                       const IpuDescription& ipu) {
  // Comes before any blob is made, so a pipeline placed on a larger image processor ends here with
  // a status.
  RETURN_IF_ERROR(CheckMapping(ir.pipeline_mapping(), ipu));
  auto application = std::make_unique<CompiledApplication>(PROGRAM_PISA);
  application->set_emulate_32bit_io(true);

  std::map<int32_t, DataBlob*> blobs;  // By buffer.
  // A protobuf map has no fixed order. Going through sorted entries gives the blobs the same ids
  // each time.
  for (const auto* entry :
       SortedMapEntries(ir.pipeline_mapping().buffer_mappings())) {
    const auto& [buffer_id, mapping] = *entry;
    // The first location decides for the whole buffer, so each mapping needs at least one. Pixels
    // in line buffers are no data for the host to upload.
    if (mapping.location(0).has_line_buffer_location()) continue;
    ASSIGN_OR_RETURN(std::unique_ptr<DataBlob> blob,
                     MakeDataBlob(buffer_id, ir, ipu));
    // The application owns the blob; the map only borrows it for the symbols below.
    blobs[buffer_id] = application->AddDataBlob(std::move(blob));
  }
  // The order does not matter here, since a blob keeps its parameters sorted by name. Several
  // stages may name the same entry, but one name at two entries of a blob is refused.
  for (const auto& [stage_id, table] :
       ir.pipeline_symbol_tables().stage_symbol_tables()) {
    for (const auto& [name, place] : table.symbol_map()) {
      RETURN_IF_ERROR(
          blobs.at(place.buffer_id())->AddParameter(name, place.index()))
          << "for stage " << stage_id;
    }
  }
  return application;
}

}  // namespace korvane::mapping
