/*
 * Splits programs that read an image at computed places into two stages with a round trip through
 * the DMA unit between them. The new stage writes the places, an added output transfer takes them
 * out, and the existing input transfer of the image is switched to bring just those pixels.
 * ExtractGatherStages first splits the programs and marks the input transfers, then checks for
 * other readers, and adds and connects the new stages last.
 */
#include "korvane/compiler/mapping/gather_stage_extractor.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/representation/pipeline_construction.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/translation/coordinate_kernel.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::StencilProcessorDescription;
using common::software::BufferDescription;
using translation::CoordinateKernel;

constexpr int32_t kPlaceSize = 4;  // A sheet of places has 4 x 4 elements.

// Describes the outgoing half. The kernel's id is the queue number here and in
// FetchOnlyThesePlaces, and DmaNode later finds the two halves of a pair by it.
std::unique_ptr<DmaOperation> MakePlaceTransfer(
    const CoordinateKernel& kernel) {
  const BufferDescription places(kPlaceSize, kPlaceSize, /*planes=*/1,
                                 /*bits_per_component=*/16);
  auto operation = std::make_unique<DmaOperation>();
  operation->name = operation->input_name = kernel.name;
  operation->buffer = operation->transfer_description = places;
  operation->gather_mode = true;
  operation->gather_channel_info = {GatherChannelInfo::kGatherCoordinate,
                                    kernel.id, kPlaceSize, kPlaceSize};
  return operation;
}

// Changes the image's own input transfer in place. An image that another stage computes has no
// such transfer, and that is an error.
util::Status FetchOnlyThesePlaces(const CoordinateKernel& kernel,
                                  const Pipeline& pipeline) {
  PipelineStage* const transfer =
      pipeline.FindInputDmaStage(kernel.buffer_name);
  if (transfer == nullptr) {
    return util::MakeInvalidArgumentStatus()
           << "(Gathered) Data Buffer MUST be connected to a DMA stage! "
           << kernel.buffer_name;
  }
  DmaOperation& operation = *transfer->dma_operation();
  operation.gather_mode = true;
  operation.gather_channel_info = {GatherChannelInfo::kGatherData, kernel.id,
                                   kernel.step_x, kernel.step_y};
  return util::OkStatus();
}

// Nobody else gets the image itself.
util::Status CheckIsOnlyReader(const PipelineStage& gathering,
                               const std::string& image,
                               const Pipeline& pipeline) {
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    if (stage != &gathering && stage->program()->FindBuffer(image) != nullptr) {
      return util::MakeInvalidArgumentStatus()
             << stage->program()->name() << ": Can't read " << image
             << ", of which " << gathering.program()->name()
             << " gathers pixels";
    }
  }
  return util::OkStatus();
}

}  // namespace

// An error undoes nothing: programs that were split and transfers that were marked before it stay
// that way.
util::Status ExtractGatherStages(const StencilProcessorDescription& processor,
                                 Pipeline* pipeline) {
  // Until the new stages are appended below, changed[i] is the stage that kernels[i] was taken
  // from; the check for other readers depends on that.
  std::vector<PipelineStage*> changed;
  std::vector<CoordinateKernel> kernels;
  // New stages are kept aside in kernels, as adding them here could change the list that this loop
  // walks.
  for (PipelineStage* stage : pipeline->compute_stages()) {
    Program* const program = stage->program();
    if (program->Type() != PROGRAM_VISA) continue;
    translation::PreprocessProgram(program);
    ASSIGN_OR_RETURN(CoordinateKernel kernel,
                     translation::ExtractCoordinateKernel(processor, program));
    // No program means that this stage has no places to compute elsewhere.
    if (kernel.program == nullptr) continue;
    translation::VerifyProgram(*kernel.program);
    RETURN_IF_ERROR(FetchOnlyThesePlaces(kernel, *pipeline));
    changed.push_back(stage);
    kernels.push_back(std::move(kernel));
  }
  for (size_t i = 0; i < kernels.size(); ++i) {
    RETURN_IF_ERROR(
        CheckIsOnlyReader(*changed[i], kernels[i].buffer_name, *pipeline));
  }
  for (CoordinateKernel& kernel : kernels) {
    // The program moves on to the pipeline, but the kernel keeps its name and id, which the next
    // loop still needs.
    changed.push_back(pipeline->AddStage(kernel.program.release()));
  }
  for (const CoordinateKernel& kernel : kernels) {
    changed.push_back(pipeline->AddDmaStage(MakePlaceTransfer(kernel)));
  }
  // Before a pipeline has buffers, nothing is connected.
  if (pipeline->buffers().empty()) return util::OkStatus();
  // The list includes the gathering stages, because a split can take inputs away from them, as
  // well as the new stages and transfers.
  return ReconnectStages(changed, pipeline);
}

}  // namespace korvane::mapping
