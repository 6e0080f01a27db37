#ifndef KORVANE_COMPILER_TESTING_RANDOM_OUTPUTS_H_
#define KORVANE_COMPILER_TESTING_RANDOM_OUTPUTS_H_

#include "korvane/compiler/testing/random_reads.h"
#include "korvane/compiler/testing/random_stage.h"

namespace korvane {

// Writes an image for other stages or the host. It may get more components.
void WriteImage(RandomImage* image, RandomStage* stage);

// Writes one for the host whose elements are the sums or histograms of cells.
void WriteSums(const RandomImage& image, RandomStage* stage);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_RANDOM_OUTPUTS_H_
