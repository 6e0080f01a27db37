/*
 * Drives an LlvNode through the QuillNode functions, from creation by the factory to destruction,
 * as a camera host would. The constructor creates the node and sets its tuning; the first call of
 * Process() announces the frame size, so other properties have to be set before that. Each call
 * then writes the picture, sends its metadata, binds both frames and times the node. The two
 * frames are reused for every id, so a result has to be looked at before the next call.
 */
#include "wireless/android/camera/quillrun/lib_llv_node/test_host.h"

#include <chrono>
#include <initializer_list>
#include <utility>

#include "base/check.h"
#include "wireless/android/camera/common/android_types_utility.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_node.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// These overloads pick the type code from the argument's type and ignore its value. A new element
// type needs its own overload: a bool, for instance, would be promoted to int and go out as
// kInt32Code.
constexpr common::ElementTypeCode CodeOf(int32_t) { return common::kInt32Code; }
constexpr common::ElementTypeCode CodeOf(uint32_t) {
  return common::kUint32Code;
}
constexpr common::ElementTypeCode CodeOf(int64_t) { return common::kInt64Code; }
constexpr common::ElementTypeCode CodeOf(float) { return common::kFloatCode; }
constexpr common::ElementTypeCode CodeOf(double) { return common::kDoubleCode; }

}  // namespace

const char LlvTestHost::kPlainTuning[] =
    R"({"denoise": {"contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
                    "contrast_boost_scale": [1, 1, 1]}})";

// Describes its own pixels in a record that the node can bind: a luma plane and a chroma plane of
// half the width and height. Both sizes should be even, since the chroma halves are rounded down.
LlvTestHost::HostFrame::HostFrame(int32_t width, int32_t height)
    : pixels{{width, height}, {width / 2, height / 2}} {
  record.num_planes = 2;
  for (int i = 0; i < 2; ++i) {
    record.width[i] = width >> i;
    record.height[i] = record.scanline[i] = height >> i;
    // The stride is the same for both planes, because a chroma pixel takes two bytes: 1920 x 1080
    // has 960 chroma pixels per row, again 1920 bytes.
    record.stride[i] = width;
  }
  // The record only points at the pixels, so this object has to outlive its use by the node.
  record.base_ptr[0] = pixels.y.data;
  record.base_ptr[1] = pixels.uv.data;
}

LlvTestHost::LlvTestHost(int32_t width, int32_t height, std::string tuning)
    : tuning_(std::move(tuning)),
      node_(QuillNodeCreate(kLlvNode)),
      input_(width, height),
      output_(width, height) {
  // Fails if the factory returns null or a node of another class.
  CHECK(dynamic_cast<LlvNode*>(node_) != nullptr);
  const common::StringView text = {tuning_.data(), tuning_.size()};
  CHECK(QuillNodeSetProperty(node_, "tuning_data", common::kStringViewCode, 1,
                             0, &text));
}

// Runs before the members are destroyed, so the node goes before the tuning text and the frames it
// was given.
LlvTestHost::~LlvTestHost() { QuillNodeDestroy(node_); }

void LlvTestHost::SetProperty(const char* name, int32_t value) {
  CHECK(QuillNodeSetProperty(node_, name, common::kInt32Code, 1, 0, &value));
}

// Callers name T themselves, as {0} alone would be deduced as int and sent with the wrong type
// code.
template <typename T>
void LlvTestHost::Send(const char* tag, int64_t frame_id,
                       std::initializer_list<T> values) {
  CHECK(SendDataToQuillNode(node_, TagId(tag), CodeOf(T()), values.size(), 0,
                            frame_id, values.begin()));
}

void LlvTestHost::Process(int64_t frame_id, const llv::TestClip::Luma& luma) {
  // Only the first call gets in here. Both ports are given the size of the picture, not the one
  // from the constructor.
  if (!std::exchange(started_, true)) {
    const FrameDimension dims[] = {{{"frame_in", 8}, luma.width, luma.height},
                                   {{"frame_out", 9}, luma.width, luma.height}};
    QuillNodeHALSetupFrameDimension(node_, dims, 2);
  }
  CHECK(luma.CopyTo(&input_.pixels.y));
  common::Plane<uint8_t, 2>& uv = input_.pixels.uv;
  for (int32_t y = 0; y < uv.height; ++y) {
    // Wraps at 256 and depends on the id, so chroma left over from another frame is not mistaken
    // for this one's.
    for (int32_t x = 0; x < 2 * uv.width; ++x) uv.Row(y)[x] = frame_id + x * y;
  }
  // An output that the node never wrote stays black instead of showing the previous result.
  output_.pixels.y.Fill(0);
  output_.pixels.uv.Fill(0);

  Send<uint32_t>("camera_id", frame_id, {0});
  Send<double>("noise_param", frame_id, {0, 0, 0, noise_offset});
  Send<int32_t>("active_sensor_array_size", frame_id, {4032, 3024});
  Send<int32_t>("sensor_crop_info", frame_id, {0, 0, 4032, 3024});
  Send<float>("lux_index", frame_id, {300});
  Send<float>("total_gain", frame_id, {1});
  Send<float>("digital_gain", frame_id, {1});
  // Frame 0 is taken at time 0 and the others follow at even steps, in line with the duration sent
  // next.
  Send<int64_t>("sof_hal_timestamp", frame_id, {frame_id * frame_duration_ns});
  Send<int64_t>("sensor_frame_duration", frame_id, {frame_duration_ns});
  CHECK(QuillNodeBindFrame(node_, "frame_in", frame_id, &input_.record));
  CHECK(QuillNodeBindFrame(node_, "frame_out", frame_id, &output_.record));
  // The clock covers the node's work alone, without the preparation above.
  const auto start = std::chrono::steady_clock::now();
  QuillNodeHALCallProcessFrame(node_, frame_id);
  runtime_ms_ = std::chrono::duration<double, std::milli>(
                    std::chrono::steady_clock::now() - start)
                    .count();
}

}  // namespace quillrun
}  // namespace wireless_android_camera
