#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_TEST_HOST_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_TEST_HOST_H_

#include <cstdint>
#include <string>

#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {

// A camera host that sends a low-light video through the node:
//
//   LlvTestHost host(1920, 1080);
//   for (int t = 0; t < 12; ++t) {
//     host.Process(t, clip.NoisyFrame(t));
//     Show(host.output());
//   }
//
// The light stays the same, and the whole sensor is seen.
class LlvTestHost {
 public:
  // Tuning that neither sharpens nor blurs.
  static const char kPlainTuning[];

  LlvTestHost(int32_t width, int32_t height, std::string tuning = kPlainTuning);

  // Some count only before the first frame.
  void SetProperty(const char* name, int32_t value);

  void Process(int64_t frame_id, const llv::TestClip::Luma& luma);

  // Of the last call. The chroma has a pattern.
  const common::Frame420& input() const { return input_; }
  const common::Frame420& output() const { return output_; }

  double runtime_ms() const { return runtime_ms_; }  // Of the node.

  int64_t start_ns = 0;  // When frame 0 was taken.
  int64_t frame_duration_ns = 33300000;
  double noise_offset = 0.09676;  // Of the sensor; this is a noise of 1024.
  bool sends_metadata = true;

 private:
  void SendMetadata(int64_t frame_id);

  const std::string tuning_;
  HostFrame input_frame_;
  HostFrame output_frame_;
  common::Frame420 input_;  // Views.
  common::Frame420 output_;
  TestHost host_;
  bool started_ = false;
  double runtime_ms_ = 0.0;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_TEST_HOST_H_
