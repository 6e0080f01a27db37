#include "wireless/android/camera/common/measure_time_settings.h"

namespace wireless_android_camera {
namespace common {

std::atomic<bool> measure_time_enabled = {false};

// Never destroyed: threads may still measure while the process ends.
std::string& measure_time_filter = *new std::string;

}  // namespace common
}  // namespace wireless_android_camera
