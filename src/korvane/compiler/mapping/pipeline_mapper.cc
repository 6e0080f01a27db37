/*
 * Holds the steps that concrete mappers share, from ordering the stages to writing addresses into
 * programs. Placement is recorded on both sides, in the stage or buffer and in the node, and the
 * two must change together. Finish needs a node for each slice that requires a line buffer: it
 * checks that, lets the storage nodes allocate line buffers in order of their ids, and then copies
 * pool, line buffer and processor ids into the programs.
 */
#include "korvane/compiler/mapping/pipeline_mapper.h"

#include <algorithm>
#include <vector>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_transfers.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::LineBufferAddress;

// The node must have been set through MapStage or MapSlice, since the cast relies on it being a
// TargetNode. An unmapped stage or slice ends the program.
TargetNode& NodeOf(const PipelineNode& node, int32_t slice_id = 0) {
  IpuNode* const mapped = node.GetMappedIpuNode(slice_id);
  CHECK(mapped != nullptr) << node;
  return static_cast<TargetNode&>(*mapped);
}

LineBufferAddress AddressFor(const PipelineBuffer& buffer, int32_t lbp_id,
                             int32_t lb_id, const PipelineStage& stage) {
  LineBufferAddress address = LineBufferMapping().address;
  address.pool_id = lbp_id;
  address.lb_id = lb_id;
  // A reader gets its index in the buffer's list of readers; a stage that only writes gets 0.
  address.ptr_id = buffer.HasReader(&stage) ? buffer.ReaderIndex(&stage) : 0;
  address.slice_id_width = buffer.preferred_mapping().address.slice_id_width;
  address.slice_id_lsb = buffer.preferred_mapping().address.slice_id_lsb;
  // Returns before the region is examined, so the abstract bounds of a constant mapping keep their
  // defaults.
  if (buffer.preferred_size().type == common::hardware::MAPPING_CONSTANT) {
    return address;
  }
  const base::ImageRegion& region = buffer.image_region();
  CHECK(region.IsValid()) << buffer;
  address.x_abstract_min = region.ColumnRange().start;
  // Both ends count as inside: an image 512 wide ends at 511.
  address.x_abstract_max = region.ColumnRange().end;
  address.y_abstract_min = region.RowRange().start;
  address.y_abstract_max = region.RowRange().end;
  return address;
}

// Tells the program of a stage where the buffer is.
void RecordPlacement(const PipelineBuffer& buffer, int32_t lbp_id,
                     int32_t lb_id, const PipelineStage& stage) {
  CHECK(buffer.num_slices() == 1 || NodeOf(stage).IsLbpSpanningSupported())
      << "No lbp_spanning on this processor: " << buffer;
  if (stage.IsDmaStage()) return;
  ProgramBuffer* const program_buffer =
      stage.program()->FindBuffer(buffer.program_buffer_name());
  CHECK(program_buffer != nullptr) << buffer << " of " << stage;
  stage.program()->SetLineBufferAddress(
      program_buffer, AddressFor(buffer, lbp_id, lb_id, stage));
  program_buffer->line_buffer.size = buffer.preferred_size();
}

}  // namespace

void PipelineMapper::Prepare() {
  const util::Status status = pipeline_.ComputeTopologicalOrder();
  // A pipeline that can't be ordered ends the program here rather than giving an error status.
  CHECK(status.ok()) << status;
  CombineDirectTransfers(&pipeline_);
}

util::Status PipelineMapper::CheckEnoughProcessors(size_t num_stages,
                                                   size_t num_processors) {
  // Equal numbers pass, so eight stages fit on eight processors and nine don't.
  if (num_stages <= num_processors) return util::OkStatus();
  return util::MakeInvalidArgumentStatus()
         << "Cannot map: there are more stages than available STP cores! num "
            "stages "
         << num_stages << ", num STPs " << num_processors;
}

void PipelineMapper::ClearMapping() {
  for (const auto& node : target_.compute_nodes()) node->ClearMapping();
  for (const auto& node : target_.storage_nodes()) node->ClearMapping();
}

void PipelineMapper::MapStage(PipelineStage* stage, TargetNode* node) {
  stage->SetMappedIpuNode(node);
  node->AddMappedStage(stage);
}

void PipelineMapper::MapDmaStages() {
  for (PipelineStage* stage : pipeline_.topological_order()) {
    if (stage->IsDmaStage() && DoesRequireMapping(*stage)) {
      MapStage(stage, target_.dma_node());
    }
  }
}

void PipelineMapper::MapSlice(PipelineBuffer* buffer, int32_t slice_id,
                              StorageNode* node) {
  buffer->SetMappedIpuNode(node, slice_id);
  node->AddMappedSlice(buffer, slice_id);
}

bool PipelineMapper::CanMapBufferToStorageNode(const PipelineBuffer& buffer,
                                               int32_t first_lbp_id) const {
  const auto num_pools = static_cast<int32_t>(target_.storage_nodes().size());
  // Not every pool may be the first of several slices; one that GetBasePoolId replaces by another
  // is refused.
  if (target_.description().noc_desc->GetBasePoolId(
          first_lbp_id, buffer.num_slices(), num_pools) != first_lbp_id) {
    return false;
  }
  for (int32_t slice = 0; slice < buffer.num_slices(); ++slice) {
    const StorageNode* const node =
        target_.FindStorageNode(first_lbp_id + slice);
    // A valid base must leave room for all slices, so a gap here ends the program instead of
    // counting as a refusal.
    CHECK(node != nullptr) << buffer << " in pool " << first_lbp_id + slice;
    if (!node->CanMapSlice(buffer, slice)) return false;
  }
  return true;
}

