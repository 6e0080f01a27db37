#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FRQTRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FRQTRAFO_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FFT2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FrqKernel.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"

FACE_NAMESPACE_BEGIN

// Computes what wavelets respond to all of a square image, by way of its
// spectrum:
//
//   trafo.init(param, photo.width());
//   trafo.createFrqImage(photo, spectrum);
//   trafo.kernelResponse(3, spectrum, response);
//
// Slow waves need few pixels: a response is as large as the window of its
// kernel, and turned by the frequency in the middle of that.
class egc_FrqTrafo : public ebs_Object {
 public:
  FACE_CLASS_ID(egc_FrqTrafo)

  ebs_Object& operator=(const ebs_Object& objectA) override {
    return *this = ebs_convert<egc_FrqTrafo>(objectA);
  }
  // Raise: files don't hold it.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { *this = egc_FrqTrafo(); }

  void init(const egc_GaborParam& gaborParamA, int32 imageWidthA);
  int32 imageWidth() const { return imageWidthE; }
  const egc_FrqKernel& kernel(int32 indexA) const {
    return kernelsE[static_cast<size_t>(indexA)];
  }

  void createFrqImage(const eim_Image& inImageA,
                      eim_ComplexImage& frqImageA) const;
  void kernelResponse(int32 kernelA, const eim_ComplexImage& frqImageA,
                      eim_Image& outImageA) const;

 private:
  int32 imageWidthE = 0;
  std::vector<egc_FrqKernel> kernelsE;
  mutable std::vector<egc_FFT2D> fftsE;  // For widths of 1, 2, 4 and so on.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FRQTRAFO_H_
