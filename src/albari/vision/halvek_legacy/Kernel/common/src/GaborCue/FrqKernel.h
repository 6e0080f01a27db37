#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FRQKERNEL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FRQKERNEL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

FACE_NAMESPACE_BEGIN

// The frequencies that a wavelet responds to: a square window of the spectrum
// that egc_FFT2D makes, around the wavelet's own frequency.
class egc_FrqKernel : public ebs_TmplRecord<egc_FrqKernel> {
 public:
  FACE_CLASS_ID(egc_FrqKernel)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("kernel =      ", selfA.kernelE);
    visitA("k =           ", selfA.kE);
    visitA("sigma =       ", selfA.sigmaE);
    visitA("precision =   ", selfA.precisionE);
    visitA("k offset =    ", selfA.kOffsetE);
    visitA("width exp =   ", selfA.widthExpE);
    visitA("section =     ", selfA.sectionE);
    visitA("image width = ", selfA.imageWidthE);
  }
  void free() override;

  // See egc_GaborParam.
  void create(const ets_Float2DVec& kA, float sigmaA, float precisionA,
              int32 imageWidthA);

  const eim_FloatImage& kernel() const { return kernelE; }
  // Where the window is in the spectrum.
  const ets_IntRect& section() const { return sectionE; }
  // The frequency in the middle of the window.
  const ets_Float2DVec& kOffset() const { return kOffsetE; }
  // The window has 2 to the power of this columns and rows.
  int32 widthExp() const { return widthExpE; }

 private:
  ets_Float2DVec kE;
  float sigmaE = 0;
  float precisionE = 0;
  int32 imageWidthE = 0;
  eim_FloatImage kernelE;
  ets_Float2DVec kOffsetE;
  int32 widthExpE = 0;
  ets_IntRect sectionE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_FRQKERNEL_H_
