/*
 * Gives a test a folder for recordings and reads them back. The constructor creates the folder and
 * points the process-wide camera data directory at it; the destructor resets that setting before
 * it deletes the folder. The process id in the path keeps test processes that run at once apart.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/recordings.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>

#include "gtest/gtest.h"
#include "platform/camera_data_dir.h"

namespace wireless_android_camera {
namespace quillrun {

Recordings::Recordings()
    : dir_(testing::TempDir() + "recordings" + std::to_string(getpid())) {
  std::filesystem::create_directories(dir_ + "/warping");
  platform::SetCameraDataDir(dir_);
}

Recordings::~Recordings() {
  platform::SetCameraDataDir("");
  std::filesystem::remove_all(dir_);
}

std::vector<std::string> Recordings::Read(const std::string& name) const {
  // The directory comes in no fixed order, so the map sorts by file name.
  std::map<std::string, std::string> logs;
  for (const auto& file :
       std::filesystem::directory_iterator(dir_ + "/warping")) {
    const std::string file_name = file.path().filename();
    // A match at position 0 means that the file name starts with `name`.
    if (file_name.rfind(name, 0) != 0) continue;
    std::ifstream stream(file.path());
    logs[file_name] = {std::istreambuf_iterator<char>(stream), {}};
  }
  std::vector<std::string> contents;
  for (const auto& [file_name, content] : logs) contents.push_back(content);
  return contents;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
