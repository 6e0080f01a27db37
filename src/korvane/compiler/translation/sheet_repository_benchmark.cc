/*
 * Measures building a SheetRepository and asking it for the sheets of 500 inputs that lie close
 * together in one buffer.
 */
#include <string>
#include <vector>

#include "benchmark/benchmark.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/sheet_repository.h"

namespace korvane::translation {
namespace {

// Of 500 places in one image.
void BM_GetSheets(benchmark::State& state) {
  std::string code =
      ".buffer __in IN[0].b16 1/1:1/1 [0..19][0..24][0..0][0..-1][0..-1] 0 1 "
      "16\n";
  for (int i = 0; i < 500; ++i) {
    code += "input t0 <- __in[x+" + std::to_string(i % 20) + "][y+" +
            std::to_string(i / 20) + "][0];\n";
  }
  for (auto _ : state) {
    // GetSheet inserts loads into the program, so each round needs a fresh one, read while the
    // clock stands. The inputs are listed beforehand, which keeps the loop below from walking over
    // those insertions.
    state.PauseTiming();
    const auto program = ReadCode(code);
    const std::vector<Instruction*> inputs(program->instructions().begin(),
                                           program->instructions().end());
    state.ResumeTiming();
    SheetRepository sheets(program.get(), {});
    for (Instruction* input : inputs) {
      benchmark::DoNotOptimize(
          sheets.GetSheet(input, SheetKeyOfInput(input)).size());
    }
  }
}
BENCHMARK(BM_GetSheets)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace korvane::translation
