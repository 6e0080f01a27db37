/*
 * Measures how long a whole search takes in a picture with faces of four sizes, and how long
 * single dense features take for one window. The features are read from text made up here.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/DenseFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// A frame with a few faces, in all sizes.
eim_ByteImage frame() {
  eim_ByteImage frame(640, 480);
  frame.fill(140);
  // The positions grow with the cells, from (60, 40) to (480, 320).
  for (const int32 cell : {2, 4, 8, 16}) {
    drawTestFace(frame, 30 * cell, 20 * cell, cell);
  }
  return frame;
}

void BM_Process(benchmark::State& state) {
  vbf_initLib();
  const eim_ByteImage image = frame();
  const vbf_ScanDetector detector = faceDetector();
  ets_Float3DVecArr windows;
  ebs_FloatArr activities;
  // The arrays are reused, as each call empties them first.
  for (auto _ : state) detector.process(image, windows, activities);
}
BENCHMARK(BM_Process)->Unit(benchmark::kMillisecond);

// At one window of 24 x 24 pixels.
template <typename Feature>
void BM_Activity(benchmark::State& state) {
  vbf_initLib();
  std::string words = "0";
  // The first word is written above, so this adds 913 to make the 21 * 26 + 23 * 16 = 914 that the
  // text announces.
  for (int32 i = 1; i < 21 * 26 + 23 * 16; ++i) words += ", 1431655765";
  const auto feature = readFrom<Feature>(
      std::string(Feature::staticClassId().name) +
      " 1.00 patch width = 24 patch height = 24 data arr = ebs_IntArr size = " +
      std::to_string(21 * 26 + 23 * 16) + " ( " + words +
      " ) activity factor = 1");
  // The other 16 columns are zero.
  const uint32 columns[24] = {1, 2, 3, 4, 5, 6, 7, 8};
  // Keeps the compiler from dropping a call whose result is unused.
  for (auto _ : state) benchmark::DoNotOptimize(feature.activity(columns));
}
BENCHMARK_TEMPLATE(BM_Activity, vbf_L04Dns2x4Ftr);
BENCHMARK_TEMPLATE(BM_Activity, vbf_L06Dns4x4Ftr);

}  // namespace

FACE_NAMESPACE_END
