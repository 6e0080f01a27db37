/*
 * Reads and writes raw video, a text header followed by frames of one brightness plane and two
 * colour planes, and interleaves the colours for VideoFrame. The reader keeps the header line so
 * that the writer can repeat it. Sizes here are the file's, while frames in memory are rounded up
 * to even ones, so a 5 x 3 video needs a 6 x 4 frame.
 */
#include "y4m.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <sstream>

#include "console.h"

namespace camera_host {
namespace {

constexpr int kMaxSize = 32767;

}  // namespace

Y4mReader::Y4mReader(const std::string& path)
    : path_(path), file_(path, std::ios::binary) {
  if (!std::getline(file_, header_)) Fail("cannot read " + path);
  std::istringstream words(header_);
  std::string word, format = "420";
  words >> word;
  if (word != "YUV4MPEG2") Fail(path + " is not a Y4M video");
  while (words >> word) {
    const std::string value = word.substr(1);
    // atoi gives 0 for what is no number, which the size check below refuses.
    if (word[0] == 'W') width_ = std::atoi(value.c_str());
    if (word[0] == 'H') height_ = std::atoi(value.c_str());
    if (word[0] == 'C') format = value;
  }
  if (format != "420" && format != "420jpeg" && format != "420mpeg2" &&
      format != "420paldv") {
    Fail(path + " has pixels of format " + format + ", not of 420 with 8 bits");
  }
  if (width_ < 1 || height_ < 1 || width_ > kMaxSize || height_ > kMaxSize) {
    Fail(path + " has no size that a video can have");
  }
}

bool Y4mReader::Read(VideoFrame* frame) {
  std::string line;
  if (!std::getline(file_, line)) return false;
  if (line.rfind("FRAME", 0) != 0) Fail(path_ + " is damaged");
  const int row_size = frame->width;
  for (int y = 0; y < frame->height; ++y) {
    uint8_t* const row = &frame->luma[y * row_size];
    // Reached only with an odd height: the extra row repeats the last real one.
    if (y == height_) {
      std::copy_n(row - row_size, row_size, row);
      break;
    }
    file_.read(reinterpret_cast<char*>(row), width_);
    // Fills the extra column of an odd width; with an even one it writes the pixel onto itself.
    row[row_size - 1] = row[width_ - 1];
  }
  // In the file, each colour value has a plane of its own.
  for (int colour = 0; colour < 2; ++colour) {
    std::string row(row_size / 2, '\0');
    for (int y = 0; y < frame->height / 2; ++y) {
      file_.read(row.data(), row.size());
      for (int x = 0; x < row_size / 2; ++x) {
        frame->chroma[y * row_size + 2 * x + colour] = row[x];
      }
    }
  }
  // A failed read leaves the stream failed, so one check covers the reads above.
  if (!file_) Fail(path_ + " ends in the middle of a frame");
  return true;
}

Y4mWriter::Y4mWriter(const std::string& path, const Y4mReader& model)
    : path_(path),
      width_(model.width()),
      height_(model.height()),
      file_(path, std::ios::binary) {
  file_ << model.header() << '\n';
}

void Y4mWriter::Write(const VideoFrame& frame) {
  file_ << "FRAME\n";
  for (int y = 0; y < height_; ++y) {
    // Leaves out the extra column. The colour planes need no such cut, as their sizes are already
    // rounded up in the file.
    file_.write(reinterpret_cast<const char*>(&frame.luma[y * frame.width]),
                width_);
  }
  for (int colour = 0; colour < 2; ++colour) {
    std::string plane(frame.chroma.size() / 2, '\0');
    for (size_t i = 0; i < plane.size(); ++i) {
      plane[i] = frame.chroma[2 * i + colour];
    }
    file_ << plane;
  }
  if (!file_.flush()) Fail("cannot write " + path_);
}

}  // namespace camera_host
