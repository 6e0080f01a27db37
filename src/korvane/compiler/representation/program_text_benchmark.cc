/*
 * Times parsing, printing and cloning of the same generated program. Each benchmark prepares its
 * input before its loop, which leaves only the operation itself and the release of its result in
 * the measured time.
 */
#include <string>

#include "benchmark/benchmark.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/program_clone.h"

namespace korvane {
namespace {

constexpr int kInstructions = 10000;

std::string MakeText() {
  std::string text = "[long]\n!visa\n";
  // Registers wrap at 64 and constants at 100: instruction 60 writes t60 from t3 and 60, and
  // instruction 100 writes t36 from t43 and 0.
  for (int i = 0; i < kInstructions; ++i) {
    text += "add.s.b16 t" + std::to_string(i % 64) + " <- t" +
            std::to_string((i + 7) % 64) + ", " + std::to_string(i % 100) +
            ";\n";
  }
  return text;
}

void BM_Read(benchmark::State& state) {
  const std::string text = MakeText();
  for (auto _ : state) benchmark::DoNotOptimize(ParseProgramFromString(text));
}
BENCHMARK(BM_Read)->Unit(benchmark::kMillisecond);

void BM_Print(benchmark::State& state) {
  const auto program = *ParseProgramFromString(MakeText());
  for (auto _ : state) benchmark::DoNotOptimize(program->ToString());
}
BENCHMARK(BM_Print)->Unit(benchmark::kMillisecond);

void BM_Clone(benchmark::State& state) {
  const auto program = *ParseProgramFromString(MakeText());
  for (auto _ : state) benchmark::DoNotOptimize(CloneProgram(*program, 1));
}
BENCHMARK(BM_Clone)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace korvane
