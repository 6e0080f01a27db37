#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_SPCKERNEL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_SPCKERNEL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ComplexArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

FACE_NAMESPACE_BEGIN

// A wavelet as whole numbers, to be multiplied with the pixels of an image that
// was halved as often as the wavelet allows. Files don't hold it.
class egc_SpcKernel : public ebs_Object {
 public:
  FACE_CLASS_ID(egc_SpcKernel)

  egc_SpcKernel() = default;
  egc_SpcKernel(const egc_SpcKernel&) = default;
  egc_SpcKernel& operator=(const egc_SpcKernel&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // By what it was created from.
  bool operator==(const ebs_Object& objectA) const override;
  // Raise after the header.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // See egc_GaborParam. Halves an image of that width at most maxShrinkA times.
  // The same call again does nothing.
  void create(const ets_Float2DVec& kA, float sigmaA, float precisionA,
              int32 imageWidthA, int32 maxShrinkA);

  const ets_Float2DVec& k() const { return kE; }
  int32 shrink() const { return shrinkE; }
  // The kernel is a square of so many pixels, an odd number.
  int32 size() const { return sizeE; }
  // What the wavelet responds to the pixels of such a square of the halved
  // image, of which the pixel (x, y) of the whole image is in the middle.
  ebs_Complex response(const int16* windowA, int32 xA, int32 yA) const;

 private:
  void sample(const ets_Float2DVec& shrunkKA);

  ets_Float2DVec kE;
  float sigmaE = 0;
  float precisionE = 0;
  int32 imageWidthE = 0;
  int32 maxShrinkE = 0;

  int32 shrinkE = 0;
  int32 sizeE = 0;
  float scaleE = 0;
  ebs_ShortArr realE;
  ebs_ShortArr imagE;
  // How phases turn between the middle of a halved pixel and the whole ones
  // that it was.
  ebs_ComplexArr xTurnsE;
  ebs_ComplexArr yTurnsE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_SPCKERNEL_H_
