#ifndef LLV_PIPELINES_PYRAMID_H_
#define LLV_PIPELINES_PYRAMID_H_

// Steps between neighbouring levels of an image pyramid. "Up" leads to the
// coarser level, of half the width and height, "Down" to the finer one:
//
//   PyramidGaussUp3x3Halide(gaussian_0, gaussian_1);
//   PyramidLaplaceDown3x3Halide(gaussian_0, gaussian_1, laplacian_0);
//   ... filter laplacian_0 ...
//   PyramidDown3x3Halide(gaussian_1, laplacian_0, gaussian_0);
//
// An untouched laplacian_0 gives gaussian_0 back exactly, if both "Down" steps
// have the same taps. Levels begin at (0, 0). PyramidGaussUp5x5Halide refuses
// outputs of more than 16 columns but fewer than 16 rows; padded levels have
// more.
//
// Each returns 0, or a Halide error code and leaves its output as it was.
#include "llv_pipelines/PyramidDown3x3Halide.h"
#include "llv_pipelines/PyramidDown4x4Halide.h"
#include "llv_pipelines/PyramidGaussUp3x3Halide.h"
#include "llv_pipelines/PyramidGaussUp4x4Halide.h"
#include "llv_pipelines/PyramidGaussUp5x5Halide.h"
#include "llv_pipelines/PyramidLaplaceDown3x3Halide.h"
#include "llv_pipelines/PyramidLaplaceDown4x4Halide.h"

#endif  // LLV_PIPELINES_PYRAMID_H_
