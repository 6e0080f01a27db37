#ifndef KORVANE_SIMULATOR_SIMULATED_PROGRAM_H_
#define KORVANE_SIMULATOR_SIMULATED_PROGRAM_H_

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_units.h"

namespace korvane {

// What a function sees that stands in for a program.
struct HostKernelCall {
  SimulatedProcessor* processor;  // With the parameters in its memories.
  std::vector<SimulatedLineBuffer*> inputs;
  std::vector<SimulatedLineBuffer*> outputs;
};
using HostKernel = std::function<void(const HostKernelCall& call)>;

// Runs what was uploaded to the processors of a SimulatedIpu:
//
//   ipu.SetProgramRunner(MakeProgramRunner({{"invert", Invert}}));
//
// The first bytes of a program decide how.
//
//   "//<HostKernel> invert 0:3:1 -> 0:4"  That function, once read pointer 1 of
//                                         line buffer 3 in pool 0 has an image
//                                         and line buffer 4 room for one.
//   "//<FakeBinaryPisa>"                  The program whose text follows.
//   anything else                         Machine words.
//
// What cannot be run is logged, and its processor never comes to an end.
SimulatedIpu::ProgramRunner MakeProgramRunner(
    const std::map<std::string, HostKernel>& kernels);

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SIMULATED_PROGRAM_H_
