#ifndef EXAMPLES_CAMERA_HOST_VIDEO_FRAME_H_
#define EXAMPLES_CAMERA_HOST_VIDEO_FRAME_H_

#include <cstdint>
#include <vector>

#include "picture.h"
#include "quill_node.h"

namespace camera_host {

// A frame as cameras deliver it: the brightness of each pixel, and the two
// colour values of each 2 x 2 pixels side by side. Both sizes are even.
struct VideoFrame {
  VideoFrame(int width, int height);
  explicit VideoFrame(const Picture& picture);
  Picture ToPicture() const;

  // Between the host's frames and the library's: Record looks into this frame,
  // the constructor copies.
  QuillFrame Record();
  explicit VideoFrame(const QuillFrame& record);

  int width, height;
  std::vector<uint8_t> luma, chroma;
};

// Makes the brightness uncertain, as a sensor does in the dark. Each seed gives
// other noise.
void AddNoise(double deviation, uint32_t seed, VideoFrame* frame);

// Plays frames through a node that makes new frames of them. The node still
// uses the last ones while it works on the next, so the host keeps both.
class FramePlayer {
 public:
  explicit FramePlayer(QuillNode* node) : node_(*node) {}

  VideoFrame Play(const VideoFrame& frame, int64_t frame_id);

 private:
  struct Buffer {
    VideoFrame input, output;
    QuillFrame input_record, output_record;
  };

  QuillNode& node_;
  std::vector<Buffer> buffers_;
};

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_VIDEO_FRAME_H_
