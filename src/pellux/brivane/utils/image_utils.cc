/*
 * Rotates images and points alike, scales rectangles, and fits an image into a target of another
 * size. Turning images is left to OpenCV, while points follow the same turn by arithmetic, so the
 * two switches must agree case by case. Fractional positions become whole ones in one helper,
 * which both scaling functions use.
 */
#include "pellux/brivane/utils/image_utils.h"

#include <algorithm>

#include "base/log.h"
#include "opencv2/imgproc.hpp"

namespace brivane {
namespace {

// The limit keeps the cast within the range of int and leaves room to add a few such numbers. The
// cast cuts towards zero, so 2.5 becomes 3 and -1.5 becomes -1.
int RoundPosition(float position) {
  constexpr float kLimit = 1 << 28;
  return static_cast<int>(std::clamp(position, -kLimit, kLimit) + 0.5f);
}

}  // namespace

cv::Mat RotateImage(const cv::Mat& image, pellux::RotationType rotation) {
  cv::Mat rotated;
  switch (rotation) {
    case pellux::kRotate90Clockwise:
      cv::rotate(image, rotated, cv::ROTATE_90_CLOCKWISE);
      return rotated;
    case pellux::kRotate180:
      cv::rotate(image, rotated, cv::ROTATE_180);
      return rotated;
    case pellux::kRotate90CounterClockwise:
      cv::rotate(image, rotated, cv::ROTATE_90_COUNTERCLOCKWISE);
      return rotated;
    case pellux::kNoRotation:
      return image;
    default:
      LOG(ERROR) << "Unknown image rotation, assuming no rotation necessary.";
      return image;
  }
}

cv::Point RotatePoint(const cv::Point& point, const cv::Size& image_size,
                      pellux::RotationType rotation) {
  // Pixels are counted from 0, so the last one of a 4x3 image is (3, 2); clockwise, (0, 0) goes to
  // (2 - 0, 0).
  const cv::Point last(image_size.width - 1, image_size.height - 1);
  switch (rotation) {
    case pellux::kRotate90Clockwise:
      return {last.y - point.y, point.x};
    case pellux::kRotate180:
      return last - point;
    case pellux::kRotate90CounterClockwise:
      return {point.y, last.x - point.x};
    case pellux::kNoRotation:
      return point;
    default:
      return {};
  }
}

cv::Point2f RectCenter(const cv::Rect& rect) {
  return {rect.x + 0.5f * rect.width - 0.5f,
          rect.y + 0.5f * rect.height - 0.5f};
}

cv::Rect ScaleRect(const cv::Rect& rect, float scale_x, float scale_y) {
  return {RoundPosition(rect.x * scale_x), RoundPosition(rect.y * scale_y),
          RoundPosition(rect.width * scale_x),
          RoundPosition(rect.height * scale_y)};
}

cv::Rect ResizeIntoTarget(const cv::Mat& source, const cv::Point2f& center,
                          cv::Mat* target) {
  // The smaller ratio makes both sides fit: 640x480 into 256x256 gives min(0.4, 0.53) = 0.4.
  const float scale = std::min(static_cast<float>(target->cols) / source.cols,
                               static_cast<float>(target->rows) / source.rows);
  // With the centre (319.5, 239.5) of such a source, x is 128 - 127.8, rounded to 0, and y is 128
  // - 95.8, rounded to 32.
  const int x = RoundPosition(0.5f * target->cols - scale * center.x);
  const int y = RoundPosition(0.5f * target->rows - scale * center.y);
  // What is left of a line can be rounded to behind the last pixel.
  const cv::Rect placed(std::min(x, target->cols - 1),
                        std::min(y, target->rows - 1),
                        std::max(RoundPosition(scale * source.cols), 1),
                        std::max(RoundPosition(scale * source.rows), 1));
  const cv::Rect visible = placed & cv::Rect({}, target->size());
  constexpr int kRounding = 1;
  if (visible.width < placed.width - kRounding ||
      visible.height < placed.height - kRounding) {
    LOG(WARNING) << "The intersection to make sure the roi was safe decreased"
                    "the roi by more than: "
                 << kRounding << " pixels.";
  }
  cv::Mat resized;
  cv::resize(source, resized, placed.size());
  // Subtracting the corner turns positions in the target into positions in the resized image, so
  // what hangs over the left or upper edge is skipped.
  resized(visible - placed.tl()).copyTo((*target)(visible));
  return visible;
}

}  // namespace brivane
