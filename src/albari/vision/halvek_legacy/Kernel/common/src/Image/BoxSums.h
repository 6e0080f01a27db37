#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOXSUMS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOXSUMS_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// The sums of the pixels in the square boxes around those of a row, for one row
// after the other. Beside the image there is nothing to add:
//
//   eim_BoxSums sums(image, 7);
//   for (int32 y = 0; y < image.height(); ++y) {
//     sums.nextRow();
//     const uint64 mean = sums[x] / sums.area();
//
// The image has to stay as long as they do.
class eim_BoxSums {
 public:
  eim_BoxSums(const eim_ByteImage& imageA, int32 radiusA);

  void nextRow();
  uint32 operator[](int32 xA) const {
    return sumsE[xA + 2 * radiusE + 1] - sumsE[xA];
  }
  // Of a box, with what lies beside the image.
  uint64 area() const {
    return (2 * uint64(radiusE) + 1) * (2 * uint64(radiusE) + 1);
  }

 private:
  void addRow(int32 yA, int32 factorA);

  const eim_ByteImage& imageE;
  const int32 radiusE;
  int32 yE = 0;  // The next row.
  std::vector<uint32> columnsE;
  std::vector<uint32> sumsE;  // Of all columns to the left, from -radius on.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOXSUMS_H_
