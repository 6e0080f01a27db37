#ifndef KORVANE_COMPILER_TESTING_INSTRUCTION_PAIRS_H_
#define KORVANE_COMPILER_TESTING_INSTRUCTION_PAIRS_H_

#include <random>
#include <string>
#include <vector>

namespace korvane {

// Programs in which each arithmetic instruction reads what each one has
// computed, with all widths and signs and random numbers, mostly near the
// limits of a type. They come in random order, with some pairs in each program.
std::vector<std::string> MakeInstructionPairs(std::mt19937* random);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_INSTRUCTION_PAIRS_H_
