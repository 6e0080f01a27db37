// What detectors and trackers do with each frame.

#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PyramidalImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// The library is set up first, because images need that before they can convert into one another.
template <typename Image>
Image makeFrame() {
  eim_initLib();
  Image frame;
  frame.size(640, 480);
  // Gives the pixels a value, so that the timed loops do not read memory that was never written.
  frame.fill(typename Image::value_type());
  return frame;
}

// Chosen by its return type when a benchmark asks for makeFrame<eim_SegmLCByteImage>(). It starts
// from a byte frame that is already sized and filled.
template <>
eim_SegmLCByteImage makeFrame() {
  eim_SegmLCByteImage frame(makeFrame<eim_ByteImage>());
  frame.log2SizeRatio(1, eim_UV_SAMPLE_FAST);
  return frame;
}

template <typename Image>
void BM_Rescale(benchmark::State& state) {
  const auto frame = makeFrame<Image>();
  // Outside the loop, so that a pass can reuse the memory of the one before.
  Image image;
  for (auto _ : state) {
    image.rescale(frame, static_cast<int32>(state.range(0)),
                  static_cast<int32>(state.range(1)));
    // Keeps the compiler from dropping work whose result nobody reads.
    benchmark::DoNotOptimize(image.data);
  }
}
// From 640 x 480, the first size shrinks both sides by 1.28 and the second by 10, so the
// proportions stay the same.
BENCHMARK_TEMPLATE(BM_Rescale, eim_ByteImage)->Args({500, 375})->Args({64, 48});
BENCHMARK_TEMPLATE(BM_Rescale, eim_FloatImage)->Args({500, 375});
BENCHMARK_TEMPLATE(BM_Rescale, eim_RGBByteImage)->Args({500, 375});

template <typename Image>
void BM_Warp(benchmark::State& state) {
  const auto frame = makeFrame<Image>();
  // The point {320, 240} is the middle of the 640 x 480 frame.
  const ets_Float2DAlt alt = ets_Float2DAlt().setRotation(0.2f, {320, 240});
  Image image;
  for (auto _ : state) {
    image.warp(frame, alt, 640, 480);
    benchmark::DoNotOptimize(image.data);
  }
}
BENCHMARK_TEMPLATE(BM_Warp, eim_ByteImage);
BENCHMARK_TEMPLATE(BM_Warp, eim_FloatImage);
BENCHMARK_TEMPLATE(BM_Warp, eim_RGBByteImage);

template <typename Image>
void BM_Pyramid(benchmark::State& state) {
  const auto frame = makeFrame<Image>();
  eim_PyramidalImage pyramid;
  // Set once before the loop, which asks for image(3) after each assignment.
  pyramid.depth(4);
  for (auto _ : state) {
    pyramid = frame;
    benchmark::DoNotOptimize(&pyramid.image(3));
  }
}
BENCHMARK_TEMPLATE(BM_Pyramid, eim_ByteImage);
BENCHMARK_TEMPLATE(BM_Pyramid, eim_RGBByteImage);
BENCHMARK_TEMPLATE(BM_Pyramid, eim_SegmLCByteImage);

void BM_ToRGB(benchmark::State& state) {
  const auto frame = makeFrame<eim_SegmLCByteImage>();
  eim_RGBByteImage image;
  for (auto _ : state) {
    // The assignment is the conversion, as the frame is of another class.
    image = frame;
    benchmark::DoNotOptimize(image.data);
  }
}
BENCHMARK(BM_ToRGB);

template <typename Image>
void BM_ThroughBitmap(benchmark::State& state) {
  const auto frame = makeFrame<Image>();
  egr_Bitmap bitmap;
  // Made once and in the size of the frame, so that its creation is not timed.
  bitmap.create(static_cast<egr_PixelType>(state.range(0)), 640, 480);
  Image image;
  for (auto _ : state) {
    // A pass goes out to the bitmap and back, so the time covers both directions.
    frame.convertTo(bitmap);
    image = bitmap;
    benchmark::DoNotOptimize(image.data);
  }
}
// The argument is the pixel type of the bitmap, which the benchmark reads as state.range(0).
BENCHMARK_TEMPLATE(BM_ThroughBitmap, eim_ByteImage)->Arg(egr_BYTE_GRAY);
BENCHMARK_TEMPLATE(BM_ThroughBitmap, eim_RGBByteImage)->Arg(egr_LONG_RGB);

}  // namespace

FACE_NAMESPACE_END
