/*
 * Times fading around a rectangle in a 640 x 480 byte image, including the copy into the target.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ToneDownBckSpp.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_FadeAroundRectangle(benchmark::State& state) {
  eim_initLib();
  eim_ByteImage frame(640, 480);
  frame.fill(100);
  eim_ByteImage faded;
  const eim_ToneDownBckSpp suppressor;
  for (auto _ : state) {
    // Only the 229 x 169 pixels inside columns 205 to 435 and rows 155 to 325 keep their contrast;
    // the others are blended.
    suppressor.suppress(frame, ets_IntRect(200, 150, 440, 330), 5, faded);
    benchmark::DoNotOptimize(faded.data);
  }
}
BENCHMARK(BM_FadeAroundRectangle)->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
