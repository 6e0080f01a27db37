#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_CHECKS_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_CHECKS_H_

#include <cstdint>
#include <string>

#include "korvane/base/image_region.h"
#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/pipeline.h"

// What holds for every pipeline before and after it is transformed. A breach
// ends the process and names the stage or buffer.
namespace korvane::mapping {

// Stages have outputs, transfers go one way, and every program uses a buffer as
// what it is in the pipeline, with the components that it has.
void VerifyPipelineBuffers(const Pipeline& pipeline);

// Two pipelines built for the same graph agree on all that has a place on the
// image processor.
void CheckPipelinesMatch(const Pipeline& one, const Pipeline& two);

// Lets programs choose what lies around the images that they read: the option
// "__translator_option_enforce_padding_method" names the beginning of a
// buffer's name and a method, such as "__in:mirror_image".
void ApplyEnforcedPaddingMethods(Pipeline* pipeline);
// Whether a reader has chosen what lies around this image.
bool IsPaddingEnforced(const PipelineBuffer& buffer);

// What a transfer moves, for those who configure it.
struct DmaTransferDescription {
  std::string name;
  bool is_input = false;  // Into the pipeline.
  base::ImageRegion region;
  int32_t id = 0;         // The caller's.
  bool is_whole = false;  // In all stripes, like the tiles of a histogram.
};
DmaTransferDescription MakeDmaTransferDescription(const DmaOperation& operation,
                                                  int32_t id);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_CHECKS_H_
