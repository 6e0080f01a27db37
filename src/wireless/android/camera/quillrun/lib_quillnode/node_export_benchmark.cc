/*
 * Measures what one SendDataToQuillNode call costs for an array of 20 floats, from the C function
 * down to a minimal node that takes a single tag.
 */
#include <cstdint>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr uint32_t kGyroTag = TagId("gyro_roll");

class GyroNode : public Node {
 public:
  GyroNode() : gyro_(60) { RegisterMetadata(kGyroTag, &gyro_); }
  void HALCallProcessFrame(int64_t) override {}

 private:
  common::DataSeries<float[20]> gyro_;
};

// The host sends several such arrays with every frame.
void BM_SendData(benchmark::State& state) {
  GyroNode node;
  const float samples[20] = {};
  int64_t frame_id = 0;
  for (auto _ : state) {
    // The id goes up with each call, so every send is for a new frame.
    SendDataToQuillNode(&node, kGyroTag, common::kFloatCode, 20, 0, frame_id++,
                        samples);
  }
}
BENCHMARK(BM_SendData);

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
