#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_DEBUG_LOG_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_DEBUG_LOG_H_

#include <cstdint>
#include <fstream>
#include <string>

#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/quillrun/lib_quillnode/gyro_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// One of the text files in which a node notes what it saw during a video, to be
// analysed elsewhere. The files of one video share a time stamp:
//
//   DebugLog gyro_log("Gyro log");
//   const std::string time = DebugLogTime();
//   gyro_log.Open("warping/gyro_log", time);  // In the camera's data folder.
//   gyro_log.Write(GyroLogLine(sample, frame_id));
//
// The folder must exist.
class DebugLog {
 public:
  // Errors mention the name.
  explicit DebugLog(const char* name) : name_(name) {}

  // Starts a new file. False, with an error in the log, if it cannot.
  bool Open(const std::string& path, const std::string& time);
  void Close();
  bool is_open() const { return file_.is_open(); }

  // Only logs an error while no file is open.
  void Write(const std::string& text);

 private:
  const char* const name_;
  std::ofstream file_;
};

// The local time of day: "134507_123456" is 13:45:07.123456.
std::string DebugLogTime();

// A gyro sample as the host sent it. Times are in nanoseconds.
struct RawGyroSample {
  int64_t timestamp;
  int64_t arrival_timestamp;
  float azimuth, pitch, roll;
};
std::string GyroLogLine(const RawGyroSample& sample, int64_t frame_id);

// A line for every sample that came with a frame.
std::string GyroLogLines(const GyroMetadata& metadata, int64_t frame_id);

// The timing of a frame. Half the exposure is added to the record's times.
std::string FrameLogLine(const eis::FrameMetadata& frame, int32_t lens_position,
                         int64_t frame_id);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_DEBUG_LOG_H_
