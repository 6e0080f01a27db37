/*
 * Reduces a condition checked on every frame to one report per video.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

#include <utility>

#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

namespace wireless_android_camera {
namespace quillrun {

bool OncePerVideo::Check(int64_t frame_id, bool holds) {
  const int64_t last_id = std::exchange(last_frame_id_, frame_id);
  if (!FrameIds::AreOfOneVideo(last_id, frame_id)) held_ = false;
  // The exchange runs only if `holds` is true, so other frames leave `held_` alone.
  return holds && !std::exchange(held_, true);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
