#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_LOGS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_LOGS_H_

#include <cstdint>

#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/quillrun/lib_quillnode/debug_log.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// The text files in which the warping node records a video: the gyro samples,
// faces and timing of each frame. They lie in the folder "warping" of the
// camera's data, which must exist.
class WarpingLogs {
 public:
  // Without the folder, every write logs an error.
  void Open();
  void Close();

  void WriteGyro(const WarpingMetadata& metadata, int64_t frame_id);
  void WriteFaces(const lib_face::FaceInfo& faces);
  void WriteFrame(const WarpingMetadata& metadata,
                  const eis::FrameMetadata& params, int64_t frame_id);

 private:
  DebugLog gyro_{"Gyro log"};
  DebugLog faces_{"Face info log"};
  DebugLog frames_{"Frame metadata log"};
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_LOGS_H_
