/*
 * Returns the camera's data folder, or a replacement kept under a mutex.
 */
#include "platform/camera_data_dir.h"

#include <mutex>

namespace platform {
namespace {

std::mutex dir_mutex;

// Call with dir_mutex held. Never destroyed, so it remains usable while the process exits.
std::string& ReplacedDir() {
  static std::string* const dir = new std::string;
  return *dir;
}

}  // namespace

std::string CameraDataDir() {
  std::lock_guard<std::mutex> lock(dir_mutex);
  return ReplacedDir().empty() ? "/data/vendor/camera" : ReplacedDir();
}

void SetCameraDataDir(const std::string& dir) {
  std::lock_guard<std::mutex> lock(dir_mutex);
  ReplacedDir() = dir;
}

}  // namespace platform
