#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_DENOISERS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_DENOISERS_H_

#include <string>

namespace wireless_android_camera {
namespace quillrun {

// Prints how well the low-light node and the denoisers of FFmpeg and OpenCV do
// on clips whose clean frames are known, and how long they take for frames of
// 1920 x 1080 pixels.
//
// `filmed_clip` is a video with little noise, from a camera that stands still.
// The other clips are drawn: a still one, one that pans, and one with a moving
// square. "Error left" is the squared error behind that square and on it,
// relative to the noisy clip's.
void CompareDenoisers(const std::string& filmed_clip);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_DENOISERS_H_
