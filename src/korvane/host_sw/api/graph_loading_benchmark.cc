/*
 * Measures preloading of 20 graphs that share one program folder; a single graph is compiled and
 * saved 20 times before the timed loop, so neither compiling nor saving counts.
 */
#include "base/check.h"
#include "benchmark/benchmark.h"
#include "korvane/base/temp_folder.h"
#include "korvane/host_sw/api/precompiled_graphs.h"
#include "korvane/host_sw/api/summing_graph.h"

namespace imx_internal {
namespace {

void BM_Preload20Graphs(benchmark::State& state) {
  const base::TempFolder folder;
  const std::string programs = folder.PathOf("programs");
  const SummingGraph summing;
  const SummingGraph::Images images(640, 480, 128);
  const CompiledGraphPtr graph = summing.Compile(images, kStripes);
  for (int i = 0; i < 20; ++i) {
    CHECK_EQ(
        ImxSaveCompiledGraph(folder.PathOf(std::to_string(i)).c_str(),
                             IMX_kPcgFileName, programs.c_str(), graph.get()),
        IMX_SUCCESS);
  }
  for (auto _ : state) {
    ImxPrecompiledGraphs* graphs = nullptr;
    CHECK_EQ(
        ImxPreloadPrecompiledGraphs(folder.PathOf("").c_str(), IMX_kPcgFileName,
                                    programs.c_str(), &graphs),
        IMX_SUCCESS);
    // The folder of the programs lies in the root as well, but holds no graph and so adds no
    // entry.
    CHECK_EQ(graphs->stored_graphs.size(), 20u);
    // Each round frees its graphs, which is part of the measured time.
    delete graphs;
  }
}
BENCHMARK(BM_Preload20Graphs)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace imx_internal
