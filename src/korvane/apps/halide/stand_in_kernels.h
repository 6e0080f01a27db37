#ifndef KORVANE_APPS_HALIDE_STAND_IN_KERNELS_H_
#define KORVANE_APPS_HALIDE_STAND_IN_KERNELS_H_

#include <map>
#include <string>

#include "korvane/simulator/simulated_program.h"

namespace korvane::halide {

// Simple forms of the programs in the library's graphs, for a simulated image
// processor:
//
//   ipu.SetProgramRunner(MakeProgramRunner(GetStandInKernels()));
//
// Pyramids are right, filters and searches take it that nothing has moved.
std::map<std::string, HostKernel> GetStandInKernels();

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_STAND_IN_KERNELS_H_
