#ifndef KORVANE_COMPILER_TESTING_RANDOM_PIPELINES_H_
#define KORVANE_COMPILER_TESTING_RANDOM_PIPELINES_H_

#include <random>
#include <string>
#include <vector>

namespace korvane {

struct RandomPipelineOptions {
  int min_stages = 2;
  int max_stages = 4;
  // Whether stages read and write at other ratios than one element for each
  // position.
  bool scales = true;
  // Whether images between stages have bytes, signs, 32 bits or two components.
  bool mixes_types = true;
  // Whether some stages are what MakeRandomProgram() writes.
  bool has_large_stages = true;
  // The chance, in percent, that the programs choose an option of the compiler,
  // and then another one.
  int options_percent = 0;
};

// Programs of a pipeline, "[name]" and "!visa" included. They read "__in" and
// perhaps "__in2", which nobody writes, and what earlier stages have written.
// Images whose names begin with "__out" are for the host. All of these have one
// component of 16 bits.
std::vector<std::string> MakeRandomPipeline(
    std::mt19937* random, const RandomPipelineOptions& options = {});

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_RANDOM_PIPELINES_H_
