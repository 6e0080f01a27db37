#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_

#include <cstdint>

namespace wireless_android_camera {
namespace quillrun {

// What nodes expect of the host's frame ids: they go up one by one, from
// anywhere, and some frames may be left out. What follows no earlier frame
// begins anew.
struct FrameIds {
  // The host tells nodes of frames up to so far ahead of the present one, or
  // behind it. Steady slow motion needs a quarter of a second of 240 frames.
  static constexpr int64_t kMaxAhead = 240 / 4;
  static constexpr int64_t kMaxBehind = 10;
  // For how many frames nodes keep that. When the host leaves up to 50 out,
  // they still have what it told of the last one.
  static constexpr uint32_t kNumKept = 50 + 1 + kMaxAhead;

  // Whether both frames belong to one video, of which few are missing.
  static bool AreOfOneVideo(int64_t id, int64_t next_id);
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_
