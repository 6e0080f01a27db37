#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_STABILIZERS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_STABILIZERS_H_

namespace wireless_android_camera {
namespace quillrun {

// Prints how long the stabiliser and OpenCV's take to find out how a frame of
// 1920 x 1080 pixels has to be warped. The clip pans and is noisy.
void CompareStabilizers();

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_STABILIZERS_H_
