#ifndef KORVANE_COMPILER_MAPPING_STRIPING_H_
#define KORVANE_COMPILER_MAPPING_STRIPING_H_

#include <map>
#include <string>
#include <vector>

#include "absl/functional/function_ref.h"
#include "korvane/base/image_region.h"
#include "korvane/compiler/mapping/pipeline_checks.h"
#include "korvane/compiler/mapping/pipeline_shape.h"
#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

// Cuts the images of a compiled pipeline into stripes, which run one after the
// other with the same programs. Widths come from the host, so what doesn't fit
// together gives an error.
namespace korvane::mapping {

// What one stripe gives, by the names of transfers.
using StripeOutputs = std::map<std::string, base::ImageRegion>;

// From left to right. The ids of transfers are the widths that the host wants
// for their stripes. Without any, there is one stripe, of which nothing is
// said.
util::StatusOr<std::vector<StripeOutputs>> SplitOutputs(
    const std::vector<DmaTransferDescription>& transfers,
    const translation::TranslatorOptions& options);

struct Stripe {
  StripeOutputs outputs;
  PipelineShape shape;
};

// Finds the shape of each stripe, whose steps are on the grid of the original
// one. The function gives line buffers their sizes.
util::StatusOr<std::vector<Stripe>> PlanStripes(
    const std::vector<DmaTransferDescription>& transfers,
    const translation::TranslatorOptions& options,
    const PipelineShape& original,
    absl::FunctionRef<void(Pipeline*)> size_line_buffers, Pipeline* pipeline);

// Large enough for all of them. Copies of a buffer get the same room.
PipelineShape JoinShapes(const std::vector<Stripe>& stripes,
                         const Pipeline& pipeline);

// Lets a transfer move this part of the image.
void SetTransferRegion(const base::ImageRegion& region,
                       DmaOperation* operation);

void ApplyStripe(const Stripe& stripe, Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_STRIPING_H_
