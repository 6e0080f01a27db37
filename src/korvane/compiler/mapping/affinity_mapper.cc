/*
 * Places a pipeline's stages on compute nodes and its line buffers on storage nodes so that heavy
 * traffic takes short ways. Stages with a forced node are placed first; a search over the rest
 * yields placements ordered by cost, built from the data that stages share and the distances
 * between nodes. Map tries them from the cheapest on, and for each one assigns buffers to pools by
 * backtracking. The first placement whose buffers all fit and that cannot deadlock wins. Mappings
 * live in the pipeline and target objects, so each try has to start by clearing the last one.
 */
#include "korvane/compiler/mapping/affinity_mapper.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/log.h"
#include "base/text_stream.h"
#include "base/vlog.h"
#include "korvane/compiler/mapping/deadlock_check.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/translation/util/program_util.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using Stages = std::vector<PipelineStage*>;
using Table = StagePlacementSearch::Table;
using Placement = StagePlacementSearch::Placement;

// Failed buffer assignments per stage placement before MapBuffersFrom stops moving on to costlier
// pools.
constexpr int32_t kMaxFailures = 30;
// Granularity in which SharedUnits counts data; even a small shared buffer weighs one unit.
constexpr int64_t kBytesPerUnit = 512;

// How much of the DMA unit's data reaches each stage: half of what reaches the
// stage before it.
using Traffic = std::map<const PipelineStage*, int64_t>;

// Adds the bytes to each neighbour and goes on from there with half. A stage reached in several
// ways collects the sum of them. An amount of 8 gives 8, 4, 2 and 1 along a chain and then ends,
// so the depth grows only with the logarithm of the size, but the number of ways can grow much
// faster.
void SpreadTraffic(const PipelineStage& stage, int64_t bytes,
                   Stages (PipelineStage::*next)() const, Traffic* traffic) {
  for (const PipelineStage* neighbour : (stage.*next)()) {
    if (neighbour->IsDmaStage()) continue;
    (*traffic)[neighbour] += bytes;
    if (bytes > 1) SpreadTraffic(*neighbour, bytes / 2, next, traffic);
  }
}

Traffic FindTraffic(const Stages& dma_stages) {
  Traffic traffic;
  for (const PipelineStage* stage : dma_stages) {
    const auto& image = stage->dma_operation()->buffer;
    if (!image.has_value()) continue;
    // Input transfers spread along their consumers and the others back along their producers, so
    // stages near either end of the pipeline rank high.
    SpreadTraffic(*stage, image->ComputeSize(),
                  stage->IsInputDmaStage() ? &PipelineStage::ConsumerStages
                                           : &PipelineStage::ProducerStages,
                  &traffic);
  }
  return traffic;
}

int64_t SharedUnits(const PipelineStage& writer, const PipelineStage& reader) {
  int64_t units = 0;
  for (const PipelineBuffer* buffer : writer.OutputBuffersReadBy(&reader)) {
    if (buffer->GetUniqueWriter() != &writer) continue;
    // Rounds up, so 513 bytes count as 2 units.
    units += (buffer->SizeInBytes() + kBytesPerUnit - 1) / kBytesPerUnit;
  }
  return units;
}

// The table is symmetric, as distance costs the same whichever of two stages writes. The diagonal
// stays 0.
Table FindAffinities(const Stages& stages) {
  Table affinities(stages.size(), std::vector<int64_t>(stages.size()));
  for (size_t a = 0; a < stages.size(); ++a) {
    for (size_t b = 0; b < a; ++b) {
      affinities[a][b] = affinities[b][a] =
          SharedUnits(*stages[a], *stages[b]) +
          SharedUnits(*stages[b], *stages[a]);
    }
  }
  return affinities;
}

std::string NodesToString(const Placement& placement,
                          const std::vector<ComputeNode*>& nodes) {
  base::TextStream text;
  for (const size_t node : placement) text << *nodes[node] << " ";
  return text.str();
}

}  // namespace

