#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_IntegralImages(benchmark::State& state) {
  const eim_ByteImage image = ground(640, 480);
  vlf_IntegralImages integral;
  for (auto _ : state) integral.build(image);
  state.SetItemsProcessed(state.iterations() * image.pixelCount());
}
BENCHMARK(BM_IntegralImages);

// All windows of an image, with a feature of one element.
void BM_Windows(benchmark::State& state) {
  vlf_initLib();
  eim_ByteImage image = ground(160, 120);
  drawMark(image, 70, 50);
  vlf_IntegralImages integral;
  integral.build(image);
  const vlf_CompactQuadFeature feature = markFeature();
  int64 windows = 0;
  for (auto _ : state) {
    vlf_Patch patch(16, 16);
    if (!patch.setImage(image, integral)) break;
    for (int32 y = 0; patch.moveTo(0, y); ++y) {
      do {
        benchmark::DoNotOptimize(feature.test(patch));
        ++windows;
      } while (patch.stepRight());
    }
  }
  state.SetItemsProcessed(windows);
}
BENCHMARK(BM_Windows);

}  // namespace

FACE_NAMESPACE_END
