#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_SELFIE_VIDEO_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_SELFIE_VIDEO_H_

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {

// A video of the camera that films its user, for tests: 640 x 360 pixels, 33 ms
// from frame to frame. The phone only turns about the axis that moves the
// picture sideways.
class SelfieVideo {
 public:
  static constexpr int64_t kMillisecond = 1000000;
  static constexpr int kFirstFrame = 8;
  static constexpr int kTop = 16, kMiddle = 412, kBottom = 808;  // Points.

  // Angular velocity by time, in radians per second.
  using Rate = std::function<float(int64_t time_ms)>;

  // A warping node, which may take all the time it needs.
  explicit SelfieVideo(std::unique_ptr<Node> node);

  void SendGyro(int64_t frame_id, int num_samples, const Rate& rate);
  void SendExposure(int64_t frame_id);
  // What may stay the same for the whole video.
  void SendCamera(int64_t frame_id);
  std::vector<float> Process(int64_t frame_id);

  // All of it; the first one also sends samples.
  std::vector<float> Mesh(int64_t frame_id, const Rate& rate);
  std::vector<float> Mesh(int64_t frame_id);

  // 0.7 s after the first sample, the first frame begins.
  static int64_t StartMs(int64_t frame_id) {
    return 700 + 33 * (frame_id - kFirstFrame);
  }

  TestHost host_;
  // What the grey frames show.
  std::function<void(int64_t frame_id, HostFrame* frame)> draw_;

 private:
  int64_t gyro_time_ms_ = 0;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_SELFIE_VIDEO_H_
