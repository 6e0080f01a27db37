/*
 * Times a frame of the tracker with ten faces. Detector and revisor are scripted and meant to rest
 * during the loop, so that the flows make up the work.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_parts.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_video.h"

FACE_NAMESPACE_BEGIN

namespace {

// The flows of ten faces, and what the tracker adds.
void BM_FollowTenFaces(benchmark::State& state) {
  vtr_initLib();
  Script script;
  vtr_StdTrack track;
  track.revisor.set(ScriptedRevisor(script));
  track.flow.set(makeSquareFlow());
  // Very long, as is the detector's interval below, so that neither falls due by time within the
  // loop.
  track.revisionInterval = {1e6f, 1e6f};
  vtr_MultiTracker tracker;
  tracker.track.set(track);
  tracker.detector.set(ScriptedDetector(script));
  tracker.detectionInterval = {1e6f, 1e6f};
  tracker.identityGraphSimThr = 0.9f;
  // The 80 says how many numbers follow: ten faces of eight each.
  std::vector<float> hwResult = {0, 80};
  for (int32 i = 0; i < 10; ++i) {
    // Two rows of five: face 7 is at x = 60 + 50 * 2 = 160 and y = 60 + 100 * 1 = 160.
    const auto x = static_cast<float>(60 + 50 * (i % 5));
    const auto y = static_cast<float>(60 + 100 * (i / 5));
    script.faces.append(vde_DetInfo({x, y, 1}, 0.9f));
    hwResult.insert(hwResult.end(),
                    {x - 20, y - 20, x + 20, y + 20, 0, 0, 0, 0});
  }
  const eim_ByteImage frame = squareAt(100, 90);
  vde_TrackInfoArr infos;
  for (auto _ : state) {
    tracker.setHwResult(hwResult.data());
    tracker.process(frame, -1, infos, vde_BoxParam());
  }
  // Shows how many faces the last frame reported. With fewer than ten, the time would stand for
  // less work.
  state.counters["faces"] = infos.size();
}
BENCHMARK(BM_FollowTenFaces);

}  // namespace

FACE_NAMESPACE_END
