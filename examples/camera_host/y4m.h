#ifndef EXAMPLES_CAMERA_HOST_Y4M_H_
#define EXAMPLES_CAMERA_HOST_Y4M_H_

#include <fstream>
#include <string>

#include "video_frame.h"

namespace camera_host {

// Videos in the YUV4MPEG2 format, 8 bits, 4:2:0. FFmpeg makes them of others:
//
//   ffmpeg -i clip.mp4 -pix_fmt yuv420p clip.y4m
//
// Frames of odd sizes get one more column or row in memory.
class Y4mReader {
 public:
  // Ends the program if there is no such video.
  explicit Y4mReader(const std::string& path);

  const std::string& header() const { return header_; }
  int width() const { return width_; }
  int height() const { return height_; }

  // False at the end of the video. A frame that is cut off ends the program.
  bool Read(VideoFrame* frame);

 private:
  const std::string path_;
  std::ifstream file_;
  std::string header_;
  int width_ = 0, height_ = 0;
};

class Y4mWriter {
 public:
  // The video looks like the one that it is made of.
  Y4mWriter(const std::string& path, const Y4mReader& model);

  void Write(const VideoFrame& frame);

 private:
  const std::string path_;
  const int width_, height_;
  std::ofstream file_;
};

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_Y4M_H_
