#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_DENOISERS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_DENOISERS_H_

namespace wireless_android_camera {
namespace quillrun {

// Prints how well the low-light node and the denoisers of FFmpeg and OpenCV do
// on synthetic clips of 1920 x 1080 pixels whose clean frames are known: a
// still one, one that pans, and one with a moving square. "Error left" is the
// squared error behind that square and on it, relative to the noisy clip's.
void CompareDenoisers();

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_DENOISERS_H_
