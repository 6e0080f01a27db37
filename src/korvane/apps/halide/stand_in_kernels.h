#ifndef KORVANE_APPS_HALIDE_STAND_IN_KERNELS_H_
#define KORVANE_APPS_HALIDE_STAND_IN_KERNELS_H_

#include <map>
#include <string>

#include "korvane/simulator/simulated_program.h"

namespace korvane::halide {

// Simple forms of the programs in the library's graphs, for tests that film
// more than a simulated image processor can denoise in time:
//
//   RegisterStandInGraphs();  // Before anybody looks for graphs.
//   ipu.SetProgramRunner(MakeProgramRunner(GetStandInKernels()));
//
// Pyramids are right, filters and searches take it that nothing has moved.
std::map<std::string, HostKernel> GetStandInKernels();

// The library's graphs with these functions in place of their programs. For
// this process, they replace the real ones.
void RegisterStandInGraphs();

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_STAND_IN_KERNELS_H_
