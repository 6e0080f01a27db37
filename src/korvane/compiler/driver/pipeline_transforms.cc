/*
 * Carries a pipeline through the steps that look at its whole graph, on either side of program
 * translation. The first part picks strides and reshapes stages and buffers; the second adds
 * parameter transfers, fixes image regions and buffer sizes, and hands the result to the mapper.
 * Both change the one Pipeline they are given in place and stop at the first error status, so a
 * failed run can leave it partly changed. In the second part stages are balanced first, then get
 * their parameters, and only then receive the regions from which the mapping works.
 */
#include "korvane/compiler/driver/pipeline_transforms.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include "base/vlog.h"
#include "korvane/compiler/driver/pipeline_dumps.h"
#include "korvane/compiler/mapping/access_boundary_matcher.h"
#include "korvane/compiler/mapping/buffer_size_calculator.h"
#include "korvane/compiler/mapping/buffer_splitter.h"
#include "korvane/compiler/mapping/communication_optimizer.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/manual_image_regions.h"
#include "korvane/compiler/mapping/mapper_selection.h"
#include "korvane/compiler/mapping/pipeline_checks.h"
#include "korvane/compiler/mapping/pipeline_linearizer.h"
#include "korvane/compiler/mapping/pipeline_pruner.h"
#include "korvane/compiler/mapping/pipeline_stage_merger.h"
#include "korvane/compiler/mapping/pixel_conversion.h"
#include "korvane/compiler/mapping/repeated_transfers.h"
#include "korvane/compiler/mapping/spatial_load_balancer.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_text.h"
#include "korvane/compiler/representation/pipeline_transfers.h"
#include "korvane/compiler/translation/kernel_fusion.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

using common::hardware::IpuDescription;
using mapping::IpuTarget;

StepOptions StepOptionsFor(const IpuDescription& ipu,
                           const TranslatorOptions& options) {
  StepOptions steps;
  steps.default_stride = {ipu.stp_desc.simd_width, ipu.stp_desc.simd_height};
  steps.transfer_width = options.dma_transfer_region_width_words;
  steps.transfer_height = options.dma_transfer_region_height_rows;
  steps.sheet_height = options.dma_transfer_sheet_height_rows;
  // Both pairs of height limits hold the input limit first and the output limit second.
  steps.mipi_height_limits = {ipu.dma_desc.max_mipi_input_stripe_height,
                              ipu.dma_desc.max_mipi_output_stripe_height};
  steps.other_height_limits = {ipu.dma_desc.max_dram_input_stripe_height,
                               ipu.dma_desc.max_dram_output_stripe_height};
  return steps;
}

// The number is cast straight to MergeStrategy, which lets the caller count up through the
// strategies from 0.
util::Status MergeStages(const IpuDescription& ipu,
                         const TranslatorOptions& options, int strategy,
                         Pipeline* pipeline) {
  return mapping::PipelineStageMerger(
             ipu.stp_desc, options,
             static_cast<mapping::MergeStrategy>(strategy), pipeline)
      .Transform();
}

util::Status CalculateImageRegions(const TranslatorOptions& options,
                                   Pipeline* pipeline) {
  // Regions set by hand take precedence and return ahead of the cycle check, so a pipeline with a
  // cycle gets through here if it has overrides.
  if (pipeline->HasManualImageRegionOverrides()) {
    mapping::ApplyManualImageRegions(options.emulate_32bit, pipeline);
    // Compiled programs don't know the way by themselves.
    const mapping::ImageRegionCalculator regions(options, pipeline);
    for (PipelineStage* stage : pipeline->compute_stages()) {
      // Only programs with this option have their region replaced by a computed one; the other
      // stages keep what the manual regions gave them.
      if (stage->program()->IsOptionSet(kOptionTraversalLoops)) {
        stage->set_image_region(regions.ComputeStageRegion(*stage));
      }
    }
    return util::OkStatus();
  }
  // Has to precede Calculate(), which is thus reached only by graphs without cycles. For the
  // others, manual regions are the way out that the message names.
  if (pipeline->BuildStageGraph().HasCycle()) {
    return util::InvalidArgumentError(
        "Pipeline contains a cycle.  This is illegal in vISA.  In Vennic, must "
        "use SetImageRegion() on all linebuffers.");
  }
  mapping::ImageRegionCalculator(options, pipeline).Calculate();
  return util::OkStatus();
}

