/*
 * Writes text logs of gyro samples, lens shift samples and frame times while a video stream runs.
 * FollowVideoStream opens and closes the three files together, and Write adds to them in between
 * and does nothing outside. A frame without usable metadata gets warnings instead of samples, but
 * still a line in the frame log.
 */
#include "wireless/android/camera/quillrun/lib_eis_node/eis_debug_logs.h"

#include <algorithm>
#include <cmath>

#include "absl/strings/str_format.h"
#include "base/log.h"
#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

std::string OisLines(const EisMetadata& metadata, int64_t frame_id) {
  const auto& timestamp = ReadOrZero(metadata.ois_timestamp, frame_id);
  const auto& x = ReadOrZero(metadata.ois_x_readout, frame_id);
  const auto& y = ReadOrZero(metadata.ois_y_readout, frame_id);
  std::string lines;
  // The count comes from the host, so it is limited to what the sample arrays are meant to hold.
  const uint32_t count =
      std::min(ReadOrZero(metadata.ois_sample_count, frame_id),
               EisMetadata::kMaxSamples);
  for (uint32_t i = 0; i < count; ++i) {
    // Without their fractions. Adding 0 makes -0 a 0.
    absl::StrAppendFormat(&lines, "%d %.0f %.0f %d\n", frame_id,
                          std::trunc(x[i]) + 0.0f, std::trunc(y[i]) + 0.0f,
                          timestamp[i]);
  }
  return lines;
}

}  // namespace

void EisDebugLogs::FollowVideoStream(uint8_t video_stream_on) {
  // Only changes matter: a repeated 1 keeps the files open, and values other than 0 and 1 do
  // nothing.
  if (video_stream_on == 1 && !started_) {
    // Taken once, so that the three files of a video share the same time.
    const std::string time = DebugLogTime();
    gyro_log_.Open("eis/gyro_log", time);
    ois_log_.Open("eis/ois_log", time);
    frame_log_.Open("eis/frame_timestamps", time);
    started_ = true;
  } else if (video_stream_on == 0 && started_) {
    gyro_log_.Close();
    ois_log_.Close();
    frame_log_.Close();
    started_ = false;
  }
}

void EisDebugLogs::Write(const EisMetadata& metadata, int64_t frame_id,
                         const std::optional<eis::FrameMetadata>& frame) {
  if (!started_) return;
  if (frame.has_value()) {
    gyro_log_.Write(GyroLogLines(metadata, frame_id));
    ois_log_.Write(OisLines(metadata, frame_id));
    last_frame_line_ = FrameLogLine(
        *frame, ReadLatest(metadata.lens_vcm_position, frame_id), frame_id);
  } else {
    LOG(WARNING) << "Gyro log is skipped for frame " << frame_id;
    LOG(WARNING) << "OIS log is skipped for frame " << frame_id;
  }
  // Outside the branches, so that this log has one line per call while the stream is on.
  frame_log_.Write(last_frame_line_);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
