/*
 * Times packing and unpacking of one grey image with the default quality, reusing the output
 * between rounds.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Jpv.h"

FACE_NAMESPACE_BEGIN

namespace {

// The crop that pre-cues hold.
eim_ByteImage makeFace() {
  eim_ByteImage image(200, 240);
  for (int32 y = 0; y < image.height(); ++y) {
    for (int32 x = 0; x < image.width(); ++x) {
      // The brightest value possible is 80 + 99 + 31 = 210, so no pixel wraps around.
      image.pixel(x, y) = static_cast<uint8>(80 + x / 2 + (x * y / 64) % 32);
    }
  }
  return image;
}

void BM_Encode(benchmark::State& state) {
  const eim_ByteImage image = makeFace();
  ebs_ByteArr data;
  for (auto _ : state) {
    vpi_jpvEncode(image, {}, data);
    benchmark::DoNotOptimize(data.data);
  }
}
BENCHMARK(BM_Encode);

void BM_Decode(benchmark::State& state) {
  ebs_ByteArr data;
  // Packing stays outside the loop, so that only decoding is timed.
  vpi_jpvEncode(makeFace(), {}, data);
  eim_ByteImage image;
  for (auto _ : state) {
    vpi_jpvDecode(data, {}, image);
    benchmark::DoNotOptimize(image.data);
  }
}
BENCHMARK(BM_Decode);

}  // namespace

FACE_NAMESPACE_END
