#ifndef LLV_PIPELINES_ALIGNMENT_H_
#define LLV_PIPELINES_ALIGNMENT_H_

// What the search for moved blocks computes over and over, on the calling
// thread.
//
// CalcSSEHalide(previous, current, sum) sums the squared differences of the
// pixels (0, 0) to (15, 15) of two images into a buffer without dimensions.
// Shift an image's minima to compare another block of it.
//
// GradientHalide(image, gradient) writes two interleaved values for each pixel:
// its right neighbour minus the left one, and the lower minus the upper one.
//
// Both return 0, or a Halide error code and leave their output as it was.
#include "llv_pipelines/CalcSSEHalide.h"
#include "llv_pipelines/GradientHalide.h"

#endif  // LLV_PIPELINES_ALIGNMENT_H_
