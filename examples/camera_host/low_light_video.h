#ifndef EXAMPLES_CAMERA_HOST_LOW_LIGHT_VIDEO_H_
#define EXAMPLES_CAMERA_HOST_LOW_LIGHT_VIDEO_H_

#include <cstdint>

#include "quill_node.h"
#include "video_frame.h"

namespace camera_host {

// Takes the noise out of a video: each frame gains by what the ones before it
// have shown. The node changes only the brightness, and wants at least 512 x
// 512 pixels.
class LowLightVideo {
 public:
  static constexpr int kMinSize = 512;

  LowLightVideo(const QuillLibrary& library, int width, int height);

  // `noise` is the standard deviation of a pixel.
  VideoFrame Denoise(const VideoFrame& frame, double noise);

  double MillisecondsPerFrame() const { return node_.MillisecondsPerFrame(); }

 private:
  QuillNode node_;
  FramePlayer player_;
  int64_t next_frame_ = 0;
};

// For videos of cameras that nobody has calibrated: the noise of a frame, told
// from how pixels differ from their neighbours.
double EstimateNoise(const VideoFrame& frame);

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_LOW_LIGHT_VIDEO_H_
