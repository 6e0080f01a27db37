/*
 * Renders a wall of random rectangles as seen through a chain of random homographies. The
 * constructor first paints the wall, then draws a motion for each frame after the first,
 * multiplies it onto the mapping from wall to frame, and renders through that. One generator
 * serves the wall, the motions and the noise, so a change in the order or number of draws changes
 * all that follows.
 */
#include "vision/evaluation/moving_texture.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "Eigen/Geometry"
#include "Eigen/LU"

namespace vision::evaluation {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector2d;

// One pixel wide edges, as a lens would draw them.
double SoftEdge(double distance_inside) {
  // Rises from 0 at one pixel outside to 1 at one pixel inside; on the edge itself, t = 0.5 gives
  // 0.5.
  const double t = std::clamp(distance_inside / 2 + 0.5, 0.0, 1.0);
  return t * t * (3 - 2 * t);
}

struct Rectangle {
  Rectangle(int width, int height, std::mt19937* random) {
    const auto uniform = [random](double low, double high) {
      return std::uniform_real_distribution<double>(low, high)(*random);
    };
    constexpr double kMargin = 120;  // For what later frames see.
    center = {uniform(-kMargin, width + kMargin),
              uniform(-kMargin, height + kMargin)};
    half_size = {uniform(3, 20), uniform(3, 20)};
    const double angle = uniform(0, M_PI);
    axis = {std::cos(angle), std::sin(angle)};
    brightness = uniform(20, 235);
  }

  double Coverage(const Vector2d& point) const {
    const Vector2d offset = point - center;
    // The offset in the rectangle's own axes: u along its axis, v across it.
    const double u = axis.dot(offset);
    const double v = axis.x() * offset.y() - axis.y() * offset.x();
    return SoftEdge(half_size.x() - std::abs(u)) *
           SoftEdge(half_size.y() - std::abs(v));
  }

  Vector2d center, half_size, axis;
  double brightness;
};

void Draw(const std::vector<Rectangle>& wall, const Matrix3d& wall_to_frame,
          std::mt19937* random, WImageBufferC<uint8_t, 1>* frame) {
  const int width = frame->Width(), height = frame->Height();
  const Matrix3d frame_to_wall = wall_to_frame.inverse();
  // Grey where no rectangle lies. Eigen stores columns together, so with x as the first index the
  // inner loops run through adjacent memory.
  Eigen::ArrayXXf picture = Eigen::ArrayXXf::Constant(width, height, 128);
  for (const Rectangle& rectangle : wall) {
    const Vector2d center = Map(wall_to_frame, rectangle.center);
    // The half diagonal, with slack for zoom, tilt and the soft edge: half sizes of 3 and 4 give
    // 1.1 * 5 + 2 = 7.5.
    const double reach = 1.1 * rectangle.half_size.norm() + 2;
    // For a rectangle far outside the frame the lower bound exceeds the upper one, and the loops
    // do nothing.
    const int left = std::max(0.0, center.x() - reach);
    const int top = std::max(0.0, center.y() - reach);
    const int right = std::min(width - 1.0, center.x() + reach);
    const int bottom = std::min(height - 1.0, center.y() + reach);
    for (int y = top; y <= bottom; ++y) {
      for (int x = left; x <= right; ++x) {
        const double coverage =
            rectangle.Coverage(Map(frame_to_wall, Vector2d(x, y)));
        // Later rectangles cover earlier ones, so their order must be the same in every frame.
        picture(x, y) += coverage * (rectangle.brightness - picture(x, y));
      }
    }
  }
  std::normal_distribution<float> noise(0, 2);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const float value = std::round(picture(x, y) + noise(*random));
      // Clamped first, since converting a float outside the range of uint8_t is undefined.
      frame->Row(y)[x] = std::clamp(value, 0.0f, 255.0f);
    }
  }
}

// A small shift, turn, zoom and tilt about the middle of the frame.
Matrix3d RandomMotion(int width, int height, std::mt19937* random) {
  std::uniform_real_distribution<double> side(-1, 1), distance(4.8, 6.2),
      direction(0, 2 * M_PI);
  const double angle = 0.0015 * side(*random);
  const double scale = 1 + 0.0015 * side(*random);
  const double length = distance(*random), heading = direction(*random);
  Matrix3d motion;
  motion << scale * std::cos(angle), -scale * std::sin(angle),
      length * std::cos(heading), scale * std::sin(angle),
      scale * std::cos(angle), length * std::sin(heading), 1e-6 * side(*random),
      1e-6 * side(*random), 1;
  // With the origin in the middle, turn, zoom and tilt leave that point in place, and only the
  // shift moves it.
  Matrix3d to_middle = Matrix3d::Identity();
  to_middle.col(2) << -width / 2.0, -height / 2.0, 1;
  return to_middle.inverse() * motion * to_middle;
}

}  // namespace

MovingTexture::MovingTexture(int width, int height, int num_frames)
    : frames(num_frames) {
  std::mt19937 random(1);
  // 6000 rectangles in a frame of 1280 x 720 pixels and its surroundings.
  std::vector<Rectangle> wall;
  // One rectangle per 243 square pixels; the 240 is kMargin on both sides. 640 x 360 gives 880 *
  // 600 / 243 = 2172.
  const int num_rectangles = (width + 240) * (height + 240) / 243;
  for (int i = 0; i < num_rectangles; ++i) {
    wall.emplace_back(width, height, &random);
  }
  Matrix3d wall_to_frame = Matrix3d::Identity();
  for (WImageBufferC<uint8_t, 1>& frame : frames) {
    // The first frame shows the wall unmoved, so there is one motion fewer than frames.
    if (&frame != &frames.front()) {
      motions.push_back(RandomMotion(width, height, &random));
      // The new motion goes on the left because it applies after all earlier ones.
      wall_to_frame = motions.back() * wall_to_frame;
    }
    frame.Allocate(width, height);
    Draw(wall, wall_to_frame, &random, &frame);
  }
}

Vector2d Map(const Matrix3d& homography, const Vector2d& point) {
  return (homography * point.homogeneous()).hnormalized();
}

}  // namespace vision::evaluation
