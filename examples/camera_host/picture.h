#ifndef EXAMPLES_CAMERA_HOST_PICTURE_H_
#define EXAMPLES_CAMERA_HOST_PICTURE_H_

#include <functional>
#include <string>
#include <vector>

#include "Eigen/Geometry"

namespace camera_host {

using Eigen::Vector2d;
using Colour = Eigen::Array3f;  // Red, green and blue, each from 0 to 255.

// A picture to look at. Places in it are pixels from its top left corner, so
// the middle of the first pixel is (0.5, 0.5).
class Picture {
 public:
  Picture(int width, int height, const Colour& colour = Colour::Zero())
      : width_(width), height_(height), pixels_(width * height, colour) {}

  int width() const { return width_; }
  int height() const { return height_; }
  Colour& At(int x, int y) { return pixels_[y * width_ + x]; }
  const Colour& At(int x, int y) const { return pixels_[y * width_ + x]; }

  // Blends the pixels around a place.
  Colour Sample(const Vector2d& place) const;

  // A line of this many pixels' width.
  void DrawLine(const Vector2d& from, const Vector2d& to, double thickness,
                const Colour& colour);
  // A frame around a part of the picture.
  void DrawRectangle(const Vector2d& top_left, const Vector2d& bottom_right,
                     double thickness, const Colour& colour);

  // A part, scaled to this size.
  Picture Detail(const Vector2d& top_left, const Vector2d& bottom_right,
                 int width, int height) const;
  void Paste(const Picture& other, int left, int top);

  // A picture of the same size whose pixels come from other places of this one.
  // Here, places are fractions of the width and height.
  using Source = std::function<Vector2d(const Vector2d& place)>;
  Picture Warp(const Source& source) const;

  void WritePng(const std::string& path) const;

 private:
  int width_, height_;
  std::vector<Colour> pixels_;
};

// Rows of pictures of one size, with a margin between them.
Picture Arrange(const std::vector<std::vector<Picture>>& rows);

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_PICTURE_H_
