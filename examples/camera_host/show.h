#ifndef EXAMPLES_CAMERA_HOST_SHOW_H_
#define EXAMPLES_CAMERA_HOST_SHOW_H_

#include <string>

#include "phone.h"
#include "quill_node.h"

namespace camera_host {

// What a node made of something whose truth is known. Each of these plays a
// clip through a node, measures it before and after, and can write a picture of
// both, side by side.
struct Result {
  double before, after;
  double frame_ms;
};

// How far pixels are from the truth, in levels of 255, as a root mean square:
// first for the node that only copies. `shake` is the phone's.
Result ShowCopy(const QuillLibrary& library);
Result ShowLowLightVideo(const QuillLibrary& library, double shake,
                         const std::string& png_path = "");

// How unevenly the room moves from frame to frame, in pixels: the root mean
// square of second differences.
Result ShowSteadyVideo(const QuillLibrary& library, Phone::Camera camera,
                       const std::string& png_path = "");

// How much wider than high a round face is, in percent.
Result ShowWideAnglePicture(const QuillLibrary& library,
                            const std::string& png_path = "");

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_SHOW_H_
