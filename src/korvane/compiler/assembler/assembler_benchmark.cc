/*
 * Measures how long it takes to assemble 1000 random words and to disassemble 2000. The programs
 * are made and parsed ahead of the timed loops, so that this work does not count.
 */
#include "benchmark/benchmark.h"
#include "korvane/compiler/assembler/disassembler.h"
#include "korvane/compiler/assembler/random_words.h"
#include "korvane/compiler/representation/isa_parser.h"

namespace korvane::assembler {
namespace {

void BM_Assemble(benchmark::State& state) {
  const auto program =
      *ParseProgramFromString(MakeRandomProgram({}, /*num_words=*/1000));
  Assembler assembler({});
  // One program serves all rounds, so slots that the first round turns into nops are nops in the
  // later ones.
  for (auto _ : state) {
    benchmark::DoNotOptimize(assembler.Assemble(program.get()));
  }
}
BENCHMARK(BM_Assemble)->Unit(benchmark::kMillisecond);

void BM_Disassemble(benchmark::State& state) {
  const auto program =
      *ParseProgramFromString(MakeRandomProgram({}, /*num_words=*/2000));
  const AssembledProgram assembled = Assembler({}).Assemble(program.get());
  const Disassembler disassembler({});
  for (auto _ : state) {
    benchmark::DoNotOptimize(disassembler.Disassemble(assembled));
  }
}
BENCHMARK(BM_Disassemble)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace korvane::assembler
