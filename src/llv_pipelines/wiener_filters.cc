/*
 * Gathers the separately built filters in two constant tables, so that a caller picks one by index
 * instead of by name. Laplacian and Gaussian filters have a table each, as the generator gives
 * only Laplacian planes 16-bit pixels and a contrast boost.
 */
#include "llv_pipelines/wiener_filters.h"

#include "llv_pipelines/ProfiledGaussWienerFilterL0Halide.h"
#include "llv_pipelines/ProfiledGaussWienerFilterL1Halide.h"
#include "llv_pipelines/ProfiledGaussWienerFilterL2Halide.h"
#include "llv_pipelines/ProfiledGaussWienerFilterL3Halide.h"
#include "llv_pipelines/ProfiledGaussWienerFilterL4Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterL0Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterL1Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterL2Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterL3Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterSub2L0Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterSub2L1Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterSub2L2Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterSub2L3Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterSub4L0Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterSub4L1Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterSub4L2Halide.h"
#include "llv_pipelines/ProfiledLaplaceWienerFilterSub4L3Halide.h"

namespace llv_pipelines {

// The first index is the row's position, not the number after Sub: 0 has no Sub, 1 is Sub2 and 2
// is Sub4. The second is the number after L, so [2][3] gives Sub4L3. Order matters, since entries
// of one type can be swapped without a compiler error.
const LaplaceWienerFilter
    kLaplaceWienerFilters[kLaplaceWienerFilterSpeedups]
                         [kLaplaceWienerFilterLevels] = {
                             {ProfiledLaplaceWienerFilterL0Halide,
                              ProfiledLaplaceWienerFilterL1Halide,
                              ProfiledLaplaceWienerFilterL2Halide,
                              ProfiledLaplaceWienerFilterL3Halide},
                             {ProfiledLaplaceWienerFilterSub2L0Halide,
                              ProfiledLaplaceWienerFilterSub2L1Halide,
                              ProfiledLaplaceWienerFilterSub2L2Halide,
                              ProfiledLaplaceWienerFilterSub2L3Halide},
                             {ProfiledLaplaceWienerFilterSub4L0Halide,
                              ProfiledLaplaceWienerFilterSub4L1Halide,
                              ProfiledLaplaceWienerFilterSub4L2Halide,
                              ProfiledLaplaceWienerFilterSub4L3Halide},
};

// Indexed by the number after L, up to 4, one further than the Laplacian rows go. If the constant
// grew without a new entry here, the last element would be empty and still compile.
const GaussWienerFilter kGaussWienerFilters[kGaussWienerFilterLevels] = {
    ProfiledGaussWienerFilterL0Halide, ProfiledGaussWienerFilterL1Halide,
    ProfiledGaussWienerFilterL2Halide, ProfiledGaussWienerFilterL3Halide,
    ProfiledGaussWienerFilterL4Halide};

}  // namespace llv_pipelines
