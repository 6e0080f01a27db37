#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

namespace wireless_android_camera {
namespace quillrun {

bool FrameIds::AreOfOneVideo(int64_t id, int64_t next_id) {
  constexpr uint64_t kMaxStep = 5;
  // Steps back become large ones.
  return static_cast<uint64_t>(next_id) - static_cast<uint64_t>(id) <= kMaxStep;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
