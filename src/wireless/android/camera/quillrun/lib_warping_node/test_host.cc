/*
 * Drives a warping node as a camera host would, through exported functions instead of the class's
 * methods. A test sets properties and the frame size, sends tags or binds a picture for a frame
 * id, calls Process with that id and then reads the results back under it. Typed public methods
 * add a type code and hand over to shared helpers, which turn tag names into ids and vectors into
 * pointers with counts. The node is owned from construction to destruction.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/test_host.h"

#include <limits>
#include <string>

#include "wireless/android/camera/common/android_types_utility.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

Node* CreateNode() {
  // Without a use of the class, the linker drops the file that registers it.
  static const WarpingNode linked;
  // Each call makes a separate node; the static one above is never handed out.
  return QuillNodeCreate(kWarpingNode);
}

template <typename T>
std::vector<T> Get(Node* node, std::string_view tag, int32_t type_code,
                   int64_t frame_id) {
  // Nobody tells the host how many values it gets.
  constexpr T kMissing = std::numeric_limits<T>::lowest();
  // The id is also the index into the tag table, whose count gives the most values the tag can
  // hold.
  const uint32_t tag_id = TagId(tag);
  std::vector<T> values(kMetadataTags[tag_id].count, kMissing);
  // The buffer starts full of the marker, so what the node leaves unwritten can be cut from the
  // end: 2 values written to a tag with room for 4 leave 2. If nothing is written, the result is
  // empty.
  ReceiveDataFromQuillNode(node, tag_id, type_code, values.size(), 0, frame_id,
                           values.data());
  while (!values.empty() && values.back() == kMissing) values.pop_back();
  return values;
}

template <typename T>
bool Send(Node* node, std::string_view tag, int32_t type_code, int64_t frame_id,
          const std::vector<T>& values) {
  // An empty vector may have a null data pointer, so a count of 0 goes out with the address of a
  // real element.
  const T nothing = {};
  return SendDataToQuillNode(node, TagId(tag), type_code, values.size(), 0,
                             frame_id,
                             values.empty() ? &nothing : values.data());
}

}  // namespace

TestHost::TestHost() : TestHost(CreateNode()) {}
TestHost::TestHost(Node* node) : node_(node) {}
// The destructor's body runs before the members go, so the pixels still exist while the node is
// destroyed.
TestHost::~TestHost() { QuillNodeDestroy(node_); }

bool TestHost::SetProperty(std::string_view name, uint8_t value) {
  return SetProperty(name, common::kUint8Code, &value);
}

bool TestHost::SetProperty(std::string_view name, int32_t value) {
  return SetProperty(name, common::kInt32Code, &value);
}

bool TestHost::SetProperty(std::string_view name, uint32_t value) {
  return SetProperty(name, common::kUint32Code, &value);
}

bool TestHost::SetProperty(std::string_view name, int32_t type_code,
                           const void* value) {
  // "debug" becomes "persist.camera.warping.debug". The value must have the type that the code
  // names, because the pointer no longer tells.
  const std::string full_name = "persist.camera.warping." + std::string(name);
  return QuillNodeSetProperty(node_, full_name.c_str(), type_code, 1, 0, value);
}

void TestHost::SetFrameSize(int32_t width, int32_t height) {
  constexpr std::string_view kPort = "frame_in";
  const FrameDimension size = {{kPort.data(), kPort.size()}, width, height};
  QuillNodeHALSetupFrameDimension(node_, &size, 1);
}

bool TestHost::SendInts(std::string_view tag, int64_t frame_id,
                        const std::vector<int64_t>& values) {
  return Send(node_, tag, common::kInt64Code, frame_id, values);
}

bool TestHost::SendFloats(std::string_view tag, int64_t frame_id,
                          const std::vector<float>& values) {
  return Send(node_, tag, common::kFloatCode, frame_id, values);
}

void TestHost::BindFrame(int64_t frame_id, uint32_t width, uint32_t height) {
  // Picture and descriptor are members, so the pointers given to the node outlast this call, but
  // the next BindFrame rewrites both. Stride equals width and scanline equals height, so the one
  // plane has no padding: 640 by 360 takes 230400 bytes.
  pixels_.assign(width * height, 128);
  frame_ = {};
  frame_.num_planes = 1;
  frame_.width[0] = frame_.stride[0] = width;
  frame_.height[0] = frame_.scanline[0] = height;
  frame_.base_ptr[0] = pixels_.data();
  QuillNodeBindFrame(node_, "frame_in", frame_id, &frame_);
}

void TestHost::Process(int64_t frame_id) {
  QuillNodeHALCallProcessFrame(node_, frame_id);
}

std::vector<int64_t> TestHost::GetInts(std::string_view tag, int64_t frame_id) {
  return Get<int64_t>(node_, tag, common::kInt64Code, frame_id);
}

std::vector<float> TestHost::GetFloats(std::string_view tag, int64_t frame_id) {
  return Get<float>(node_, tag, common::kFloatCode, frame_id);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
