/*
 * Writes three text logs that are opened and closed together, with the gyro log standing for the
 * whole set when Open checks whether logging is under way.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/warping_logs.h"

#include <string>

#include "base/log.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {

void WarpingLogs::Open() {
  if (gyro_.is_open()) {
    LOG(ERROR) << "Logging already started.";
    return;
  }
  // Taken once, so that the files of one video share the same time.
  const std::string time = DebugLogTime();
  if (gyro_.Open("warping/gyro_log", time) &&
      faces_.Open("warping/faceinfo_log", time)) {
    frames_.Open("warping/frame_timestamps", time);
  }
}

void WarpingLogs::Close() {
  gyro_.Close();
  faces_.Close();
  frames_.Close();
}

void WarpingLogs::WriteGyro(const WarpingMetadata& metadata, int64_t frame_id) {
  gyro_.Write(GyroLogLines(metadata, frame_id));
}

void WarpingLogs::WriteFaces(const lib_face::FaceInfo& faces) {
  faces_.Write(lib_face::FormatFaceInfoLine(faces));
}

void WarpingLogs::WriteFrame(const WarpingMetadata& metadata,
                             const eis::FrameMetadata& params,
                             int64_t frame_id) {
  // A lens position that the host did not send is written as 0.
  frames_.Write(FrameLogLine(
      params, ReadOrZero(metadata.lens_vcm_position, frame_id), frame_id));
}

}  // namespace quillrun
}  // namespace wireless_android_camera
