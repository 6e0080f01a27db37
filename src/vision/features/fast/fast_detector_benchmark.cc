/*
 * Times FastDetector against OpenCV's FAST on the same synthetic 1280 x 720 scene, both with
 * threshold 20 and no suppression of neighbours. Each benchmark draws the scene before its timed
 * loop and reports how many features it found, so that the times can be compared for like results.
 */
#include <cmath>
#include <cstdint>
#include <vector>

#include "benchmark/benchmark.h"
#include "opencv2/core.hpp"
#include "opencv2/features2d.hpp"
#include "vision/features/fast/fast_detector.h"
#include "vision/image/test_util.h"

namespace vision::features::fast {
namespace {

constexpr int kThreshold = 20;

// Soft shadows on tiles, with the noise of a camera.
void DrawScene(WImageBufferC<uint8_t, 1>* scene) {
  WImageBufferC<uint8_t, 1> noise(1280, 720);
  scene->Allocate(1280, 720);
  image::FillWithNoise(1, &noise);
  image::FillImage(
      [&](int x, int y) {
        // Stays within 8 bits: at least 100 - 60 = 40 and at most 100 + 60 + 60 + 7 = 227.
        return 100 + 60 * std::sin(x / 15.0) * std::cos(y / 11.0) +
               (x / 23 + y / 17) % 2 * 60 + noise.Row(y)[x] / 32;
      },
      scene);
}

void BM_Detect(benchmark::State& state) {
  WImageBufferC<uint8_t, 1> scene;
  DrawScene(&scene);
  FastDetector detector({kThreshold, 0, 0});
  std::vector<Feature> features;
  for (auto _ : state) detector.Detect(scene, &features);
  state.counters["features"] = features.size();
}
BENCHMARK(BM_Detect);

void BM_OpenCV(benchmark::State& state) {
  WImageBufferC<uint8_t, 1> scene;
  DrawScene(&scene);
  // Borrows the scene's pixels, so it needs their real row distance, and the scene must outlive
  // it.
  const cv::Mat image(720, 1280, CV_8UC1, scene.ImageData(), scene.WidthStep());
  cv::setNumThreads(1);
  std::vector<cv::KeyPoint> features;
  for (auto _ : state) cv::FAST(image, features, kThreshold, false);
  state.counters["features"] = features.size();
}
BENCHMARK(BM_OpenCV);

}  // namespace
}  // namespace vision::features::fast
