#ifndef PELLUX_BRIVANE_UTILS_IMAGE_UTILS_H_
#define PELLUX_BRIVANE_UTILS_IMAGE_UTILS_H_

#include "opencv2/core.hpp"
#include "pellux/base/image_rotation.h"

// Turns and scales images, and what lies in them.
namespace brivane {

// May share the pixels of `image`. A rotation that is none turns nothing.
cv::Mat RotateImage(const cv::Mat& image, pellux::RotationType rotation);

// Where a point goes when the image is turned, whose size is that before. An
// unknown rotation takes every point to (0, 0).
cv::Point RotatePoint(const cv::Point& point, const cv::Size& image_size,
                      pellux::RotationType rotation);

// Pixels have their centre at whole numbers, so that of (0, 0, 2, 2) is 0.5.
cv::Point2f RectCenter(const cv::Rect& rect);

// Position and size are rounded separately. What would lie far outside of any
// image is kept within limits that leave room to add a few positions.
cv::Rect ScaleRect(const cv::Rect& rect, float scale_x, float scale_y);

// Scales `source`, which keeps its proportions, to fit into `target` and
// places it there: `center`, a point of `source`, comes to the middle. Returns
// which part of `target` shows `source` now; the rest stays.
cv::Rect ResizeIntoTarget(const cv::Mat& source, const cv::Point2f& center,
                          cv::Mat* target);

}  // namespace brivane

#endif  // PELLUX_BRIVANE_UTILS_IMAGE_UTILS_H_