util::Status AffinityPipelineMapper::Map() {
  CHECK(!pipeline().IsMapped())
      << "Mapped pipelines should go through the manual mapper";
  ClearMapping();
  Prepare();
  MapDmaStages();
  // Forced stages must be mapped before the next steps: FindTargetStages leaves out mapped stages,
  // and SearchPlacements marks occupied nodes as taken.
  RETURN_IF_ERROR(FindForcedNodes());
  MapForcedStages();
  ASSIGN_OR_RETURN(const Stages stages, FindTargetStages());
  const std::vector<ComputeNode*> nodes = SortComputeNodes();
  int count = 0;
  for (const auto& [cost, placement] : SearchPlacements(stages, nodes)) {
    VLOG(1) << "Try stage mapping: count " << count++ << ", cost " << cost
            << " [" << NodesToString(placement, nodes) << "]";
    // The last try left its stages on their nodes. Without clearing them, MapForcedStages would
    // fail its check for empty nodes.
    ClearMapping();
    MapForcedStages();
    for (size_t i = 0; i < stages.size(); ++i) {
      // A placement holds, for each stage in the order of stages, an index into nodes, so both
      // lists must stay as they were for the search.
      MapStage(stages[i], nodes[placement[i]]);
    }
    if (MapAllBuffers()) {
      VLOG(1) << "Affinity mapper succeeded: found a valid mapping.";
      RETURN_IF_ERROR(Finish());
      VLOG(2) << MappingResultToString();
      return util::OkStatus();
    }
  }
  ReportFailure();
  return util::MakeInvalidArgumentStatus()
         << "Affinity mapper failed: couldn't find a valid mapping. "
         << ExplainFailure();
}

util::Status AffinityPipelineMapper::FindForcedNodes() {
  forced_nodes_.clear();
  for (PipelineStage* stage : pipeline().compute_stages()) {
    translation::TranslatorOptions options;
    RETURN_IF_ERROR(
        translation::ApplyOptionProperties(*stage->program(), &options));
    // A negative number means that the program does not ask for a node.
    if (options.force_stp_mapping < 0) continue;
    ComputeNode* const node =
        target().FindComputeNode(options.force_stp_mapping);
    CHECK(node != nullptr)
        << "An invalid stp id was given when manually mapping kernels. This "
           "probably means a hardware config with too few STPs is being used: "
           "force_stp_mapping is "
        << options.force_stp_mapping << " in " << *stage;
    forced_nodes_.emplace_back(stage, node);
  }
  return util::OkStatus();
}

void AffinityPipelineMapper::MapForcedStages() {
  for (const auto& [stage, node] : forced_nodes_) {
    // Two stages forced onto one node end the program here, which also guarantees that there are
    // never more forced stages than nodes.
    CHECK(node->mapped_stages().empty())
        << "Multiple kernels were mapped to the same stp. force_stp_mapping is "
        << node->id() << " in " << *stage;
    MapStage(stage, node);
  }
}

util::StatusOr<Stages> AffinityPipelineMapper::FindTargetStages() const {
  Stages stages;
  for (PipelineStage* stage : pipeline().compute_stages()) {
    if (!stage->HasMappedIpuNode()) stages.push_back(stage);
  }
  // Cannot wrap around, because MapForcedStages has already checked that the forced nodes are
  // distinct.
  const size_t num_free =
      target().compute_nodes().size() - forced_nodes_.size();
  // Traffic takes too many ways through such a pipeline to follow them all.
  RETURN_IF_ERROR(CheckEnoughProcessors(stages.size(), num_free));
  Traffic traffic = FindTraffic(pipeline().dma_stages());
  std::stable_sort(stages.begin(), stages.end(),
                   [&traffic](const PipelineStage* a, const PipelineStage* b) {
                     // Stages that no traffic reached get an entry of 0 here and come last. Equal
                     // ones keep the pipeline's order.
                     return traffic[a] > traffic[b];
                   });
  VLOG(2) << "** Sorted target stages **";
  for (const PipelineStage* stage : stages) VLOG(2) << "  " << stage->name();
  return stages;
}

