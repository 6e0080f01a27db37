#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"

FACE_NAMESPACE_BEGIN

namespace {

// Between two faces of 70 nodes.
ege_RBFMap2D faceMap() {
  ege_Cluster2D src;
  src.grid(7, 10, {0, 0, 100, 120});
  ege_RBFMap2D map;
  map.setSrcCluster(src);
  src[35].x += 5;
  map.setDstCluster(src);
  return map;
}

void BM_FitRBFMap(benchmark::State& state) {
  const ege_RBFMap2D map = faceMap();
  for (auto _ : state) map.init();
}
BENCHMARK(BM_FitRBFMap);

void BM_ApplyRBFMap(benchmark::State& state) {
  const ege_RBFMap2D map = faceMap();
  ege_Cluster2D cluster;
  cluster.grid(7, 10, {5, 5, 95, 115});
  ege_Cluster2D mapped;
  for (auto _ : state) map.project(cluster, mapped);
}
BENCHMARK(BM_ApplyRBFMap);

}  // namespace

FACE_NAMESPACE_END
