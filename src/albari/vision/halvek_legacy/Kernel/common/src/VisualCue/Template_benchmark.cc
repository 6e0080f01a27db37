/*
 * Measures how long it takes to compare a compact cue's template with itself, for several
 * precisions. The cue is made and exported before the timed loop, so only evc_sim() counts.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CompactCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

namespace {

// Of 1000 features, with so many bits each.
void BM_CompareTemplates(benchmark::State& state) {
  evc_initLib();
  evc_FloatCue features;
  for (int32 i = 0; i < 1000; ++i) features.features.append(std::sin(i * 0.1f));
  evc_CompactCue cue;
  // The range is the Arg() of the run: 4, 8 or 16 bits.
  cue.create(features, static_cast<int32>(state.range(0)));
  std::vector<uint32> words(static_cast<size_t>(cue.exportSize()));
  cue.exportArr(words.data(), cue.exportSize());
  for (auto _ : state) {
    // Keeps the compiler from dropping a comparison whose result nobody uses.
    benchmark::DoNotOptimize(evc_sim(words.data(), words.data()));
  }
}
BENCHMARK(BM_CompareTemplates)->Arg(4)->Arg(8)->Arg(16);

}  // namespace

FACE_NAMESPACE_END
