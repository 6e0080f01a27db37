#ifndef KORVANE_COMPILER_TESTING_RANDOM_PROGRAMS_H_
#define KORVANE_COMPILER_TESTING_RANDOM_PROGRAMS_H_

#include <random>
#include <string>
#include <vector>

namespace korvane {

struct RandomProgramOptions {
  // Registers that are needed until the end.
  int vectors = 6;
  int scalars = 3;
  // The least number of instructions.
  int size = 0;
  // Whether values have different widths and signs.
  bool mixes_types = true;
  // Whether it divides and shifts.
  bool divides = false;
  // Whether it also computes with floats. These are whole numbers, so that all
  // ways to compute with them give the same.
  bool uses_floats = false;
  // Which images it reads: "__in", several ones, or also some that it writes.
  enum class Images { kNone, kOneInput, kInputs, kAll };
  Images images = Images::kNone;
  // Whether these may be read at more places than one sheet has with its halo.
  bool reads_far = true;
  // Whether it writes and reads a memory of each lane, and looks into tables.
  bool uses_memories = false;
  bool uses_tables = true;
};

// The code of a program that computes with positions and constants, in loops
// and branches inside each other, and writes the image "__out". It reads no
// register before it was written, and all of its loops end. It does not
// terminate.
std::string MakeRandomProgram(std::mt19937* random,
                              const RandomProgramOptions& options = {});

// All that such a program may read without having written it: images, whose
// elements can be bytes, and tables.
std::vector<std::string> GetRandomProgramInputs();

// Puts a barrier in front of each access to an image that must not be mixed up
// with earlier ones. Expects a statement in each line.
std::string AddBarriers(const std::string& code);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_RANDOM_PROGRAMS_H_
