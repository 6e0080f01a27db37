#ifndef KORVANE_COMPILER_MAPPING_SHAPE_CALCULATION_H_
#define KORVANE_COMPILER_MAPPING_SHAPE_CALCULATION_H_

#include "korvane/compiler/mapping/pipeline_shape.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"

namespace korvane::mapping {

// Finds out which part of the image every stage and buffer covers, and lets
// readers begin where the steps of writers do.
void CalculateShape(const translation::TranslatorOptions& options,
                    Pipeline* pipeline);

// The same for another image, or a part of one. The steps of all stages stay on
// the grid of the original shape, for which the line buffers have their sizes.
void CalculateShapeLike(const PipelineShape& original,
                        const translation::TranslatorOptions& options,
                        Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_SHAPE_CALCULATION_H_
