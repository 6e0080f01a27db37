/*
 * Times the two costs of comparing bit images: a single Hamming distance, and the search for one
 * block through the whole relator.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_HammingDistanceOf1024Bits(benchmark::State& state) {
  uint32 a[32] = {1, 2, 3};
  uint32 b[32] = {4, 5, 6};
  for (auto _ : state) {
    // Makes the compiler assume that a may have changed, so it cannot compute the distance once
    // for all rounds.
    benchmark::DoNotOptimize(a);
    benchmark::DoNotOptimize(vfh_hammingDist1024(a, b));
  }
}
BENCHMARK(BM_HammingDistanceOf1024Bits);

// One block at 65 x 65 places.
void BM_BlockSearch(benchmark::State& state) {
  vfh_initLib();
  // Three blocks each way, the least that a grid of one block needs.
  eim_ByteImage image(96, 96);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    image.data[i] = static_cast<uint8>(i * i / 7);
  }
  vfh_BitImgCue cue;
  cue.binarize(image, 4);
  vfh_BitImgRigid32Relator relator;
  relator.xb = relator.yb = relator.cols = relator.rows = 1;
  for (auto _ : state) benchmark::DoNotOptimize(relator.sim(cue, cue));
}
BENCHMARK(BM_BlockSearch);

}  // namespace

FACE_NAMESPACE_END
