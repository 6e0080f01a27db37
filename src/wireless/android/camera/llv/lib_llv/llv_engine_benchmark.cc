/*
 * Times Process() on 1920 x 1080 frames with one and with eight Halide threads, feeding two noisy
 * frames of a pan in turn to one engine.
 */
#include <HalideRuntime.h>
#include <benchmark/benchmark.h>

#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/llv/lib_llv/llv_engine.h"

namespace wireless_android_camera {
namespace llv {
namespace {

void BM_Process(benchmark::State& state) {
  // Threads that exist already would work on.
  halide_shutdown_thread_pool();
  halide_set_num_threads(state.range(0));
  const TestClip clip(TestClip::kPan, 1920, 1080);
  common::Frame420 frames[] = {{clip.NoisyFrame(0), {960, 540}},
                               {clip.NoisyFrame(1), {960, 540}}};
  common::Frame420 output{{1920, 1080}, {960, 540}};
  const auto engine = LlvEngine::Create(1920, 1080, "", k845Device);
  LlvEngine::FrameInfo info;
  info.capture.crop = {4032, 3024, 0, 0, 4032, 3024};
  for (auto _ : state) {
    engine->SetNoiseParam(0, {0, 0, 0, 0.09676});
    engine->SetFrameInfo(info);
    // The numbers 0, 1, 2 and so on keep SetFrameInfo() from requesting a restart, and their
    // parity picks the frame.
    engine->Process(frames[info.frame_number++ % 2], &output, nullptr);
  }
}
// Measures real time, because the work of pool threads does not show in the CPU time of the main
// thread.
BENCHMARK(BM_Process)
    ->ArgName("threads")
    ->Arg(1)
    ->Arg(8)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
