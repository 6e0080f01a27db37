/*
 * Maps a pipeline by turning it into two annealing problems and carrying out the best solution
 * found. The write problem places slices of buffers into pools, the read problem places stages
 * onto processors, and edges weighted by the amount of data tie them together. Items of the read
 * problem are indexed by stage id, those of the write problem by position in slices_, and
 * WriteBack needs both to find its way back. The search merely penalizes what doesn't fit, so
 * WriteBack has to check the processors itself.
 */
#include "korvane/compiler/mapping/annealing_mapper.h"

#include <algorithm>
#include <cstdint>

#include "base/check.h"
#include "base/flags.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "util/task/status_builder.h"

DEFINE_FLAG(double, simulated_annealing_minimum, 2e-06, "Minimum cooling rate");
DEFINE_FLAG(double, simulated_annealing_starting, 0.2, "Starting cooling rate");
DEFINE_FLAG(double, simulated_annealing_rate, 0.95,
            "Ratio of cooling rate to previous cycle");
DEFINE_FLAG(double, simulated_annealing_fast_rate, 0.0001,
            "Ratio of cooling rate to previous cycle when no candidate "
            "solutions are found");
DEFINE_FLAG(int32_t, simulated_annealing_wait, 8,
            "Number of unsuccessful steps before ending a cycle");
DEFINE_FLAG(double, simulated_annealing_restart_filter, 0.5,
            "Filter coefficient determining the restart temperature for each "
            "cycle");

