/*
 * Times createClusters of three clusterers on cues of 500 persons at a threshold of 0.7, and
 * reports the number of clusters beside the time, so that a faster run with another result can be
 * told apart.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Clusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowClusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"

FACE_NAMESPACE_BEGIN

namespace {

// 2000 pictures of 500 persons.
template <typename Clusterer>
void BM_CreateClusters(benchmark::State& state) {
  const ebs_ObjectArr cues = makePersons(500);
  const Clusterer clusterer;
  int32 clusters = 0;
  for (auto _ : state) {
    // The call writes its result into the ids, so each round starts from a new array full of -1.
    ebs_IntArr ids;
    ids.size(cues.size(), false);
    ids.fill(-1);
    clusters = clusterer.createClusters(cues, evc_Relator(), ids, 0.7f);
  }
  state.counters["clusters"] = clusters;
}
BENCHMARK_TEMPLATE(BM_CreateClusters, vcr_Clusterer)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(BM_CreateClusters, vcr_DistributedClusterer)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(BM_CreateClusters, vfr_SowGrowClusterer)
    ->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
