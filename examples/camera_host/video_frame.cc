/*
 * Converts pictures to brightness and colour planes and back, adds noise, and runs such frames
 * through a node. A frame owns its planes, while a record only points into them, so the frame has
 * to outlive the record's use. FramePlayer keeps two sets of buffers, takes them in turn, and
 * hands back a copy of the node's output.
 */
#include "video_frame.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace camera_host {
namespace {

// Clamping comes before the cast, which would otherwise wrap: 260 gives 255, not 4.
uint8_t ToByte(float value) {
  return static_cast<uint8_t>(std::lround(std::clamp(value, 0.0f, 255.0f)));
}

}  // namespace

VideoFrame::VideoFrame(int width, int height)
    : width(width),
      height(height),
      luma(width * height),
      chroma(width * height / 2, 128) {}

VideoFrame::VideoFrame(const Picture& picture)
    : VideoFrame(picture.width(), picture.height()) {
  const Colour luma_share(0.299f, 0.587f, 0.114f);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      luma[y * width + x] = ToByte((luma_share * picture.At(x, y)).sum());
    }
  }
  for (int y = 0; y < height; y += 2) {
    for (int x = 0; x < width; x += 2) {
      // Reads the neighbours to the right and below, which is why both sizes have to be even.
      const Colour mean = (picture.At(x, y) + picture.At(x + 1, y) +
                           picture.At(x, y + 1) + picture.At(x + 1, y + 1)) /
                          4;
      const float grey = (luma_share * mean).sum();
      uint8_t* const colour = &chroma[y / 2 * width + x];
      // Blue difference, then red, with 128 for grey. Pure blue at 255 has a grey of 29, so this
      // is 128 + 0.564 * 226, about 255.
      colour[0] = ToByte(128 + 0.564f * (mean[2] - grey));
      colour[1] = ToByte(128 + 0.713f * (mean[0] - grey));
    }
  }
}

Picture VideoFrame::ToPicture() const {
  Picture picture(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const float grey = luma[y * width + x];
      const uint8_t* const colour = &chroma[y / 2 * width + x / 2 * 2];
      const float blue = colour[0] - 128, red = colour[1] - 128;
      picture.At(x, y) = {grey + 1.402f * red,
                          grey - 0.344f * blue - 0.714f * red,
                          grey + 1.772f * blue};
    }
  }
  return picture;
}

QuillFrame VideoFrame::Record() {
  QuillFrame record = {};
  record.num_planes = 2;
  for (int plane = 0; plane < 2; ++plane) {
    // Plane 1 counts pairs of colour values, so 640 pixels give a width of 320, while its stride
    // stays 640 bytes.
    record.width[plane] = width >> plane;
    record.height[plane] = record.scanline[plane] = height >> plane;
    record.stride[plane] = width;
  }
  record.base_ptr[0] = luma.data();
  record.base_ptr[1] = chroma.data();
  return record;
}

VideoFrame::VideoFrame(const QuillFrame& record)
    : VideoFrame(record.width[0], record.height[0]) {
  for (int y = 0; y < height; ++y) {
    std::copy_n(record.base_ptr[0] + y * record.stride[0], width,
                &luma[y * width]);
  }
  for (int y = 0; y < height / 2; ++y) {
    std::copy_n(record.base_ptr[1] + y * record.stride[1], width,
                &chroma[y * width]);
  }
}

void AddNoise(double deviation, uint32_t seed, VideoFrame* frame) {
  std::mt19937 random(seed);
  std::normal_distribution<float> noise(0, deviation);
  for (uint8_t& pixel : frame->luma) {
    pixel = std::lround(std::clamp(pixel + noise(random), 0.0f, 255.0f));
  }
}

VideoFrame FramePlayer::Play(const VideoFrame& frame, int64_t frame_id) {
  // Only the first call makes buffers, and the output keeps that frame's size, so later frames
  // need the same size.
  if (buffers_.empty()) buffers_.resize(2, {frame, frame, {}, {}});
  // Consecutive numbers alternate between the two, so the buffers of the frame before stay
  // untouched.
  Buffer& buffer = buffers_[frame_id % 2];
  buffer.input = frame;
  buffer.input_record = buffer.input.Record();
  buffer.output_record = buffer.output.Record();
  node_.BindFrame("frame_in", frame_id, &buffer.input_record);
  node_.BindFrame("frame_out", frame_id, &buffer.output_record);
  node_.Process(frame_id);
  return VideoFrame(node_.GetFrame("frame_out", frame_id));
}

}  // namespace camera_host