void PipelineMapper::MapBufferToStorageNode(PipelineBuffer* buffer,
                                            int32_t first_lbp_id) {
  for (int32_t slice = 0; slice < buffer->num_slices(); ++slice) {
    StorageNode* const node = target_.FindStorageNode(first_lbp_id + slice);
    // A pool that doesn't exist is passed over without an error. Its slice stays without a node,
    // and VerifyEverythingIsMapped reports that in Finish if the buffer needs a line buffer.
    if (node != nullptr) MapSlice(buffer, slice, node);
  }
}

void PipelineMapper::UnmapBuffer(PipelineBuffer* buffer) {
  for (int32_t slice = 0; slice < buffer->num_slices(); ++slice) {
    // The slice must be mapped. Its node is found through the pointer that the next statement
    // clears, so the two can't be swapped.
    static_cast<StorageNode&>(NodeOf(*buffer, slice))
        .RemoveMappedSlice(*buffer, slice);
    buffer->SetMappedIpuNode(nullptr, slice);
  }
}

// The check must come first because AllocateLineBuffers only visits slices that some node holds,
// and would pass over an unmapped buffer in silence.
util::Status PipelineMapper::Finish() {
  RETURN_IF_ERROR(VerifyEverythingIsMapped());
  RETURN_IF_ERROR(AllocateLineBuffers());
  RecordMappedStpIds();
  return util::OkStatus();
}

util::Status PipelineMapper::VerifyEverythingIsMapped() const {
  for (const PipelineBuffer* buffer : pipeline_.buffers()) {
    if (!buffer->RequiresLineBuffer()) continue;
    for (int32_t slice = 0; slice < buffer->num_slices(); ++slice) {
      if (buffer->HasMappedIpuNode(slice)) continue;
      return util::MakeInvalidArgumentStatus()
             << "No line buffer pool for slice " << slice << " of " << *buffer;
    }
  }
  return util::OkStatus();
}

util::Status PipelineMapper::AllocateLineBuffers() {
  for (PipelineBuffer* buffer : pipeline_.buffers()) {
    if (buffer->IsAllocated()) continue;
    LineBufferMapping mapping = buffer->preferred_mapping();
    // Forgets the line buffer of an earlier mapping so that the nodes choose again; buffers that
    // count as allocated keep theirs.
    mapping.address.lb_id = LineBufferMapping::kNone;
    buffer->set_preferred_mapping(mapping);
  }
  std::vector<StorageNode*> nodes;
  for (const auto& node : target_.storage_nodes()) nodes.push_back(node.get());
  // Makes allocation follow the ids, whatever order the target lists its pools in.
  std::stable_sort(nodes.begin(), nodes.end(),
                   [](const StorageNode* a, const StorageNode* b) {
                     return a->id() < b->id();
                   });
  // All pools finish before any program is written to, so an error here leaves the programs
  // without new addresses.
  for (StorageNode* node : nodes) RETURN_IF_ERROR(node->AllocateLineBuffers());

  for (const StorageNode* node : nodes) {
    for (const BufferSlice& slice : node->mapped_slices()) {
      // A buffer spread over pools turns up once per slice. Slice 0 stands for all of them:
      // programs get its pool and line buffer as the address.
      if (slice.slice_id != 0) continue;
      PipelineBuffer* const buffer = slice.buffer;
      const int32_t lb_id = node->LineBufferOf(*buffer, 0);
      for (const auto* stages : {&buffer->writers(), &buffer->readers()}) {
        for (const PipelineStage* stage : *stages) {
          RecordPlacement(*buffer, node->id(), lb_id, *stage);
        }
      }
      LineBufferMapping mapping = buffer->preferred_mapping();
      mapping.address.pool_id = node->id();
      mapping.address.lb_id = lb_id;
      buffer->set_preferred_mapping(mapping);
    }
  }
  return util::OkStatus();
}

void PipelineMapper::RecordMappedStpIds() {
  for (const PipelineStage* stage : pipeline_.compute_stages()) {
    // Every compute stage must be mapped by now, or NodeOf ends the program.
    stage->program()->properties().SetIntegerProperty(kMappedStpId,
                                                      NodeOf(*stage).id());
  }
}

std::string PipelineMapper::MappingResultToString() const {
  base::TextStream text;
  text << "## Mapping Result:\n";
  for (const PipelineStage* stage : pipeline_.stages()) {
    if (!stage->HasMappedIpuNode()) continue;
    const TargetNode& node = NodeOf(*stage);
    text << "  " << stage->name() << ": " << node << "\n";
    const auto list = [&](const char* heading,
                          const std::vector<PipelineBuffer*>& buffers) {
      for (const PipelineBuffer* buffer : buffers) {
        if (!buffer->HasMappedIpuNode()) continue;
        // NodeOf takes slice 0 here, so a buffer in several pools is listed with its first one
        // only.
        const TargetNode& pool = NodeOf(*buffer);
        text << heading << buffer->name() << ": " << pool << ", lb"
             << buffer->preferred_mapping().address.lb_id << ", distance "
             << target_.description().noc_desc->GetNocDistance(
                    node.hardware_number(), pool.hardware_number())
             << "\n";
      }
    };
    list("    [input]  ", stage->input_buffers());
    list("    [output] ", stage->output_buffers());
  }
  return text.str();
}

}  // namespace korvane::mapping
