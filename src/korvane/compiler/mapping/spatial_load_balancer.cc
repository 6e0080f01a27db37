/*
 * Works out how many times the compute stages of a pipeline can exist side by side, and has
 * PipelineStageCloner add the missing ones. FindMaxCloneFactor starts from the processors per
 * stage and lowers that by what copies have to share: readers of an input, stripes of the results
 * and DMA channels. BalanceSpatialLoad lowers it further to what the caller suggests, and changes
 * the pipeline only if at least two remain.
 */
#include "korvane/compiler/mapping/spatial_load_balancer.h"

#include <algorithm>
#include <set>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/region_splitting.h"
#include "korvane/compiler/mapping/stage_cloner.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/interfaces/hardware/processor_features.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;

constexpr int32_t kMaxSplitBoundary = 32;  // In columns.

bool CanSplit(const ImageRegion& region, int64_t num_splits,
              int32_t max_boundary) {
  RegionSplit split = {
      static_cast<int32_t>(num_splits),
      static_cast<int32_t>(base::CeilOfRatio(region.GetWidth(), num_splits)),
      max_boundary};
  // Up to here the field holds the largest boundary allowed, from here on the one chosen.
  split.boundary = ChooseSplitBoundary(region, split);
  const std::vector<ImageRegion> stripes =
      VerticallySplitRegion(region, split, /*replicate=*/false);
  // Stripes rounded to a boundary can use up the columns early and leave the last ones without a
  // valid region.
  return std::all_of(
      stripes.begin(), stripes.end(),
      [](const ImageRegion& stripe) { return stripe.IsValid(); });
}

// The most stripes into which all results can be cut. As many as there are
// processors if that makes no difference.
int64_t LimitByStripes(const Pipeline& pipeline, int64_t num_stripes,
                       int32_t max_boundary) {
  // Counts down, so the first number that fits is the largest. If no output transfer names a
  // buffer, the first try succeeds at once.
  for (int64_t k = num_stripes; k >= 1; --k) {
    if (std::all_of(pipeline.dma_stages().begin(), pipeline.dma_stages().end(),
                    [&](const PipelineStage* stage) {
                      return !stage->IsOutputDmaStage() ||
                             !stage->dma_operation()->buffer.has_value() ||
                             CanSplit(stage->image_region(), k, max_boundary);
                    })) {
      return k;
    }
  }
  // Reached if not even a single stripe is valid; the number then stays as it came.
  return num_stripes;
}

bool IsTransferred(const std::vector<PipelineStage*>& stages) {
  return std::any_of(
      stages.begin(), stages.end(),
      [](const PipelineStage* stage) { return stage->IsDmaStage(); });
}

int64_t LimitByChannels(const Pipeline& pipeline, int64_t num_channels,
                        bool clone_dma_inputs) {
  // A set, since an image that several stages read still comes in by one transfer.
  std::set<const PipelineBuffer*> inputs;
  int64_t num_outputs = 0;
  int64_t num_accumulators = 0;
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    for (const PipelineBuffer* input : stage->input_buffers()) {
      if (input->kind() == PipelineBuffer::INPUT_OUTPUT &&
          IsTransferred(input->writers())) {
        inputs.insert(input);
      }
    }
    for (const PipelineBuffer* output : stage->output_buffers()) {
      if (!output->IsImage() || !IsTransferred(output->readers())) continue;
      ++(output->kind() == PipelineBuffer::INPUT_OUTPUT ? num_outputs
                                                        : num_accumulators);
    }
  }
  // Sums count only if no plain image leaves the pipeline, and the 1 keeps the division below from
  // dividing by zero.
  if (num_outputs == 0) num_outputs = std::max<int64_t>(1, num_accumulators);
  const auto num_inputs = static_cast<int64_t>(inputs.size());
  // Copied inputs take channels for every copy, shared ones only once. With 4 channels, one input
  // and one output, that is 4 / 2 = 2 against (4 - 1) / 1 = 3. Too few channels give 0 or less,
  // which the caller turns into an error.
  return clone_dma_inputs ? num_channels / (num_outputs + num_inputs)
                          : (num_channels - num_inputs) / num_outputs;
}

