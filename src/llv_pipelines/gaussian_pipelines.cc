/*
 * Gathers the separately generated pipelines into tables of function pointers, so that callers
 * choose one by index at run time. Entry i spans i + 1 levels, so the order within a table
 * matters.
 */
#include "llv_pipelines/gaussian_pipelines.h"

#include "llv_pipelines/GaussianDownsample1LevelHalide.h"
#include "llv_pipelines/GaussianDownsample2LevelHalide.h"
#include "llv_pipelines/GaussianFilter1LevelHalide.h"
#include "llv_pipelines/GaussianFilter2LevelHalide.h"
#include "llv_pipelines/GaussianFilter3LevelHalide.h"
#include "llv_pipelines/GaussianFilter4LevelHalide.h"
#include "llv_pipelines/GaussianUpsample1LevelHalide.h"
#include "llv_pipelines/GaussianUpsample2LevelHalide.h"

namespace llv_pipelines {

const std::array<GaussianScaler, 2> kGaussianDownsamplers = {
    GaussianDownsample1LevelHalide, GaussianDownsample2LevelHalide};

const std::array<GaussianScaler, 2> kGaussianUpsamplers = {
    GaussianUpsample1LevelHalide, GaussianUpsample2LevelHalide};

// The box filter is an argument of the call, so these four entries cover eight filters.
const std::array<GaussianFilter, 4> kGaussianFilters = {
    GaussianFilter1LevelHalide, GaussianFilter2LevelHalide,
    GaussianFilter3LevelHalide, GaussianFilter4LevelHalide};

}  // namespace llv_pipelines
