#ifndef KORVANE_COMPILER_MAPPING_IMAGE_REGION_CALCULATOR_H_
#define KORVANE_COMPILER_MAPPING_IMAGE_REGION_CALCULATOR_H_

#include <cstdint>
#include <map>
#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/compiler/mapping/region_splitting.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"

namespace korvane::mapping {

// Finds out which part of the image every stage and buffer of a pipeline must
// cover:
//
//   ImageRegionCalculator(options, &pipeline).Calculate();
//
// The transfers out of the pipeline know their images. From there it goes
// against the data: a stage covers what it must write, and its inputs what it
// then reads.
class ImageRegionCalculator {
 public:
  ImageRegionCalculator(const translation::TranslatorOptions& options,
                        Pipeline* pipeline);

  // Once. Nothing of earlier regions remains.
  void Calculate();
  // The positions of a compute stage, as the regions of its images ask for it.
  base::ImageRegion ComputeStageRegion(const PipelineStage& stage) const;

 private:
  // Two transfers that belong together: places go out, pixels come in.
  struct GatherChannel {
    PipelineBuffer* coordinates = nullptr;
    int32_t sheet_width = 1;
    int32_t sheet_height = 1;
  };

  void SetTransferRegions();
  void CalculateBufferRegions();
  // The buffers that leave the pipeline, with their parts of the image. Copies
  // of a stage share the transfer.
  std::vector<PipelineBuffer*> SplitOutputImages();
  void CollectGatherChannels();
  // What nobody reads covers what its stage does for others, or one step.
  void CoverUnreadBuffers();
  void VisitBuffer(PipelineBuffer* buffer);
  void UpdateInputBuffer(const PipelineStage& stage,
                         const PipelineBuffer& output, PipelineBuffer* input);
  base::ImageRegion PadInputRegion(const PipelineBuffer& input,
                                   const base::ImageRegion& region) const;
  void UpdateGatherCoordinates(PipelineBuffer* data);
  void FitToTransfers();
  void CalculateStageRegions();

  const translation::TranslatorOptions options_;
  Pipeline& pipeline_;
  std::map<const PipelineStage*, StartAddressAlignment> alignments_;
  std::map<int32_t, GatherChannel> gather_channels_;  // By their queue.
  std::vector<const PipelineBuffer*> path_;           // Of VisitBuffer().
  std::map<const PipelineBuffer*, base::ImageRegion> visited_;
};

// The part of the image that a transfer with an image moves, from whole blocks
// on.
base::ImageRegion TransferRegion(const DmaOperation& operation);

// Moves a region into another one if it lies beside it; else the part that both
// share, or all of the other one if there is none.
base::ImageRegion MoveInto(const base::ImageRegion& target,
                           const base::ImageRegion& region);

// The part of the image that a stage covers to produce a region of an output.
base::ImageRegion StageRegionForOutput(const PipelineStage& stage,
                                       const PipelineBuffer& output);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_IMAGE_REGION_CALCULATOR_H_
