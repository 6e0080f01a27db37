/*
 * Settles how many columns and rows each stage handles in a step, and joins camera transfers to
 * memory transfers where the bytes stay the same. SetTraversalStrides gives all stages a first
 * stride. UpdateDmaStripeHeights then replaces the heights of transfers, working from the rows
 * that neighbouring stages touch in a step, so the strides of programs must be there before. The
 * passes keep no state of their own: they pass their results on in the programs and DMA operations
 * of the pipeline.
 */
#include "korvane/compiler/representation/pipeline_transfers.h"

#include <algorithm>
#include <limits>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/common/mipi_parameter_values_calculator.h"

namespace korvane {
namespace {

// The largest height that SetTraversalStrides accepts for a MIPI transfer: 32 passes, 33 ends the
// process. UpdateDmaStripeHeights goes by the limits in the options instead.
constexpr int32_t kMaxMipiTransferHeight = 32;

// Each dimension is chosen on its own: a program that sets just kCustomStrideX keeps the default
// for y.
void SetComputeStride(const Pixels& default_stride, Program* program) {
  const ProgramProperties& properties = program->properties();
  const auto choose = [&properties](const char* name, int32_t default_value) {
    const int32_t stride = properties.HasIntegerProperty(name)
                               ? properties.GetIntegerProperty(name)
                               : default_value;
    // Holds for defaults too, so options without a positive default stride fail at the first
    // program that relies on them.
    CHECK_GT(stride, 0) << name;
    return stride;
  };
  const int32_t x = choose(kCustomStrideX, default_stride.x);
  const int32_t y = choose(kCustomStrideY, default_stride.y);
  VLOG(1) << "Traversal stride: x = " << x << ", y = " << y;
  program->set_traversal_method({TraversalMethod::FIXED_RASTER_SCAN, x, y});
}

// The width follows from the format of the transfer and its direction, not from the options. A
// MIPI stage without a transfer description, or with one that the calculator rejects, ends the
// process.
int32_t MipiTransferWidth(const PipelineStage& stage) {
  const DmaOperation& operation = *stage.dma_operation();
  CHECK(operation.transfer_description.has_value()) << stage;
  const auto calculator =
      MipiParameterValuesCalculator::Create(*operation.transfer_description);
  CHECK(calculator.ok()) << calculator.status() << ": " << stage;
  return calculator->MaxSheetWidth(
      stage.IsInputDmaStage() ? MipiDirection::kInput : MipiDirection::kOutput);
}

int32_t HeightLimit(const StepOptions& options, const PipelineStage& stage) {
  const StepOptions::HeightLimits& limits = stage.IsMipiDmaStage()
                                                ? options.mipi_height_limits
                                                : options.other_height_limits;
  return stage.IsInputDmaStage() ? limits.input : limits.output;
}

// The fewest rows that the stages around a transfer read or write in a step, or
// its own if it has none.
int32_t SmallestNeighbourHeight(const PipelineStage& transfer) {
  // Larger than any real height, so the first buffer replaces it. If it is still there at the end,
  // no neighbour shares a buffer with the transfer.
  constexpr int32_t kNone = std::numeric_limits<int32_t>::max();
  int32_t height = kNone;
  const auto look_at = [&height](const PipelineStage& neighbour,
                                 const std::vector<PipelineBuffer*>& buffers) {
    for (const PipelineBuffer* buffer : buffers) {
      height =
          std::min(height, neighbour.IterationSizeInBuffer(*buffer).height);
    }
  };
  if (transfer.IsInputDmaStage()) {
    for (const PipelineStage* consumer : transfer.ConsumerStages()) {
      look_at(*consumer, transfer.OutputBuffersReadBy(consumer));
    }
  } else {
    // An output transfer reads what its producers write, so the buffers are looked up from the
    // producer's side.
    for (const PipelineStage* producer : transfer.ProducerStages()) {
      look_at(*producer, producer->OutputBuffersReadBy(&transfer));
    }
  }
  return height == kNone ? transfer.Stride().y : height;
}

// Whether the same bytes arrive in memory as come from the camera.
bool CanCombineWithConsumer(const PipelineStage& stage) {
  const std::vector<PipelineStage*> consumers = stage.ConsumerStages();
  if (!stage.IsMipiDmaStage() || consumers.size() != 1) return false;
  const PipelineStage& consumer = *consumers.front();
  // The memory transfer must have no other producer, since combining ties it to this one camera
  // transfer.
  if (!consumer.IsOutputDmaStage() || consumer.IsMipiDmaStage() ||
      consumer.ProducerStages().size() != 1) {
    return false;
  }
  const auto& from = stage.dma_operation()->transfer_description;
  const auto& to = consumer.dma_operation()->transfer_description;
  // Equal sizes are necessary but not enough: 40 by 48 and 48 by 40 pixels of 16 bits both take
  // 3840 bytes, but their rows differ. The calculator decides that below.
  if (!from.has_value() || !to.has_value() ||
      from->ComputeSize() != to->ComputeSize()) {
    return false;
  }
  const auto calculator =
      MipiParameterValuesCalculator::Create(*from, /*as_bytes=*/true);
  return calculator.ok() && calculator->IsEquivalentRaw16Buffer(*to);
}

}  // namespace

void SetTraversalStrides(const StepOptions& options, Pipeline* pipeline) {
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    SetComputeStride(options.default_stride, stage->program());
  }
  // A single height serves all transfers at first, whether the user or the default stride has set
  // it.
  const int32_t height = options.transfer_height != 0
                             ? options.transfer_height
                             : options.default_stride.y;
  for (const PipelineStage* stage : pipeline->dma_stages()) {
    DmaOperation* const operation = stage->dma_operation();
    operation->offset = {};
    operation->stride = {options.transfer_width, height};
    if (stage->IsMipiDmaStage()) {
      CHECK_LE(height, kMaxMipiTransferHeight) << *stage;
      // Replaces transfer_width, which does not apply to MIPI transfers.
      operation->stride.x = MipiTransferWidth(*stage);
    }
  }
}

