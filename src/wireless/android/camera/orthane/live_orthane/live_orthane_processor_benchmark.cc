/*
 * Measures one Process call on a 4000 by 3000 frame with no, one and three faces; setup stays
 * outside the timed loop.
 */
#include "benchmark/benchmark.h"
#include "wireless/android/camera/orthane/live_orthane/live_orthane_processor.h"
#include "wireless/android/camera/orthane/live_orthane/use_case_profiles.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

void BM_Process(benchmark::State& state) {
  Vec2i size;
  size.set_x(4000);
  size.set_y(3000);
  CameraInfo camera;
  camera.set_field_of_view(90);
  *camera.mutable_sensor_rect()->mutable_size() = size;
  *camera.mutable_image_size() = size;
  FrameRequest request;
  *request.mutable_crop_rect()->mutable_size() = size;
  lib_face::FaceInfo faces;
  for (int i = 0; i < state.range(0); ++i) {
    // Left edges at 0.75, 0.45 and 0.15: faces 0.1 wide never overlap.
    const float x = 0.75f - 0.3f * i;
    faces.face_boxes.push_back({x, x + 0.1f, 0.4f, 0.56f});
  }
  const auto processor = LiveOrthaneProcessor::Create(
      camera, *GetUseCaseOptions(kFrontPhotoPreview));
  processor->SetFrameRequest(request);
  processor->SetFaceInfo(faces);
  // The request stays the same, so the target mesh is built in the first round only. Without
  // faces, just the early return is timed.
  for (auto _ : state) {
    if (!processor->Process().ok()) state.SkipWithError("No mesh.");
  }
}
BENCHMARK(BM_Process)
    ->ArgName("faces")
    ->Arg(0)
    ->Arg(1)
    ->Arg(3)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
