/*
 * Times one search of a 640 by 480 frame that holds four faces, with the image and the detector
 * made outside the timed loop.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// A frame with a few faces, in all sizes.
void BM_Process(benchmark::State& state) {
  vpf_initLib();
  eim_ByteImage image(640, 480);
  image.fill(140);
  for (const int32 cell : {2, 4, 8, 16}) {
    drawTestFace(image, 30 * cell, 20 * cell, cell);
  }
  vpf_SatDetector detector;
  // Doubling gives scales 1, 2, 4 and 8, which suit faces with cells of 2, 4, 8 and 16.
  detector.scaleStep = 2;
  detector.feature.set(faceFeature());
  vde_DetInfoArr infos;
  for (auto _ : state) detector.process(image, {}, infos);
}
BENCHMARK(BM_Process)->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