// Sorts nodes by their distance from the DMA node, nearest first, and equal ones in the target's
// order. Positions in this list are the node numbers that the search and its placements use.
std::vector<ComputeNode*> AffinityPipelineMapper::SortComputeNodes() const {
  std::vector<ComputeNode*> nodes;
  for (const auto& node : target().compute_nodes()) nodes.push_back(node.get());
  const auto distance = [this](const ComputeNode* node) {
    return target().Distance(*node, *target().dma_node());
  };
  std::stable_sort(nodes.begin(), nodes.end(),
                   [&](const ComputeNode* a, const ComputeNode* b) {
                     return distance(a) < distance(b);
                   });
  VLOG(2) << "** Sorted compute nodes **";
  for (const ComputeNode* node : nodes) VLOG(2) << "  " << *node;
  return nodes;
}

std::multimap<int64_t, Placement> AffinityPipelineMapper::SearchPlacements(
    const Stages& stages, const std::vector<ComputeNode*>& nodes) const {
  std::vector<bool> taken;
  Table distances(nodes.size(), std::vector<int64_t>(nodes.size()));
  Placement seeds;
  for (size_t a = 0; a < nodes.size(); ++a) {
    taken.push_back(!nodes[a]->mapped_stages().empty());
    seeds.push_back(a);
    for (size_t b = 0; b < nodes.size(); ++b) {
      distances[a][b] = target().Distance(*nodes[a], *nodes[b]);
    }
  }
  // A negative option counts as 0. Neither 0 nor a number that reaches all nodes leads to the
  // repeated search below.
  const auto nodes_to_try =
      static_cast<size_t>(std::max(0, options().affinity_mapper_nodes_to_try));
  StagePlacementSearch search(FindAffinities(stages), std::move(distances),
                              std::move(taken), nodes_to_try);
  search.Run(seeds);
  // A limited search may find better ones near the best so far.
  if (nodes_to_try > 0 && nodes_to_try < nodes.size()) {
    int64_t last_cost = std::numeric_limits<int32_t>::max();
    // Each round starts from the cheapest placement so far and ends the loop if the round before
    // brought no gain. The first run counts as an iteration, so a maximum of 1 allows no
    // repetition.
    for (int i = 1; i < options().affinity_mapper_max_iterations; ++i) {
      // Copies the entry, since the next run may change the map it comes from.
      const auto [cost, best] = *search.placements().begin();
      VLOG(2) << "Iteration %d " << i << " prev_cost " << last_cost
              << " new_cost " << cost;
      if (cost >= last_cost) break;
      search.Run(best);
      last_cost = cost;
    }
  }
  return search.placements();
}

bool AffinityPipelineMapper::MapAllBuffers() {
  buffers_.clear();
  for (PipelineBuffer* buffer : pipeline().buffers()) {
    if (buffer->RequiresLineBuffer()) buffers_.push_back(buffer);
  }
  const auto traffic = [](const PipelineBuffer* buffer) {
    return static_cast<int64_t>(buffer->readers().size()) *
           buffer->SizeInBytes();
  };
  // Large buffers with many readers choose first, while the pools are still empty.
  std::stable_sort(buffers_.begin(), buffers_.end(),
                   [&](const PipelineBuffer* a, const PipelineBuffer* b) {
                     return traffic(a) > traffic(b);
                   });
  // Each stage placement gets its own budget of failures.
  num_failures_ = 0;
  return MapBuffersFrom(0);
}

// Rates each pool by its distance to the writer plus that to every reader: a writer 2 away and
// readers 1 and 3 away cost 6. Ties go to the pool with fewer slices, then to the one paired with
// the writer. All stages must be mapped by now, and the slice counts change with each buffer, so
// the list is made anew for each one.
std::list<AffinityPipelineMapper::PoolChoice> AffinityPipelineMapper::FindPools(
    const PipelineBuffer& buffer) const {
  const PipelineStage& writer = *buffer.GetUniqueWriter();
  const StorageNode* const paired = target().GetPairedStorageNode(writer);
  std::list<PoolChoice> choices;
  for (const auto& node : target().storage_nodes()) {
    int64_t cost = target().Distance(*writer.GetMappedIpuNode(), *node);
    for (const PipelineStage* reader : buffer.readers()) {
      cost += target().Distance(*reader->GetMappedIpuNode(), *node);
    }
    choices.push_back({node.get(), cost});
  }
  choices.sort([paired](const PoolChoice& a, const PoolChoice& b) {
    if (a.cost != b.cost) return a.cost < b.cost;
    const size_t num_a = a.node->mapped_slices().size();
    const size_t num_b = b.node->mapped_slices().size();
    if (num_a != num_b) return num_a < num_b;
    return a.node == paired && b.node != paired;
  });
  return choices;
}

