#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_RECORDINGS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_RECORDINGS_H_

#include <string>
#include <vector>

namespace wireless_android_camera {
namespace quillrun {

// A folder of its own for what warping nodes record during a test.
class Recordings {
 public:
  Recordings();
  ~Recordings();

  // The contents of all logs with this name, oldest first.
  std::vector<std::string> Read(const std::string& name) const;

 private:
  const std::string dir_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_RECORDINGS_H_