// Copies would all write the sums that leave the pipeline.
bool AddsUpForHost(const Pipeline& pipeline) {
  const std::vector<PipelineBuffer*>& buffers = pipeline.buffers();
  return std::any_of(buffers.begin(), buffers.end(),
                     [](const PipelineBuffer* buffer) {
                       return buffer->kind() == PipelineBuffer::ACCUMULATOR &&
                              IsTransferred(buffer->readers());
                     });
}

// Places and their pixels have one transfer each.
bool FetchesDistantPixels(const Pipeline& pipeline) {
  const std::vector<PipelineStage*>& transfers = pipeline.dma_stages();
  return std::any_of(
      transfers.begin(), transfers.end(),
      [](const PipelineStage* transfer) { return IsGatherStage(*transfer); });
}

// Copies share the images from memory, but one that is read at fractions has a
// single reader. Since Mirlox, two line buffers can have the readers of one
// image.
int64_t LimitByReaders(const Pipeline& pipeline,
                       const common::hardware::IpuDescription& ipu) {
  const int64_t max_readers = ipu.lbp_desc.max_num_line_buffer_consumers;
  const bool has_pairs =
      common::hardware::FeaturesOf(ipu.isa_version).pairs_line_buffers;
  // Pairs help only images with several readers, as the limit starts at what one buffer allows.
  int64_t limit = max_readers;
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    if (!buffer->IsImage() || buffer->readers().empty() ||
        !IsTransferred(buffer->writers())) {
      continue;
    }
    if (HasFractionalReader(*buffer)) return 1;
    // If a buffer takes 8 readers and three stages read the image, that is 8 / 3 = 2 copies, or 16
    // / 3 = 5 with pairs.
    limit = std::min(limit, max_readers * (has_pairs ? 2 : 1) /
                                static_cast<int64_t>(buffer->readers().size()));
  }
  // Too many readers for even one copy are no error here; the stages themselves have to stay.
  return std::max<int64_t>(limit, 1);
}

}  // namespace

util::StatusOr<int64_t> FindMaxCloneFactor(const Pipeline& pipeline,
                                           const IpuTarget& target,
                                           bool clone_dma_inputs) {
  const auto num_stages =
      static_cast<int64_t>(pipeline.compute_stages().size());
  CHECK_GT(num_stages, 0);
  const common::hardware::IpuDescription& ipu = target.description();
  // Rounds down: 8 processors for 3 stages give 2.
  int64_t factor =
      static_cast<int64_t>(target.compute_nodes().size()) / num_stages;
  if (factor < 1) {
    return util::InvalidArgumentError("More stages than stencil processors");
  }
  // No early return, because the channels still have to suffice for a single copy.
  if (AddsUpForHost(pipeline) || FetchesDistantPixels(pipeline)) factor = 1;
  if (!clone_dma_inputs) {
    factor = std::min(factor, LimitByReaders(pipeline, ipu));
  }
  // The search starts at the factor found so far and only goes down, so the cheaper limits come
  // first.
  factor = LimitByStripes(pipeline, factor,
                          std::max(ipu.stp_desc.simd_width, kMaxSplitBoundary));
  const int64_t channel_limit = LimitByChannels(
      pipeline,
      static_cast<int64_t>(target.dma_node()->general_channels().size()),
      clone_dma_inputs);
  if (channel_limit < 1) {
    return util::InvalidArgumentError(
        "More dma channels are required by this pipeline than available.");
  }
  return std::min(factor, channel_limit);
}

util::Status BalanceSpatialLoad(const IpuTarget& target, int32_t clone_factor,
                                bool clone_dma_inputs, Pipeline* pipeline) {
  CHECK_GE(clone_factor, 0);
  ASSIGN_OR_RETURN(int64_t factor,
                   FindMaxCloneFactor(*pipeline, target, clone_dma_inputs));
  if (clone_factor > 0) {
    VLOG(1) << "Suggested clone factor of: " << clone_factor;
    // The suggestion can only lower the factor, so one that is too high is no error.
    factor = std::min<int64_t>(factor, clone_factor);
  }
  VLOG(1) << "Decided clone factor of: " << factor;
  if (factor < 2) return util::OkStatus();
  // The factor counts the stages that are there already, the cloner only those to add.
  return PipelineStageCloner(static_cast<int32_t>(factor) - 1,
                             pipeline->compute_stages(), clone_dma_inputs,
                             pipeline)
      .Transform();
}

}  // namespace korvane::mapping