void UpdateDmaStripeHeights(const StepOptions& options, Pipeline* pipeline) {
  for (const PipelineStage* stage : pipeline->dma_stages()) {
    // Rounds up to a multiple of sheet_height: with 4, 10 rows become 12, and 12 stay 12.
    const int64_t height = base::RoundUpToCongruent(
        SmallestNeighbourHeight(*stage), options.sheet_height, 0);
    // The limit applies to the rounded height. A transfer above it keeps the stride it had: 5 rows
    // round up to 8, and with a limit of 7 the height stays as it was.
    if (height > HeightLimit(options, *stage)) continue;
    DmaOperation* const operation = stage->dma_operation();
    VLOG(1) << "Updating transfer region height for " << operation->name
            << " to " << height;
    operation->stride.y = static_cast<int32_t>(height);
  }
}

void ResetDmaSplits(Pipeline* pipeline) {
  for (const PipelineStage* stage : pipeline->dma_stages()) {
    DmaOperation* const operation = stage->dma_operation();
    // Splits belong to output transfers. One on any other transfer means that an earlier step went
    // wrong, so it ends the process instead of being cleared silently.
    if (!stage->IsOutputDmaStage()) {
      CHECK_EQ(operation->split_width, 0) << *stage;
      CHECK_EQ(operation->split_boundary, 0) << *stage;
    }
    operation->split_width = 0;
    operation->split_boundary = 0;
  }
}

void CombineDirectTransfers(Pipeline* pipeline) {
  for (PipelineStage* stage : pipeline->dma_stages()) {
    if (stage->IsInputDmaStage() && CanCombineWithConsumer(*stage)) {
      // CanCombineWithConsumer has made sure that there is exactly one consumer, so front() is
      // valid.
      stage->CombineWith(stage->ConsumerStages().front());
    }
  }
}

}  // namespace korvane
