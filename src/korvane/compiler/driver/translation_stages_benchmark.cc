/*
 * Measures how long the translation of a program takes, split by stage. A maker writes the text of
 * a synthetic program of the requested size and parses it with ReadCode. BM_Translate prepares
 * that program outside the timed region, then runs the table of stages in order on one shared
 * Translation and adds up the time under the name of each stage. The stages build on what earlier
 * ones leave in the Translation, so a late stage can only be measured by running the table from
 * its start.
 */
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <iostream>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "benchmark/benchmark.h"
#include "korvane/compiler/driver/translation_stages.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/program_preparation.h"

namespace korvane::translation {
namespace {

// A filter as large as it is asked for: it weighs the pixels around its own,
// and looks some sums up in a table.
std::unique_ptr<Program> MakeFilter(int64_t instructions) {
  constexpr int kInputs = 25;
  const auto number = [](int64_t value) { return std::to_string(value); };
  std::string code;
  for (int i = 0; i < kInputs; ++i) {
    code += "input.s t" + number(i) + " <- __in[x+" + number(i % 5) + "][y+" +
            number(i / 5) + "][0];\n";
  }
  // Each instruction reads the result before it, so the program is one long chain that ends in the
  // output. For example, i = 27 multiplies by 27 % 13 + 2 = 3, and i = 28 adds t3.
  for (int64_t i = kInputs; i < instructions; ++i) {
    const std::string result = "t" + number(i);
    const std::string last = "t" + number(i - 1);
    // The mask stands right before the lookup, so the index of the table stays within 0 to 255.
    if (i % 50 == 0) {
      code += "and.s " + result + " <- " + last + ", 255;\n";
    } else if (i % 50 == 1) {
      code += "lut.s " + result + " <- __lut, " + last + ";\n";
    } else if (i % 3 == 0) {
      code +=
          "mul.s " + result + " <- " + last + ", " + number(i % 13 + 2) + ";\n";
    } else {
      code += "add.s " + result + " <- " + last + ", t" + number(i % kInputs) +
              ";\n";
    }
  }
  return ReadCode(code + "output.s __out[x][y][0] <- t" +
                  number(instructions - 1) + ";\nterminate;\n");
}

// The mean of blocks of pixels, all of which a lane has at once.
std::unique_ptr<Program> MakeBlockMean(int64_t length) {
  const std::string size = std::to_string(length);
  // With a length of 8, an output pixel adds up 64 inputs: x*8 to x*8+7 in each of 8 rows.
  return ReadCode("mov t0 <- 0;\nloop st0 <- 0, " + size +
                  ", 1;\nloop st1 <- 0, " + size + ", 1;\ninput t1 <- __in[x*" +
                  size + "+st0][y*" + size +
                  "+st1][0];\nadd t0 <- t0, t1;\nendloop;\nendloop;\n"
                  "output __out[x][y][0] <- t0;\nterminate;\n");
}

// Prints the slowest stages besides the sum.
void BM_Translate(benchmark::State& state,
                  std::unique_ptr<Program> (*make)(int64_t)) {
  using Clock = std::chrono::steady_clock;
  const common::hardware::StencilProcessorDescription processor;
  TranslatorOptions options;
  options.dump_path.clear();
  std::map<std::string, double> milliseconds;
  for (auto _ : state) {
    // Stages change the program in place, so each iteration needs a new one. Making it must not
    // count.
    state.PauseTiming();
    const std::unique_ptr<Program> program = make(state.range(0));
    PrepareVisaProgram(program.get(), processor, options);
    Translation translation = {program.get(), processor, options};
    state.ResumeTiming();
    for (const TranslationStage& stage : GetTranslationStages()) {
      const Clock::time_point start = Clock::now();
      RunStage(stage, &translation);
      const std::chrono::duration<double, std::milli> time =
          Clock::now() - start;
      // Stages without a name share one entry, as a null name cannot become a string.
      milliseconds[stage.name == nullptr ? "(between)" : stage.name] +=
          time.count();
    }
  }
  std::vector<std::pair<double, std::string>> slowest;
  for (const auto& [name, time] : milliseconds) {
    // The time comes first in the pair, because pairs are sorted by their first member.
    slowest.emplace_back(time / static_cast<double>(state.iterations()), name);
  }
  std::sort(slowest.rbegin(), slowest.rend());
  constexpr size_t kShown = 30;
  // Without the minimum, resize would fill a shorter list up with empty entries.
  slowest.resize(std::min(slowest.size(), kShown));
  for (const auto& [time, name] : slowest) {
    std::cerr << name << " " << time << " ms\n";
  }
}
BENCHMARK_CAPTURE(BM_Translate, Filter, MakeFilter)
    ->Arg(5000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BM_Translate, BlockMean, MakeBlockMean)
    ->Arg(8)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace korvane::translation
