/*
 * Times vtp_TopologyFit::process on 60 computed nodes, once with the full shape fit and once with
 * the isotropic one. Topology, detection and options are set up before the loop, so only the
 * rotation steps and the shape fit are timed.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/TopologyFit.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_topology.h"

FACE_NAMESPACE_BEGIN

namespace {

// The rotation and the shape of a face with 60 nodes.
void BM_FitFace(benchmark::State& state) {
  vtp_initLib();
  std::vector<ets_Float3DVec> nodes;
  for (int32 i = 0; i < 60; ++i) {
    const auto angle = static_cast<float>(i);
    nodes.emplace_back(50 * std::cos(angle), 70 * std::sin(2 * angle),
                       20 * std::cos(3 * angle));
  }
  vtp_TopologyFit fit;
  const vtp_Topology topology = makeTopology(nodes);
  fit.topology.set(topology);
  // 0 solves one system of 3 * 60 = 180 unknowns; 1 inverts a 60 x 60 matrix that x, y and z
  // share.
  fit.isotropicFit = state.range(0) != 0;
  vtp_Detection detection;
  egp_SpatialGraph seen = topology.graph();
  seen.rotate(0.3, {}, topology.graph());
  detection.set(topology.idArr, seen, 1);
  ets_Float3DMat pose;
  egp_SpatialGraph face;
  for (auto _ : state) {
    benchmark::DoNotOptimize(fit.process(detection, pose, face));
  }
}
BENCHMARK(BM_FitFace)->ArgName("isotropic")->Arg(0)->Arg(1);

}  // namespace

FACE_NAMESPACE_END
