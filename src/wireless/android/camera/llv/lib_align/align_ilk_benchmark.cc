/*
 * Times CalcAlignmentMap on noisy 1920 x 1080 frames, with one Halide thread and with eight.
 */
#include <HalideRuntime.h>
#include <benchmark/benchmark.h>

#include <memory>

#include "wireless/android/camera/llv/lib_align/align_ilk.h"
#include "wireless/android/camera/llv/lib_align/cpu_motion_search.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// Aligns a frame and builds the denoiser's pyramids, on some threads.
void BM_Align(benchmark::State& state) {
  halide_set_num_threads(state.range(0));
  const TestClip clip(TestClip::kPan, 1920, 1080);
  // The frames are made before the timed loop, so their cost is not measured. The loop alternates
  // between them, which makes the motion go to and fro.
  const TestClip::Luma frames[] = {clip.NoisyFrame(0), clip.NoisyFrame(1)};
  const AlignParam param = *AlignParam::ForDevice(k845Device);
  const auto align = AlignILK::Create(
      param, std::make_unique<CpuMotionSearch>(param, 1920, 1080), "");
  AlignmentMap map = align->CreateAlignmentMap(1920, 1080);
  int t = 0;
  for (auto _ : state) {
    if (!align->CalcAlignmentMap(frames[t++ % 2], &map)) {
      state.SkipWithError("refused");
    }
  }
}
// Wall-clock time is reported because the CPU time of the calling thread would leave out work done
// on other threads.
BENCHMARK(BM_Align)->ArgName("threads")->Arg(1)->Arg(8)->UseRealTime();

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
