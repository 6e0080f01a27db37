#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_TEST_HOST_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_TEST_HOST_H_

#include <cstdint>
#include <string_view>
#include <vector>

#include "wireless/android/camera/common/quill_frame.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"

namespace wireless_android_camera {
namespace quillrun {

// A camera host with one warping node, for tests. It calls nothing but the
// functions that the library exports:
//
//   TestHost host;
//   host.SetFrameSize(640, 360);
//   host.SendInts("camera_id", 0, {1});
//   host.Process(0);
//   EXPECT_THAT(host.GetFloats("realtime_grid_transform", 0), ...);
//
// Numbers are converted to the type of the tag.
class TestHost {
 public:
  TestHost();
  // Takes the node over.
  explicit TestHost(Node* node);
  TestHost(const TestHost&) = delete;
  TestHost& operator=(const TestHost&) = delete;
  ~TestHost();

  // Names lack "persist.camera.warping.".
  bool SetProperty(std::string_view name, uint8_t value);
  bool SetProperty(std::string_view name, int32_t value);
  bool SetProperty(std::string_view name, uint32_t value);

  void SetFrameSize(int32_t width, int32_t height);

  bool SendInts(std::string_view tag, int64_t frame_id,
                const std::vector<int64_t>& values);
  bool SendFloats(std::string_view tag, int64_t frame_id,
                  const std::vector<float>& values);
  // A grey picture.
  void BindFrame(int64_t frame_id, uint32_t width, uint32_t height);

  void Process(int64_t frame_id);

  // All that the tag has; nothing if the frame has none.
  std::vector<int64_t> GetInts(std::string_view tag, int64_t frame_id);
  std::vector<float> GetFloats(std::string_view tag, int64_t frame_id);

 private:
  bool SetProperty(std::string_view name, int32_t type_code, const void* value);

  Node* const node_;
  std::vector<uint8_t> pixels_;
  common::QuillFrame frame_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_TEST_HOST_H_
