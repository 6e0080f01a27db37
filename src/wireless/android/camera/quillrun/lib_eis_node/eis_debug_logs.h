#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_DEBUG_LOGS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_DEBUG_LOGS_H_

#include <cstdint>
#include <optional>
#include <string>

#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/quillrun/lib_eis_node/eis_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/debug_log.h"

namespace wireless_android_camera {
namespace quillrun {

// Notes down, in three files for each video, which samples the host sent and
// when it exposed the frames.
class EisDebugLogs {
 public:
  // Starts new files with the video stream and ends them with it.
  void FollowVideoStream(uint8_t video_stream_on);

  // Adds a frame to the files, if there are any. `frame` is what
  // GetFrameMetadata made of its metadata.
  void Write(const EisMetadata& metadata, int64_t frame_id,
             const std::optional<eis::FrameMetadata>& frame);

 private:
  // Also when a file could not be opened.
  bool started_ = false;
  DebugLog gyro_log_{"Gyro log"};
  DebugLog ois_log_{"OIS log"};
  DebugLog frame_log_{"Frame metadata log"};
  // Written again for frames without metadata, so that none is missing.
  std::string last_frame_line_ = "-1";
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_DEBUG_LOGS_H_
