/*
 * Times process() on a black 640 x 480 image, with the spot tracer both for scanning and for
 * looking closely.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_spots.h"

FACE_NAMESPACE_BEGIN

namespace {

// A frame without faces, in all sizes.
void BM_Process(benchmark::State& state) {
  vpe_initLib();
  vlf_TiledDetector detector;
  detector.scanTracer.set(vpe_SpotTracer());
  detector.localTracer.set(vpe_SpotTracer());
  detector.tileSize = {10, 10};
  // Left on, this mode would end run() before it scans a tile, since there are no proposals.
  detector.setEnsembleMode(false);
  eim_ByteImage image(640, 480);
  image.fill(0);
  vde_DetInfoArr infos;
  for (auto _ : state) detector.process(image, infos);
}
BENCHMARK(BM_Process);

}  // namespace

FACE_NAMESPACE_END
