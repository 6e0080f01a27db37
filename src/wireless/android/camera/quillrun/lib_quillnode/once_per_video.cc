#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

#include <utility>

namespace wireless_android_camera {
namespace quillrun {
namespace {

// A few frames may be missing.
constexpr uint64_t kMaxIdStep = 5;

}  // namespace

bool OncePerVideo::Check(int64_t frame_id, bool holds) {
  // Steps back become large ones.
  const uint64_t step =
      static_cast<uint64_t>(frame_id) -
      static_cast<uint64_t>(std::exchange(last_frame_id_, frame_id));
  if (step > kMaxIdStep) held_ = false;
  return holds && !std::exchange(held_, true);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
