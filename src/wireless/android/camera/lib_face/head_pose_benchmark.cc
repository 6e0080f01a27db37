/*
 * Times EstimateHeadPose with default options on one fixed set of landmarks, with the start pose
 * worked out once before the loop.
 */
#include "benchmark/benchmark.h"
#include "wireless/android/camera/lib_face/head_pose.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

// The nine landmarks that stabilisation follows, five iterations.
void BM_EstimateHeadPose(benchmark::State& state) {
  const LandmarksById landmarks = {
      {221, {0.45f, 0.40f, 1}}, {227, {0.55f, 0.40f, 1}},
      {223, {0.39f, 0.40f, 1}}, {225, {0.61f, 0.40f, 1}},
      {0, {0.42f, 0.40f, 1}},   {1, {0.58f, 0.40f, 1}},
      {9, {0.51f, 0.54f, 1}},   {43, {0.55f, 0.56f, 1}},
      {44, {0.46f, 0.56f, 1}}};
  HeadPose start;
  (void)InitializeHeadScaleAndTranslation(landmarks, 1920, 1080, &start).ok();
  // The last pose and the start pose are the same in each iteration, so no run profits from the
  // result of the one before.
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        EstimateHeadPose(landmarks, start, start, HeadPoseOptions()));
  }
}
BENCHMARK(BM_EstimateHeadPose);

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
