/*
 * Filters a float image with one kernel along the rows and another along the columns. process()
 * goes down the output and has RowWindow filter just the input rows that the next output row
 * needs, then adds these up with the weights of yKernel. The window keeps as many rows as yKernel
 * has weights. Neighbours beyond the borders count as 0, and a kernel that is empty or longer than
 * the image gives zeros.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Sep2DConvolution.h"

#include <algorithm>
#include <vector>

FACE_NAMESPACE_BEGIN

namespace {

// Calls the function with each weight and the distance to the neighbour that
// gets it.
template <typename Function>
void forEachWeight(const ets_FloatVec& kernelA, const Function& functionA) {
  for (int32 i = 0; i < kernelA.size(); ++i) {
    // Three weights get the distances -1, 0, 1 and four get -2 to 1. The kernel is not flipped:
    // its first weight belongs to the leftmost or topmost neighbour.
    functionA(kernelA[i], i - kernelA.size() / 2);
  }
}

void addWeighted(float weightA, const float* fromA, int32 sizeA, float* toA) {
  for (int32 i = 0; i < sizeA; ++i) toA[i] += weightA * fromA[i];
}

// The rows of an image, filtered, of which it keeps the last ones. So the image
// may change above them.
class RowWindow {
 public:
  RowWindow(const eim_FloatImage& imageA, const ets_FloatVec& kernelA,
            int32 sizeA)
      : imageE(imageA), kernelE(kernelA), rowsE(sizeA) {}

  void fillUpTo(int32 lastA) {
    for (; nextE <= std::min(lastA, imageE.height() - 1); ++nextE) {
      // Rows take turns in the slots: with three of them, row 6 overwrites row 3. So row() is
      // valid only for the last rows filled, and sizeA must not be 0.
      filter(imageE.row(nextE), rowsE[nextE % rowsE.size()]);
    }
  }
  const float* row(int32 yA) const { return rowsE[yA % rowsE.size()].data(); }

 private:
  void filter(const float* fromA, std::vector<float>& rowA) const {
    const int32 width = imageE.width();
    rowA.assign(width, 0);
    if (kernelE.size() > width) return;
    forEachWeight(kernelE, [&](float weight, int32 distance) {
      // Leaves out pixels whose neighbour lies outside. For distance -1 and width 5, pixels 1 to 4
      // get the values of 0 to 3. The missing weight is not made up for, so borders become weaker.
      const int32 first = std::max(-distance, 0);
      const int32 end = std::min(width - distance, width);
      addWeighted(weight, fromA + first + distance, end - first,
                  rowA.data() + first);
    });
  }

  const eim_FloatImage& imageE;
  const ets_FloatVec& kernelE;
  std::vector<std::vector<float>> rowsE;
  int32 nextE = 0;
};

template <typename Image>
auto& toFloatImage(Image& imageA, const char* nameA) {
  if (auto* const floatImage = ebs_cast<eim_FloatImage>(imageA)) {
    return *floatImage;
  }
  throw ert_Error(
      "void eim_Sep2DConvolution::process( const eim_Image& inImageA, "
      "eim_Image& outImageA ) const:%s (%s) must be eim_FloatImage\n",
      nameA, imageA.classId().name);
}

}  // namespace

bool eim_Sep2DConvolution::operator==(const ebs_Object&) const {
  throw ert_NotImplementedError(
      "eim_Sep2DConvolution::operator==( const ebs_Object& objectA ) const\n");
}

void eim_Sep2DConvolution::free() {
  // Without weights, process() makes an image of zeros.
  xKernel.clear();
  yKernel.clear();
}

bool eim_Sep2DConvolution::supports(const ebs_ClassId& inClassA,
                                    const ebs_ClassId& outClassA) const {
  return inClassA.isDerivedFrom(eim_FloatImage::staticClassId()) &&
         outClassA.isDerivedFrom(eim_FloatImage::staticClassId());
}

void eim_Sep2DConvolution::process(const eim_Image& inImageA,
                                   eim_Image& outImageA) const {
  const eim_FloatImage& inImage = toFloatImage(inImageA, "inImageA");
  eim_FloatImage& outImage = toFloatImage(outImageA, "outImageA");
  const int32 width = inImage.width();
  const int32 height = inImage.height();
  outImage.size(width, height);
  // Also keeps a window without rows from being made.
  if (yKernel.size() == 0 || yKernel.size() > height) {
    outImage.fill(0);
    return;
  }
  RowWindow filteredRows(inImage, xKernel, yKernel.size());
  for (int32 y = 0; y < height; ++y) {
    float* const to = outImage.row(y);
    // The last row needed is y or a later one, so row y has been read before it is cleared below.
    // This order matters if both images are the same.
    filteredRows.fillUpTo(y + yKernel.size() - 1 - yKernel.size() / 2);
    std::fill_n(to, width, 0.f);
    forEachWeight(yKernel, [&](float weight, int32 distance) {
      if (y + distance < 0 || y + distance >= height) return;
      addWeighted(weight, filteredRows.row(y + distance), width, to);
    });
  }
}

FACE_NAMESPACE_END
