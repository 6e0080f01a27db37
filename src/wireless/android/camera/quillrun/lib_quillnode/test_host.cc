/*
 * Plays the host's side for tests by passing each call on to the library's exported functions. A
 * TestHost owns one node from construction to destruction. Tests set properties and sizes, send
 * metadata and bind frames, then call Process and read the results. Frames from BindGreyFrame live
 * in this object, others with the test.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"

namespace wireless_android_camera {
namespace quillrun {

// Chroma has half the rows at full stride: 4 x 4 pixels take 16 bytes of luma and 8 of chroma. The
// record points into `pixels`, which must therefore not be resized.
HostFrame::HostFrame(uint32_t width, uint32_t height, uint8_t value)
    : pixels(width * (height + height / 2), value) {
  record.num_planes = 2;
  for (uint32_t i = 0; i < 2; ++i) {
    record.width[i] = width >> i;
    record.height[i] = record.scanline[i] = height >> i;
    record.stride[i] = width;
    record.base_ptr[i] = pixels.data() + i * width * height;
  }
}

// The node's ownership passes to this object, and the destructor gives it back through
// QuillNodeDestroy.
TestHost::TestHost(std::unique_ptr<Node> node) : node_(node.release()) {}
TestHost::TestHost(QuillNodeType type) : node_(QuillNodeCreate(type)) {}
TestHost::~TestHost() { QuillNodeDestroy(node_); }

bool TestHost::SetProperty(const char* name, int32_t type_code,
                           const void* value) {
  return QuillNodeSetProperty(node_, name, type_code, 1, 0, value);
}

bool TestHost::GetProperty(const char* name, int32_t type_code, void* value) {
  return QuillNodeGetProperty(node_, name, type_code, 1, 0, value);
}

void TestHost::SetFrameSize(int32_t width, int32_t height,
                            std::initializer_list<std::string_view> ports) {
  std::vector<FrameDimension> sizes;
  for (const std::string_view port : ports) {
    // Passes each name with its length, as a string_view need not end in a zero. The names are not
    // copied here.
    sizes.push_back({{port.data(), port.size()}, width, height});
  }
  QuillNodeHALSetupFrameDimension(node_, sizes.data(), sizes.size());
}

bool TestHost::Send(std::string_view tag, int32_t type_code, uint32_t count,
                    int64_t frame_id, const void* values, uint32_t offset) {
  return SendDataToQuillNode(node_, TagId(tag), type_code, count, offset,
                             frame_id, values);
}

void TestHost::Receive(std::string_view tag, int32_t type_code, uint32_t count,
                       int64_t frame_id, void* values) {
  ReceiveDataFromQuillNode(node_, TagId(tag), type_code, count, 0, frame_id,
                           values);
}

bool TestHost::BindFrame(const char* port, int64_t frame_id, HostFrame* frame) {
  return QuillNodeBindFrame(node_, port, frame_id, &frame->record);
}

HostFrame& TestHost::BindGreyFrame(int64_t frame_id, uint32_t width,
                                   uint32_t height) {
  // Makes room before adding, so the frame bound last stays alive while the next is processed.
  // Binding a third frame destroys the first, and references to it end there; a deque keeps those
  // to the other one valid.
  if (grey_frames_.size() == 2) grey_frames_.pop_front();
  // The value fills chroma as well, where 128 means no colour.
  HostFrame& frame = grey_frames_.emplace_back(width, height, uint8_t{128});
  BindFrame("frame_in", frame_id, &frame);
  return frame;
}

common::QuillFrame TestHost::GetFrame(const char* port, int64_t frame_id) {
  common::QuillFrame frame;
  QuillNodeGetFrame(node_, port, frame_id, &frame);
  return frame;
}

void TestHost::Process(int64_t frame_id) {
  QuillNodeHALCallProcessFrame(node_, frame_id);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
