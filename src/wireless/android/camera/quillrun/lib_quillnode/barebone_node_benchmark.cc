/*
 * Measures how long BareboneNode takes to pass on a 3840 x 2160 frame, next to a plain memcpy of
 * as many bytes. The gap between the two is what the node's checks, events and binding cost.
 */
#include <cstdint>
#include <cstring>
#include <vector>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/quillrun/lib_quillnode/barebone_node.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr uint32_t kWidth = 3840;
constexpr uint32_t kHeight = 2160;
// 8294400 bytes of luma and half as many of chroma, 12441600 in all.
constexpr size_t kFrameSize = kWidth * kHeight * 3 / 2;

common::QuillFrame MakeRecord(uint8_t* pixels) {
  common::QuillFrame frame;
  frame.num_planes = 2;
  for (uint32_t i = 0; i < 2; ++i) {
    frame.width[i] = kWidth >> i;
    frame.height[i] = frame.scanline[i] = kHeight >> i;
    frame.stride[i] = kWidth;
    // Chroma follows the luma directly, at byte 8294400.
    frame.base_ptr[i] = pixels + i * kWidth * kHeight;
  }
  return frame;
}

void BM_PassThrough(benchmark::State& state) {
  // Has to be there before the node, whose constructor calls aion::Init().
  const aion::Standin ion;
  std::vector<uint8_t> from(kFrameSize, 1), to(kFrameSize);
  common::QuillFrame input = MakeRecord(from.data());
  common::QuillFrame output = MakeRecord(to.data());
  BareboneNode node;
  int64_t frame_id = 0;
  for (auto _ : state) {
    node.HALBindFrame("frame_in", frame_id, &input);
    node.HALBindFrame("frame_out", frame_id, &output);
    node.HALCallProcessFrame(frame_id++);
  }
  // The input is all ones and the output starts as zeros, so a copy that never happened shows.
  if (from != to) state.SkipWithError("The frame was not copied.");
}
BENCHMARK(BM_PassThrough);

// What the above can reach at best.
void BM_Memcpy(benchmark::State& state) {
  std::vector<uint8_t> from(kFrameSize, 1), to(kFrameSize);
  for (auto _ : state) {
    std::memcpy(to.data(), from.data(), kFrameSize);
    // Makes the compiler treat the copied bytes as used, or it might drop the memcpy.
    benchmark::ClobberMemory();
  }
}
BENCHMARK(BM_Memcpy);

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
