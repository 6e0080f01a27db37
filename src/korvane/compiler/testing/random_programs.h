#ifndef KORVANE_COMPILER_TESTING_RANDOM_PROGRAMS_H_
#define KORVANE_COMPILER_TESTING_RANDOM_PROGRAMS_H_

#include <random>
#include <string>

namespace korvane {

struct RandomProgramOptions {
  // Registers that are needed until the end.
  int vectors = 6;
  int scalars = 3;
  // The least number of instructions.
  int size = 0;
  // Whether values have different widths and signs.
  bool mixes_types = true;
};

// The code of a program that computes with positions and constants, in loops
// and branches inside each other, and writes the image "__out". It reads no
// register before it was written, and all of its loops end. It does not
// terminate.
std::string MakeRandomProgram(std::mt19937* random,
                              const RandomProgramOptions& options = {});

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_RANDOM_PROGRAMS_H_
