#ifndef WIRELESS_ANDROID_CAMERA_COMMON_MEASURE_TIME_SETTINGS_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_MEASURE_TIME_SETTINGS_H_

#include <atomic>
#include <string>

namespace wireless_android_camera {
namespace common {

// Whether the scopes that can log how long they take do so.
extern std::atomic<bool> measure_time_enabled;

// Which of them: a comma-separated list of parts of source paths, or nothing
// for all. To be set before the first of them is reached.
extern std::string& measure_time_filter;

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_MEASURE_TIME_SETTINGS_H_
