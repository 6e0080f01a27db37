#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FFT2D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FFT2D_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"

FACE_NAMESPACE_BEGIN

// Takes square images to their frequencies and back:
//
//   egc_FFT2D fft;
//   fft.transform(photo, spectrum);
//   fft.reverse(spectrum, photo);
//
// The frequency 0 is in the middle of the spectrum, and has the mean of all
// pixels there. Sides are powers of two, at least 8. Takes and fills byte,
// float, complex and phase images; the first two get magnitudes.
class egc_FFT2D {
 public:
  void transform(const eim_Image& inImageA, eim_Image& outImageA) {
    imageTrafo(inImageA, outImageA, false);
  }
  void reverse(const eim_Image& inImageA, eim_Image& outImageA) {
    imageTrafo(inImageA, outImageA, true);
  }

 private:
  void imageTrafo(const eim_Image& inImageA, eim_Image& outImageA,
                  bool reverseA);
  void setWidth(int32 widthA);
  // Takes each column to a row of the result.
  void transformColumns(const ebs_Complex* inA, ebs_Complex* outA,
                        bool reverseA) const;
  void transformLine(const ebs_Complex* inA, ebs_Complex* outA,
                     bool reverseA) const;

  int32 widthE = 0;
  std::vector<ebs_Complex> twiddlesE;   // Half a turn.
  std::vector<int32> reversedBitsE;     // Of each index.
  eim_TmplImage<ebs_Complex> columnsE;  // What lies between the two passes.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FFT2D_H_
