#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_TEST_HOST_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_TEST_HOST_H_

#include <cstdint>
#include <deque>
#include <initializer_list>
#include <limits>
#include <memory>
#include <string_view>
#include <vector>

#include "wireless/android/camera/common/android_types_utility.h"
#include "wireless/android/camera/common/quill_frame.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"

namespace wireless_android_camera {
namespace quillrun {

// A YUV 4:2:0 frame in memory of the host: luma and chroma without padding.
struct HostFrame {
  HostFrame(uint32_t width, uint32_t height, uint8_t value = 0);
  HostFrame(const HostFrame&) = delete;
  HostFrame& operator=(const HostFrame&) = delete;

  std::vector<uint8_t> pixels;
  common::QuillFrame record;
};

// A camera host with one node, for tests. It calls nothing but the functions
// that the library exports:
//
//   TestHost host(std::make_unique<WarpingNode>());
//   host.SetFrameSize(640, 360);
//   host.Send<int32_t>("camera_id", 0, {1});
//   host.Process(0);
//   EXPECT_THAT(host.Get<float>("realtime_grid_transform", 0), ...);
//
// The node converts values to the type of their tag, as for any host.
//
// Tests of a node link it as quillnode::test_host, which calls the units. Tests
// of the finished library link it as quillnode::finished_test_host.
class TestHost {
 public:
  explicit TestHost(std::unique_ptr<Node> node);
  // Has the library make the node.
  explicit TestHost(QuillNodeType type);
  TestHost(const TestHost&) = delete;
  TestHost& operator=(const TestHost&) = delete;
  ~TestHost();

  // False if the node refuses.
  template <typename T>
  bool SetProperty(const char* name, const T& value) {
    return SetProperty(name, common::TypeCodeOf<T>(), &value);
  }
  template <typename T>
  bool GetProperty(const char* name, T* value) {
    return GetProperty(name, common::TypeCodeOf<T>(), value);
  }

  void SetFrameSize(int32_t width, int32_t height,
                    std::initializer_list<std::string_view> ports = {
                        "frame_in"});

  template <typename T>
  bool Send(std::string_view tag, int64_t frame_id,
            const std::vector<T>& values) {
    const T nothing = {};
    return Send(tag, common::TypeCodeOf<T>(), values.size(), frame_id,
                values.empty() ? &nothing : values.data());
  }

  // Sends one of the tag's values.
  template <typename T>
  bool SendOne(std::string_view tag, int64_t frame_id, uint32_t offset,
               const T& value) {
    return Send(tag, common::TypeCodeOf<T>(), 1, frame_id, &value, offset);
  }

  // The host keeps its frame until the node has processed the next one.
  bool BindFrame(const char* port, int64_t frame_id, HostFrame* frame);
  // A grey picture at "frame_in", which this object keeps. Tests may draw on
  // it.
  HostFrame& BindGreyFrame(int64_t frame_id, uint32_t width, uint32_t height);

  void Process(int64_t frame_id);

  // The record of a frame; an empty one if the node has none.
  common::QuillFrame GetFrame(const char* port, int64_t frame_id);

  // All that the tag has; nothing if the frame has none.
  template <typename T>
  std::vector<T> Get(std::string_view tag, int64_t frame_id) {
    // Nobody tells the host how many values it gets.
    constexpr T kMissing = std::numeric_limits<T>::lowest();
    std::vector<T> values(kMetadataTags[TagId(tag)].count, kMissing);
    Receive(tag, common::TypeCodeOf<T>(), values.size(), frame_id,
            values.data());
    while (!values.empty() && values.back() == kMissing) values.pop_back();
    return values;
  }

 private:
  bool SetProperty(const char* name, int32_t type_code, const void* value);
  bool GetProperty(const char* name, int32_t type_code, void* value);
  bool Send(std::string_view tag, int32_t type_code, uint32_t count,
            int64_t frame_id, const void* values, uint32_t offset = 0);
  void Receive(std::string_view tag, int32_t type_code, uint32_t count,
               int64_t frame_id, void* values);

  Node* const node_;
  std::deque<HostFrame> grey_frames_;  // The last two.
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_TEST_HOST_H_