// Reports the first buffer that needs a line buffer but has no valid preferred size. Buffers that
// need none pass whatever their size.
util::Status CheckSizes(const Pipeline& pipeline) {
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    if (!buffer->RequiresLineBuffer() || buffer->preferred_size().IsValid()) {
      continue;
    }
    return util::MakeInvalidArgumentStatus()
           << "Buffer: " << *buffer << " has invalid size.";
  }
  return util::OkStatus();
}

}  // namespace

util::Status RunPipelineTransforms(const IpuDescription& ipu,
                                   const TranslatorOptions& options,
                                   Pipeline* pipeline) {
  const StepOptions steps = StepOptionsFor(ipu, options);
  // Comes ahead of the early return, so it runs for every program type. Programs other than
  // PROGRAM_VISA get nothing further from this function.
  SetTraversalStrides(steps, pipeline);
  if (pipeline->GetProgramType() != PROGRAM_VISA) return util::OkStatus();
  // The order counts: the analysis is redone on the normalized program, and inputs are
  // disconnected only once the program has that new form.
  for (PipelineStage* stage : pipeline->compute_stages()) {
    KernelOutputNormalization(stage->program()).Translate();
    ReanalyzeProgram(stage->program(), ipu.stp_desc, options);
    mapping::DisconnectDroppedInputs(stage, pipeline);
  }
  mapping::VerifyPipelineBuffers(*pipeline);

  // Read once, before the steps below reshape the pipeline, so that splitting and merging go by
  // the same answer.
  const bool is_manual = pipeline->IsMapped();
  if (!is_manual) {
    RETURN_IF_ERROR(mapping::SplitBuffers(ipu.stp_desc, options, pipeline));
  }
  // Pipelines mapped by hand are converted as well, unlike the splitting before and the merging
  // after, which they skip.
  RETURN_IF_ERROR(mapping::ConvertToSubPixels(ipu.stp_desc, options, pipeline));
  DumpPipeline(*pipeline, options, "automatic_subpixel");
  if (!is_manual) {
    // Below 0, stages are only merged here, and only where authors ask for it.
    RETURN_IF_ERROR(MergeStages(
        ipu, options, std::max(options.stage_merge_strategy, 0), pipeline));
  }
  if (options.automatic_super_pixel) {
    RETURN_IF_ERROR(
        mapping::ConvertToSuperPixels(ipu.stp_desc, options, pipeline));
    // Goes through the strategies in rising order: an option of 2 merges with 0, then 1, then 2,
    // and a negative one skips the loop. This does not depend on is_manual.
    for (int strategy = 0; strategy <= options.stage_merge_strategy;
         ++strategy) {
      RETURN_IF_ERROR(MergeStages(ipu, options, strategy, pipeline));
    }
  }
  // Heights are worked out here only if the options give 0, and after merging, which can change
  // the stages that they apply to.
  if (options.dma_transfer_region_height_rows == 0) {
    UpdateDmaStripeHeights(steps, pipeline);
  }
  if (options.linearize_pipeline) {
    mapping::LinearizePipeline(ipu.stp_desc, options, pipeline);
  }
  if (options.optimize_communication) {
    mapping::OptimizeCommunication(ipu.stp_desc, options, pipeline);
  }
  // The steps above can change stages and their connections, so the order is computed anew, and a
  // failure to find one becomes the result.
  return pipeline->ComputeTopologicalOrder();
}