// Assigns the buffers from index on, depth first. If it returns false, it has unmapped whatever it
// mapped, so the caller can try its own next pool.
bool AffinityPipelineMapper::MapBuffersFrom(size_t index) {
  if (index == buffers_.size()) {
    // Checked only once all buffers are placed. A possible deadlock is treated like a lack of
    // space: the caller undoes the last choice and goes on searching.
    if (!IsMappingDeadlockPossible(pipeline(), target().description())) {
      return true;
    }
    // Stays set across placements, as MapAllBuffers resets only the failure count, so
    // ReportFailure can mention it later.
    is_deadlock_possible_ = true;
    VLOG(2) << "CHOSEN MAPPING HAS POTENTIAL FOR NOC DEADLOCK";
    return false;
  }
  PipelineBuffer* const buffer = buffers_[index];
  const std::list<PoolChoice> choices = FindPools(*buffer);
  int64_t last_cost = choices.empty() ? 0 : choices.front().cost;
  // Pools as cheap as the one before are still tried after the limit; only a step up in cost ends
  // the search. The count is shared by all levels of the recursion.
  for (const PoolChoice& choice : choices) {
    // Farther pools are not worth a long search.
    if (choice.cost > last_cost && num_failures_ > kMaxFailures) return false;
    last_cost = choice.cost;
    const int32_t lbp_id = choice.node->id();
    if (!CanMapBufferToStorageNode(*buffer, lbp_id)) continue;
    VLOG(3) << std::string(2 * index, ' ') << "Mapping " << buffer->name()
            << " to " << *choice.node;
    MapBufferToStorageNode(buffer, lbp_id);
    if (MapBuffersFrom(index + 1)) return true;
    UnmapBuffer(buffer);
  }
  // Counts a buffer for which each pool was tried in vain, not each single pool.
  ++num_failures_;
  return false;
}

void AffinityPipelineMapper::ReportFailure() const {
  for (const PipelineBuffer* buffer : buffers_) {
    if (buffer->HasMappedIpuNode()) continue;
    LOG(ERROR) << "Buffer not mapped: " << *buffer;
  }
  if (is_deadlock_possible_) {
    LOG(ERROR) << "Potential NoC deadlock detected.";
  }
  const int64_t pool_size = PoolSizeInBytes();
  LOG(ERROR) << "## Buffers requiring too much space: lbp size " << pool_size
             << " bytes";
  // Slices larger than a whole pool can never fit, whatever the placement, so these are listed
  // apart from buffers that merely found no room.
  for (const PipelineBuffer* buffer : buffers_) {
    for (int32_t slice = 0; slice < buffer->num_slices(); ++slice) {
      const int64_t size = buffer->SliceSizeInBytes(slice);
      if (size <= pool_size) continue;
      LOG(ERROR) << "  " << buffer->name() << "("
                 << buffer->program_buffer_name() << "): slice id " << slice
                 << " requires " << size << " bytes";
    }
  }
}

int64_t AffinityPipelineMapper::PoolSizeInBytes() const {
  // Widens to 64 bits before multiplying; 128 kilobytes give 131072.
  return int64_t{target().description().lbp_desc.size_kbytes} * 1024;
}

// What an author can do about it.
std::string AffinityPipelineMapper::ExplainFailure() const {
  for (const PipelineBuffer* buffer : buffers_) {
    const int64_t size = buffer->SliceSizeInBytes(0);
    if (size <= PoolSizeInBytes()) continue;
    return absl::StrCat(
        "Image ", buffer->program_buffer_name(), " needs ", size,
        " bytes of line buffer, and there are ", PoolSizeInBytes(), ": ",
        buffer->preferred_size().fb_rows,
        " rows lie between its first and its last reader. Narrower stripes "
        "need less, and so do readers that use the same rows.");
  }
  return "Each image fits into a line buffer, but not all of them together.";
}

}  // namespace korvane::mapping
