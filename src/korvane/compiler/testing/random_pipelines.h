#ifndef KORVANE_COMPILER_TESTING_RANDOM_PIPELINES_H_
#define KORVANE_COMPILER_TESTING_RANDOM_PIPELINES_H_

#include <random>
#include <set>
#include <string>
#include <vector>

namespace korvane {

// What random pipelines may have.
inline constexpr const char* kPipelineFeatures[] = {
    "bytes",       // Images with 8 bits,
    "wide",        // 32 bits
    "signed",      // or signs,
    "components",  // several components,
    "stacks",      // of which each pixel chooses one,
    "elements",    // or several elements for each position.
    "shifts",      // Outputs some columns or rows further,
    "rounds",      // or with a component in each round of a loop.
    "windows",     // Loops over up to 9 x 9 neighbours,
    "lines",       // or over 41 in a row or column.
    "ratios",      // Reads at 1/4 to 3 elements for each position,
    "fractions",   // at 3/2 and the like,
    "zooms",       // and at what a table says.
    "mirrors",     // Blocks of 16 x 16 pixels the other way round.
    "places",      // Offsets that are only known at run time.
    "names",       // For numbers that are known when programs are compiled.
    "limits",      // Numbers near the largest and the smallest ones.
    "types",       // Instructions that don't care for those of their inputs,
    "many",        // or that add up three of them.
    "steps",       // Numbers that pass through other widths and signs,
    "carried",     // or that blocks may leave or take along as they were.
    "tables",      // Which stages share.
    "memories",    // Which they don't.
    "parameters",  // Late ones.
    "blocks",      // Loops and branches around instructions,
    "branches",    // and around stores.
    "sums",        // Of cells,
    "histograms",  // whose component pixels choose.
    "floats",
    "unneeded",  // What is read for nothing.
    "merging",   // Of stages, where options ask for it.
    "large",     // Stages by MakeRandomProgram().
};

struct RandomPipelineOptions {
  int min_stages = 1;
  int max_stages = 4;
  std::set<std::string> without;  // Of these features.
  // The chance, in percent, that the programs choose an option of the compiler,
  // and then another one.
  int options_percent = 0;
};

// Programs of a pipeline as people write them, "[name]" and "!visa" included.
// They read images whose names begin with "__in", which nobody writes, and what
// earlier stages have written. Images whose names begin with "__out" are for
// the host.
std::vector<std::string> MakeRandomPipeline(
    std::mt19937* random, const RandomPipelineOptions& options = {});

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_RANDOM_PIPELINES_H_
