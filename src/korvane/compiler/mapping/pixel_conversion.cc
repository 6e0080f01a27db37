/*
 * Changes what one position of a compute stage stands for: a fraction of a pixel, or a block of 2
 * x 2 pixels. The public functions walk over the stages of a pipeline, skip those that do not
 * qualify, and hand the others to the helper of the same name. The helper translates the program
 * and scales the stage's image region to match, after which the program is analysed again. The
 * first error ends the walk, and stages that were converted before it stay converted.
 */
#include "korvane/compiler/mapping/pixel_conversion.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/sub_pixel.h"
#include "korvane/compiler/translation/super_pixel.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using common::hardware::StencilProcessorDescription;
using translation::TranslatorOptions;

constexpr char kSubsampleRate[] = "__translator_option_subsample_rate";

constexpr int32_t kSuperPixelSize = 2;
constexpr translation::PixelFactor kSuperPixel = {kSuperPixelSize,
                                                  kSuperPixelSize};
// Compared with the whole program name, so a name with a prefix needs an entry of its own.
constexpr const char* kSuperPixelStages[] = {"denoised",
                                             "corrected",
                                             "process_local",
                                             "ipu_camera_pipe",
                                             "corrected.process_local",
                                             "corrected.ipu_camera_pipe"};

// The type is only asked of compute stages, as the first condition guards the access to the
// program.
bool WorksOnPixels(const PipelineStage& stage) {
  return stage.IsComputeStage() && stage.program()->Type() == PROGRAM_VISA;
}

// The check comes before any change, so a program that fails it keeps its alignment, code and
// region.
util::Status ConvertToSubPixels(int32_t rate, PipelineStage* stage) {
  Program* const program = stage->program();
  const translation::PixelFactor lanes_per_pixel = {rate, rate};
  RETURN_IF_ERROR(translation::CheckSubPixels(*program, lanes_per_pixel));
  StartAddressAlignment alignment = program->GetStartAddressAlignment();
  // The least common multiple keeps the old alignment and makes starts multiples of the rate too:
  // at rate 4, an alignment of 6 becomes 12 and one of 4 stays.
  alignment.x =
      static_cast<int32_t>(base::LeastCommonMultiple(alignment.x, rate));
  alignment.y =
      static_cast<int32_t>(base::LeastCommonMultiple(alignment.y, rate));
  program->SetStartAddressAlignment(alignment);
  translation::SubPixel(program, lanes_per_pixel).Translate();
  const ImageRegion region = stage->image_region();
  // Right and bottom are inclusive, so they are scaled as exclusive ends and then moved back by
  // one. Columns 0-9 at rate 4 become 0-39; scaling the 9 itself would give 36 and lose the last
  // three positions.
  stage->set_image_region({region.left * rate, (region.right + 1) * rate - 1,
                           region.top * rate, (region.bottom + 1) * rate - 1});
  return util::OkStatus();
}

util::Status ConvertToSuperPixels(PipelineStage* stage) {
  const ImageRegion region = stage->image_region();
  // Tests the exclusive ends, like the starts, for being even: columns 0-8 fail because of 9. This
  // also makes the divisions below exact, so that negative coordinates are not rounded towards
  // zero.
  for (const int64_t border :
       {region.left, region.right + 1, region.top, region.bottom + 1}) {
    if (border % kSuperPixelSize == 0) continue;
    return util::MakeInvalidArgumentStatus()
           << "The image region must consist of blocks of 2 x 2 pixels: "
           << *stage;
  }
  translation::SuperPixel(stage->program(), kSuperPixel).Translate();
  // The inverse of the scaling for sub-pixels: columns 0-9 and rows 0-5 become 0-4 and 0-2.
  stage->set_image_region({region.left / kSuperPixelSize,
                           (region.right + 1) / kSuperPixelSize - 1,
                           region.top / kSuperPixelSize,
                           (region.bottom + 1) / kSuperPixelSize - 1});
  return util::OkStatus();
}

// Whether a block of its pixels may lie across the end of an image that then
// goes on with its own pixels.
bool ReadsReflections(const PipelineStage& stage) {
  // One such input is enough to keep the stage as it is.
  const std::vector<PipelineBuffer*>& inputs = stage.input_buffers();
  return std::any_of(inputs.begin(), inputs.end(),
                     [](const PipelineBuffer* input) {
                       return RepeatsWholeImage(*input) || IsMirrored(*input);
                     });
}

}  // namespace

util::Status ConvertToSubPixels(const StencilProcessorDescription& processor,
                                const TranslatorOptions& options,
                                Pipeline* pipeline) {
  for (PipelineStage* stage : pipeline->stages()) {
    if (!WorksOnPixels(*stage)) continue;
    Program* const program = stage->program();
    // A stage without the property is left alone, just like one with a rate of 0 or 1 below. Only
    // a negative rate is an error.
    if (!program->properties().HasIntegerProperty(kSubsampleRate)) continue;
    const int32_t rate =
        program->properties().GetIntegerProperty(kSubsampleRate);
    if (rate < 0) {
      return util::MakeInvalidArgumentStatus()
             << "subsample_rate option must be non-negative! " << *stage;
    }
    if (rate < 2) continue;
    RETURN_IF_ERROR(ConvertToSubPixels(rate, stage));
    translation::ReanalyzeProgram(program, processor, options);
  }
  return util::OkStatus();
}

util::Status ConvertToSuperPixels(const StencilProcessorDescription& processor,
                                  const TranslatorOptions& options,
                                  Pipeline* pipeline) {
  for (PipelineStage* stage : pipeline->stages()) {
    // A stage that misses one of these conditions is skipped without an error. One that meets them
    // all must have an even region, or the whole call fails.
    if (!WorksOnPixels(*stage) ||
        std::find(std::begin(kSuperPixelStages), std::end(kSuperPixelStages),
                  stage->program()->name()) == std::end(kSuperPixelStages) ||
        ReadsReflections(*stage) ||
        !translation::CanUseSuperPixels(*stage->program(), kSuperPixel)) {
      continue;
    }
    RETURN_IF_ERROR(ConvertToSuperPixels(stage));
    translation::ReanalyzeProgram(stage->program(), processor, options);
  }
  return util::OkStatus();
}

}  // namespace korvane::mapping
