/*
 * Measures one step of the flow on a square that jumps two pixels to and fro between two frames,
 * so that each step has a motion to find. Drawing the frames and starting the flow stay outside
 * the timed loop.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_video.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_FollowFace(benchmark::State& state) {
  vtr_initLib();
  vtr_GaborFlow flow = makeSquareFlow();
  const eim_ByteImage frames[] = {squareAt(100, 90), squareAt(102, 90)};
  flow.init(frames[0], squareFace(100, 90));
  egp_SpatialGraph face;
  size_t next = 0;
  for (auto _ : state) {
    next = 1 - next;
    benchmark::DoNotOptimize(flow.process(frames[next], face));
  }
}
BENCHMARK(BM_FollowFace);

}  // namespace

FACE_NAMESPACE_END