namespace korvane::mapping {
namespace {

constexpr int32_t kMaxSlots = AnnealingProblem::kMaxSlots;
// What a pool offers to the search. Going beyond it costs penalty but is not ruled out.
constexpr int64_t kMaxLineBuffersInPool = 8;
constexpr int64_t kBytesPerUnit = 512;
// High enough to keep the search away from places that don't exist, though it may still end up
// there.
constexpr int32_t kUnreachable = 10000;
constexpr int32_t kMaxSearches = 3;

AnnealingOptions ReadOptions() {
  // The order must be that of the fields in AnnealingOptions. All but one are doubles, so the
  // compiler would not notice an exchange.
  return {FLAGS_simulated_annealing_minimum,
          FLAGS_simulated_annealing_starting,
          FLAGS_simulated_annealing_rate,
          FLAGS_simulated_annealing_fast_rate,
          FLAGS_simulated_annealing_wait,
          FLAGS_simulated_annealing_restart_filter};
}

// Slot 0 is the DMA unit, the others are the processors of those ids.
const TargetNode* ProcessorInSlot(const IpuTarget& target, int32_t slot) {
  if (slot == 0) return target.dma_node();
  return target.FindComputeNode(slot);
}

int32_t Distance(const IpuTarget& target, const TargetNode* a,
                 const TargetNode* b) {
  // Cost tables are filled up to kMaxSlots, so many of their places may have no node.
  if (a == nullptr || b == nullptr) return kUnreachable;
  return target.Distance(*a, *b);
}

}  // namespace

AnnealingProblem SimulatedAnnealingPipelineMapper::MakeReadProblem() const {
  AnnealingProblem reads;
  for (const PipelineStage* stage : pipeline().stages()) {
    const auto id = static_cast<size_t>(stage->stage_id());
    // Ids may come in any order or leave gaps. An item in a gap demands nothing and has no edges,
    // so its place doesn't matter.
    if (reads.items.size() <= id) reads.items.resize(id + 1);
    reads.items[id] = {{1, 0}, stage->IsDmaStage()};
    if (stage->IsDmaStage()) VLOG(3) << "fixed DMA id " << id;
  }
  const int32_t num_processors = target().description().num_stencil_processors;
  // One slot more than processors, for the DMA unit. The cost table has room for kMaxSlots.
  CHECK_LE(num_processors + 1, kMaxSlots);
  reads.slots.assign(num_processors + 1, {1, 0});
  // Just enough for the DMA stages, which are fixed there, so a compute stage in slot 0 causes
  // penalty. With 2 DMA stages and 3 processors the slots offer 2, 1, 1, 1.
  reads.slots[0].size = static_cast<int64_t>(pipeline().dma_stages().size());
  for (int32_t pool = 0; pool < kMaxSlots; ++pool) {
    for (int32_t slot = 0; slot < kMaxSlots; ++slot) {
      // The counterpart comes first in a cost table: here the pool, in the write problem the
      // processor.
      reads.costs[pool][slot] =
          Distance(target(), target().FindStorageNode(pool),
                   ProcessorInSlot(target(), slot));
    }
  }
  return reads;
}

AnnealingProblem SimulatedAnnealingPipelineMapper::MakeWriteProblem() const {
  const common::hardware::IpuDescription& ipu = target().description();
  AnnealingProblem writes;
  CHECK_LE(ipu.num_line_buffer_pools, kMaxSlots);
  // Widened before multiplying, so that large pools cannot overflow. 128 KiB become 131072 bytes.
  // The items follow in AddBuffers.
  writes.slots.assign(
      ipu.num_line_buffer_pools,
      {int64_t{ipu.lbp_desc.size_kbytes} * 1024, kMaxLineBuffersInPool});
  for (int32_t slot = 0; slot < kMaxSlots; ++slot) {
    for (int32_t pool = 0; pool < kMaxSlots; ++pool) {
      writes.costs[slot][pool] =
          Distance(target(), ProcessorInSlot(target(), slot),
                   target().FindStorageNode(pool));
    }
  }
  return writes;
}

void SimulatedAnnealingPipelineMapper::AddBuffers(AnnealingProblem* reads,
                                                  AnnealingProblem* writes) {
  for (PipelineBuffer* buffer : pipeline().buffers()) {
    if (!buffer->RequiresLineBuffer()) continue;
    for (int32_t slice = 0; slice < buffer->num_slices(); ++slice) {
      // Even an empty slice counts as one byte, so its edges keep some weight and draw it towards
      // its stages.
      const int64_t size =
          std::max<int64_t>(1, buffer->SliceSizeInBytes(slice));
      VLOG(3) << "size = " << size;
      // Rounded up: 4096 bytes are 8 units, 4097 are 9.
      const auto units =
          static_cast<int32_t>((size + kBytesPerUnit - 1) / kBytesPerUnit);
      // Slices and items are appended together, which makes this the index in both. WriteBack
      // relies on it.
      const auto item = static_cast<int32_t>(slices_.size());
      slices_.push_back({buffer, slice});
      // One pool can answer for all, as the slots are made from a single description, too.
      writes->items.push_back(
          {{size,
            target().storage_nodes().front()->CountLineBuffers(*buffer)}});
      // Writing weighs double. A slice of 8 units with three readers has one edge of 16 here and
      // three of 8 in the read problem.
      writes->edges.push_back(
          {buffer->GetUniqueWriter()->stage_id(), item, 2 * units});
      for (const PipelineStage* reader : buffer->readers()) {
        reads->edges.push_back({item, reader->stage_id(), units});
      }
    }
  }
}

util::Status SimulatedAnnealingPipelineMapper::Map() {
  CHECK(!pipeline().IsMapped())
      << "Mapped pipelines should go through the manual mapper";
  RETURN_IF_ERROR(CheckEnoughProcessors(pipeline().compute_stages().size(),
                                        target().compute_nodes().size()));
  Prepare();
  AnnealingProblem reads = MakeReadProblem();
  AnnealingProblem writes = MakeWriteProblem();
  AddBuffers(&reads, &writes);

  const AnnealingOptions config = ReadOptions();
  VLOG(3) << "anneal_config: " << config.minimum << ", " << config.starting
          << ", " << config.rate << ", " << config.fast_rate << ", "
          << config.wait;
  // Holds pointers to both problems, so they must be complete by now and outlive it. The order
  // here is that of the assignments in the solution.
  Annealing annealing(writes, reads);
  // Shared by all searches, so that a further one takes another way instead of repeating the
  // first.
  AnnealingRandom random;
  Annealing::Solution best = annealing.Search(config, &random);
  // Searches again only while something doesn't fit, and keeps the better solution. If penalty
  // remains after the last search, the mapping is tried all the same.
  for (int32_t i = 1; i < kMaxSearches && best.score.penalty != 0; ++i) {
    Annealing::Solution other = annealing.Search(config, &random);
    if (other.score < best.score) best = std::move(other);
  }
  VLOG(3) << "score: " << best.score.cost << ", " << best.score.penalty;
  RETURN_IF_ERROR(WriteBack(best));
  return Finish();
}

util::Status SimulatedAnnealingPipelineMapper::WriteBack(
    const Annealing::Solution& solution) {
  // Pools come first because the write problem was given first.
  const auto& [pools, processors] = solution.assignments;
  for (size_t i = 0; i < slices_.size(); ++i) {
    StorageNode* const node = target().FindStorageNode(pools[i]);
    // A slice whose pool doesn't exist is left unmapped here.
    if (node != nullptr) MapSlice(slices_[i].buffer, slices_[i].slice_id, node);
  }
  // Their slots are not read from the solution, since they were fixed to the DMA unit.
  MapDmaStages();
  for (PipelineStage* stage : pipeline().compute_stages()) {
    const int32_t slot = processors[stage->stage_id()];
    // Slot 0 is only penalized for compute stages, so the search may return it.
    if (slot == 0) {
      return util::MakeInvalidArgumentStatus()
             << "assigned compute stage to DMA node: " << *stage;
    }
    ComputeNode* const node = target().FindComputeNode(slot);
    if (node == nullptr) {
      return util::MakeInvalidArgumentStatus()
             << "No such processor for " << *stage;
    }
    // Two stages in one slot cost a penalty of just 1, so this can happen when the search found
    // nothing better. Stages mapped before the error are not taken back here.
    if (!node->mapped_stages().empty()) {
      return util::MakeInvalidArgumentStatus()
             << "Cannot map: no processor is left for " << *stage;
    }
    MapStage(stage, node);
  }
  return util::OkStatus();
}

}  // namespace korvane::mapping
