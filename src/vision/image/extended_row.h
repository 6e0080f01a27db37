#ifndef VISION_IMAGE_EXTENDED_ROW_H_
#define VISION_IMAGE_EXTENDED_ROW_H_

#include <algorithm>
#include <vector>

#include "image/wimage/wimage.h"

namespace vision::image {

// Filters read beyond the image as if its edge pixels went on for ever. These
// two spare their inner loops the question where the edge is.

// Row y, or the nearest one there is.
template <typename T>
const T* ClampedRow(const WImageC<T, 1>& image, int y) {
  return image.Row(std::clamp(y, 0, image.Height() - 1));
}

// A row that can be read up to `margin` values before its begin and after its
// end:
//
//   ExtendedRow<uint8_t> row(width, 1);
//   uint8_t* const in = row.data();
//   std::copy_n(source, width, in);
//   row.ExtendEdges();
//   for (int x = 0; x < width; ++x) out[x] = (in[x - 1] + in[x + 1]) / 2;
template <typename T>
class ExtendedRow {
 public:
  ExtendedRow(int width, int margin)
      : width_(width), margin_(margin), values_(width + 2 * margin) {}

  T* data() { return values_.data() + margin_; }

  // Repeats the first and the last value.
  void ExtendEdges() {
    std::fill_n(data() - margin_, margin_, data()[0]);
    std::fill_n(data() + width_, margin_, data()[width_ - 1]);
  }

 private:
  const int width_, margin_;
  std::vector<T> values_;
};

}  // namespace vision::image

#endif  // VISION_IMAGE_EXTENDED_ROW_H_