util::Status BalanceLoad(const IpuTarget& target,
                         const TranslatorOptions& options, Pipeline* pipeline) {
  // Either option is enough to go on: load balancing, or a clone_pipeline of at least 1. Without
  // both, the pipeline stays untouched, regions included.
  if (!options.do_spatial_load_balancing && options.clone_pipeline < 1) {
    return util::OkStatus();
  }
  // Balancing starts from up-to-date regions. PostProcessAndMapPipeline sets them again later,
  // once the parameter transfers are in place.
  mapping::ImageRegionCalculator(options, pipeline).Calculate();
  return mapping::BalanceSpatialLoad(target, options.clone_pipeline,
                                     options.clone_dma_inputs, pipeline);
}

util::Status ConnectParameterBuffers(const TranslatorOptions& options,
                                     Pipeline* pipeline) {
  for (PipelineStage* stage : pipeline->compute_stages()) {
    const ProgramBuffer* const parameters =
        stage->program()->FindParameterBuffer();
    if (parameters == nullptr) continue;
    const std::string& name = parameters->name;
    // The name must still be free among the inputs of the stage. A second call on the same
    // pipeline therefore fails, because the first has connected it. Transfers added for earlier
    // stages remain after this error.
    if (stage->FindInputBufferByName(name) != nullptr) {
      return util::MakeInvalidArgumentStatus()
             << *stage << " gets its parameters " << name
             << " from another stage, too";
    }
    auto operation = std::make_unique<DmaOperation>();
    operation->name = operation->output_name = name;
    // Width comes from the transfer region but height from the sheet, so default options give
    // steps of 64 by 4.
    operation->stride = {options.dma_transfer_region_width_words,
                         options.dma_transfer_sheet_height_rows};
    PipelineBuffer* const buffer =
        pipeline->AddBuffer(name, PipelineBuffer::CONSTANTS);
    // The operation is handed over to the pipeline and must not be used after this move.
    buffer->ConnectWriter(pipeline->AddDmaStage(std::move(operation)));
    buffer->ConnectReader(stage);
  }
  return pipeline->ComputeTopologicalOrder();
}

util::Status PostProcessAndMapPipeline(const IpuDescription& ipu,
                                       const TranslatorOptions& options,
                                       IpuTarget* target, Pipeline* pipeline) {
  mapping::RepeatTransfersAfterSums(pipeline);
  RETURN_IF_ERROR(BalanceLoad(*target, options, pipeline));
  RETURN_IF_ERROR(ConnectParameterBuffers(options, pipeline));
  RETURN_IF_ERROR(CalculateImageRegions(options, pipeline));
  const bool is_manual = pipeline->IsMapped();
  if (!is_manual) {
    mapping::AccessBoundaryMatcher(
        {options.match_boundaries, options.allow_shifted_dma_stages,
         options.cover_input_regions},
        pipeline)
        .Transform();
  }
  // Pruning precedes the checks and the sizing, which then deal only with what is left of the
  // pipeline.
  if (options.prune_pipeline) mapping::PrunePipeline(pipeline);
  VLOG(2) << "Before post process: " << PipelineToString(*pipeline);
  // Sizes chosen by hand are checked but not recalculated here. Otherwise the readers have to pass
  // their check before sizes are derived.
  if (is_manual) {
    RETURN_IF_ERROR(CheckSizes(*pipeline));
  } else {
    RETURN_IF_ERROR(mapping::CheckReaders(*pipeline));
    mapping::BufferSizeCalculator(ipu.stp_desc, options, pipeline).Calculate();
  }
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    VerifyProgram(*stage->program());
  }
  VLOG(2) << "Pipeline mapper started";
  // The mapper gets the target through a mutable pointer, whereas BalanceLoad above sees it only
  // as const.
  RETURN_IF_ERROR(
      mapping::CreatePipelineMapper(pipeline, target, options)->Map());
  VLOG(2) << "Pipeline mapper finished";
  return util::OkStatus();
}

}  // namespace korvane::translation
