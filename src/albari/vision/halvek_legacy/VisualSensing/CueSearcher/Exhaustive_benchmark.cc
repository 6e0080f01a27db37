/*
 * Times exhaustive searches that return 10 or 100000 results. The cues are made and assigned
 * before the timed loop, so their cost is not measured.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Exhaustive.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"

FACE_NAMESPACE_BEGIN

namespace {

// Looks for the best few, or ranks all.
void BM_SearchIn100000(benchmark::State& state) {
  const auto count = static_cast<int32>(state.range(0));
  const ebs_ObjectArr cues = makePersons(25000);
  vcs_Exhaustive searcher;
  searcher.assign(cues, evc_Relator());
  ebs_IntArr indexes;
  ebs_FloatArr sims;
  // All rounds reuse the same result arrays and the same probe.
  for (auto _ : state) {
    searcher.search(cues.elementAs<evc_Cue>(4000), count, indexes, sims);
  }
}
BENCHMARK(BM_SearchIn100000)
    ->Arg(10)
    ->Arg(100000)
    ->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
