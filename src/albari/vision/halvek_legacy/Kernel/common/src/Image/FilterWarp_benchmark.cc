#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"

FACE_NAMESPACE_BEGIN

namespace {

// A face patch out of a camera frame: the whole frame, or a face of twice the
// patch's size, turned a little.
void BM_FilterWarp(benchmark::State& state) {
  const bool interpolate = state.range(0) != 0;
  const float scale = state.range(1) != 0 ? 1.f / 12 : 0.5f;
  eim_ByteImage frame(640, 480);
  for (int32 i = 0; i < frame.pixelCount(); ++i) {
    frame.data[i] = static_cast<uint8>(i * 7);
  }
  ets_Float2DMat mat;
  mat.setRotation(0.1f) *= scale;
  const ets_Float2DAlt alt(
      ets_Float2DVec(20, 20) - mat.mapVec(ets_Float2DVec(320, 240)), mat);
  eim_ByteImage patch;
  ebs_ByteArr buffer;
  for (auto _ : state) {
    eim_filterWarp(patch, frame, alt, 40, 40, buffer, 3, interpolate, false);
    benchmark::DoNotOptimize(patch.data);
  }
}
BENCHMARK(BM_FilterWarp)
    ->ArgNames({"interpolate", "wholeFrame"})
    ->ArgsProduct({{0, 1}, {0, 1}});

}  // namespace

FACE_NAMESPACE_END
