/*
 * Times the search of one 640 x 480 frame with four drawn faces. Frame, detector and result array
 * are made before the loop, so that only process() is timed, with buffers it may reuse from call
 * to call.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// A frame with a few faces, in all sizes.
void BM_Process(benchmark::State& state) {
  vcf_initLib();
  eim_ByteImage frame(640, 480);
  frame.fill(140);
  for (const int32 cell : {2, 4, 8, 16}) {
    drawTestFace(frame, 30 * cell, 20 * cell, cell);
  }
  const eim_SegmLCByteImage image = colorImage(frame);
  const vcf_PrecisionDetector detector = faceDetector();
  vde_DetInfoArr infos;
  for (auto _ : state) detector.process(image, {}, infos);
}
BENCHMARK(BM_Process)->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
