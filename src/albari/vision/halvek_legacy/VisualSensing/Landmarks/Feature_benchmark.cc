/*
 * Measures how fast integral images are built and how fast features of different kinds test
 * windows. The feature benchmarks share scanWindows, which slides a patch over one noisy image and
 * reports windows, not images, as items. The library is set up before a feature is made.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"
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
void scanWindows(benchmark::State& state, const vlf_Feature& featureA) {
  // Flat windows would take no time.
  eim_ByteImage image(160, 120);
  uint32 noise = 1;
  for (uint8& pixel : image) {
    noise = noise * 1664525 + 1013904223;
    // The upper byte is taken because the low bits of such a generator repeat after a short
    // period.
    pixel = static_cast<uint8>(noise >> 24);
  }
  vlf_IntegralImages integral;
  integral.build(image);
  int64 windows = 0;
  for (auto _ : state) {
    // A new patch for each pass starts the scan at the top left again; moveTo ends it when no row
    // is left.
    vlf_Patch patch(featureA.patchWidth(), featureA.patchHeight());
    if (!patch.setImage(image, integral)) break;
    for (int32 y = 0; patch.moveTo(0, y); ++y) {
      do {
        // Keeps the compiler from dropping a test whose result nobody reads.
        benchmark::DoNotOptimize(featureA.test(patch));
        ++windows;
      } while (patch.stepRight());
    }
  }
  state.SetItemsProcessed(windows);
}

void BM_Quad(benchmark::State& state) {
  vlf_initLib();
  scanWindows(state, quadFeature(52275));
}
BENCHMARK(BM_Quad);

void BM_Rect(benchmark::State& state) {
  vlf_initLib();
  scanWindows(state, rectFeature(6));
}
BENCHMARK(BM_Rect);

void BM_Wave(benchmark::State& state) {
  vlf_initLib();
  scanWindows(state, waveFeature(4, 30));
}
BENCHMARK(BM_Wave);

}  // namespace

FACE_NAMESPACE_END
