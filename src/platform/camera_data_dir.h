#ifndef PLATFORM_CAMERA_DATA_DIR_H_
#define PLATFORM_CAMERA_DATA_DIR_H_

#include <string>

// The folder in which the phone lets its camera process keep tuning files,
// debug logs and dumps: "/data/vendor/camera".
namespace platform {

std::string CameraDataDir();

// Tests work in a folder of their own. An empty name restores the phone's.
void SetCameraDataDir(const std::string& dir);

}  // namespace platform

#endif  // PLATFORM_CAMERA_DATA_DIR_H_
