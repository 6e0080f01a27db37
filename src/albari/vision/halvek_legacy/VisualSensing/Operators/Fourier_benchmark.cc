/*
 * Times vop_Fourier32ImgVecMap on one fixed patch, with the map and the patch made outside the
 * loop.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Fourier32ImgVecMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_Fourier32(benchmark::State& state) {
  vop_initLib();
  eim_ByteImage patch(32, 32);
  for (int32 i = 0; i < patch.pixelCount(); ++i) {
    patch.data[i] = static_cast<uint8>(i * i / 97);
  }
  vop_Fourier32ImgVecMap map;
  // The default of 0 leaves the ring empty, so there would be no magnitudes to gather.
  map.fMax = 1;
  for (auto _ : state) benchmark::DoNotOptimize(map(patch));
}
BENCHMARK(BM_Fourier32);

}  // namespace

FACE_NAMESPACE_END
