#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_FACES_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_FACES_H_

#include <string>

namespace wireless_android_camera {
namespace quillrun {

// Prints how long the face library and OpenCV take for the same work, with one
// thread. `photo` shows a face; `models` is the folder with OpenCV's cascades.
void CompareFaces(const std::string& photo, const std::string& models);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_FACES_H_
