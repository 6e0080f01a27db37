#ifndef KORVANE_COMPILER_MAPPING_PIXEL_CONVERSION_H_
#define KORVANE_COMPILER_MAPPING_PIXEL_CONVERSION_H_

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

// Stages whose positions don't stand for one pixel each. Their image regions
// count positions, and change with them.
namespace korvane::mapping {

// Lets several lanes share the pixels of stages whose authors ask for it.
util::Status ConvertToSubPixels(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, Pipeline* pipeline);

// Lets each lane work on 2 x 2 pixels in the stages that are known to become
// faster, where that is possible. Their image regions must be even.
util::Status ConvertToSuperPixels(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIXEL_CONVERSION_H_
