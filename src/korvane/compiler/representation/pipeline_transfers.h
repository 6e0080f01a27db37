#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_TRANSFERS_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_TRANSFERS_H_

#include <cstdint>

#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/pipeline.h"

namespace korvane {

// What the processor moves and computes in one step, and what its user wants.
struct StepOptions {
  Pixels default_stride;  // Of programs that don't choose one.
  int32_t transfer_width = 0;
  int32_t transfer_height = 0;  // 0 lets the compiler choose.
  // Heights that the compiler chooses are multiples of this one.
  int32_t sheet_height = 1;

  struct HeightLimits {
    int32_t input;
    int32_t output;
  };
  HeightLimits mipi_height_limits = {};
  HeightLimits other_height_limits = {};
};

// The passes that settle the steps of stages, in the order in which they run.

// Gives every stage its stride.
void SetTraversalStrides(const StepOptions& options, Pipeline* pipeline);

// Lets transfers move as many rows as their neighbours need at least, if that
// is not too many. Not for transfers whose height the user has chosen.
void UpdateDmaStripeHeights(const StepOptions& options, Pipeline* pipeline);

// Undoes what copies of stages have agreed on.
void ResetDmaSplits(Pipeline* pipeline);

// Lets images from a camera go to memory without a line buffer between, where
// that is all that happens to them.
void CombineDirectTransfers(Pipeline* pipeline);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_TRANSFERS_H_
