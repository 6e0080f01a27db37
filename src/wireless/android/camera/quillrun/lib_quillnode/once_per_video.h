#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_ONCE_PER_VIDEO_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_ONCE_PER_VIDEO_H_

#include <cstdint>

namespace wireless_android_camera {
namespace quillrun {

// Keeps what is true of many frames from filling the log:
//
//   OncePerVideo too_dark;
//   for each frame:
//     if (too_dark.Check(frame_id, lux < 1)) LOG(INFO) << "It is too dark.";
//
// Which frames are of one video, FrameIds knows.
class OncePerVideo {
 public:
  // Whether `holds` is true for the first time in the frame's video.
  bool Check(int64_t frame_id, bool holds);

 private:
  int64_t last_frame_id_ = 0;
  bool held_ = false;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_ONCE_PER_VIDEO_H_
