/*
 * Writes text files into the camera's data folder and formats the lines that go into them.
 * DebugLog owns one output stream: Open gives it a file, Write appends to that file, and Close or
 * the next Open ends it. The other functions keep no state. They turn a time, gyro samples or a
 * frame's record into strings, which the caller passes to Open or Write.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/debug_log.h"

#include <algorithm>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/file_path.h"
#include "base/log.h"
#include "platform/camera_data_dir.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {

bool DebugLog::Open(const std::string& path, const std::string& time) {
  const std::string full_path = base::JoinPath(
      platform::CameraDataDir(), absl::StrCat(path, "_", time, ".txt"));
  // A stream that still has a file cannot open another. Closing also writes out what is buffered.
  Close();
  // Drops error flags left by an earlier file.
  file_.clear();
  // Empties a file that already has this name. After a failure no file is open, so each Write logs
  // an error until an Open succeeds.
  file_.open(full_path);
  if (file_.is_open()) return true;
  LOG(ERROR) << "opening file failed: " << full_path;
  return false;
}

void DebugLog::Close() {
  if (file_.is_open()) file_.close();
}

void DebugLog::Write(const std::string& text) {
  if (file_.is_open()) {
    file_ << text;
  } else {
    LOG(ERROR) << name_ << " file is not open.";
  }
}

std::string DebugLogTime() {
  // Both the clock fields and the fraction come from this one reading, so they cannot straddle a
  // change of second. The fraction is below one second and fits six digits.
  const absl::TimeZone::CivilInfo now = absl::LocalTimeZone().At(absl::Now());
  return absl::StrFormat("%02d%02d%02d_%06d", now.cs.hour(), now.cs.minute(),
                         now.cs.second(),
                         absl::ToInt64Microseconds(now.subsecond));
}

std::string GyroLogLine(const RawGyroSample& sample, int64_t frame_id) {
  // Division turns nanoseconds into microseconds and cuts towards zero: 1999 becomes 1, and -999
  // becomes 0.
  return absl::StrFormat("%d %.6f %.6f %.6f %d %d\n", sample.timestamp / 1000,
                         sample.azimuth, sample.pitch, sample.roll,
                         sample.arrival_timestamp / 1000, frame_id);
}

std::string GyroLogLines(const GyroMetadata& metadata, int64_t frame_id) {
  const auto& timestamp = ReadOrZero(metadata.gyro_timestamp, frame_id);
  const auto& arrival = ReadOrZero(metadata.gyro_arrival_timestamp, frame_id);
  const auto& azimuth = ReadOrZero(metadata.gyro_azimuth, frame_id);
  const auto& pitch = ReadOrZero(metadata.gyro_pitch, frame_id);
  const auto& roll = ReadOrZero(metadata.gyro_roll, frame_id);
  // Caps the count at kMaxSamples, so a larger one in the metadata cannot drive the loop further.
  // A count of 0 gives an empty string.
  const uint32_t count =
      std::min(ReadOrZero(metadata.gyro_sample_count, frame_id),
               GyroMetadata::kMaxSamples);
  std::string lines;
  for (uint32_t i = 0; i < count; ++i) {
    // The braces fill RawGyroSample by position, so the order here must match its declaration.
    lines += GyroLogLine(
        {timestamp[i], arrival[i], azimuth[i], pitch[i], roll[i]}, frame_id);
  }
  return lines;
}

std::string FrameLogLine(const eis::FrameMetadata& frame, int32_t lens_position,
                         int64_t frame_id) {
  // In whole nanoseconds, so an odd exposure time loses half of one. Both times get the same shift
  // and keep their distance.
  const int64_t half_exposure_ns = frame.exposure_time_ns / 2;
  return absl::StrFormat(
      "%d %d %d %d %d %.4f %d\n", frame.gyro_timestamp_ns + half_exposure_ns,
      frame.exposure_time_ns, lens_position, frame.readout_duration_ns,
      frame.lens_offset_timestamp_ns + half_exposure_ns, frame.zoom_ratio,
      frame_id);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
