#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_GABOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_GABOR_H_

#include <complex>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Gabor wavelets in integers: waves that fade out around a point. Holds
// nothing.
class vfv_Gabor : public ebs_TmplRecord<vfv_Gabor> {
 public:
  FACE_CLASS_ID(vfv_Gabor)

  // How strongly an image has a wave at a point. The wave has so many radians
  // to a pixel, and fades like exp(-(wave * distance / sigma)^2 / 2), down to a
  // fraction whose negative logarithm is given. The brightness of the image
  // does not count, nor does what lies beyond its borders.
  static std::complex<float> response(const eim_ByteImage& imageA,
                                      const ets_Float2DVec& positionA,
                                      const ets_Float2DVec& waveA, float sigmaA,
                                      float logPrecisionA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_GABOR_H_
