#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_ABSPHASEIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_ABSPHASEIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// The responses of wavelets, as magnitudes and phases. Takes byte, float,
// complex and phase images; numbers get phase 0, negative ones, too.
class eim_AbsPhaseImage : public eim_PixelImage<ebs_AbsPhase> {
 public:
  FACE_CLASS_ID(eim_AbsPhaseImage)

  eim_AbsPhaseImage() = default;
  eim_AbsPhaseImage(const eim_AbsPhaseImage&) = default;

  eim_AbsPhaseImage& operator=(const eim_AbsPhaseImage&) = default;
  eim_AbsPhaseImage& operator=(const eim_Image& imageA) override;
  using eim_Image::operator=;

  eim_ImageType type() const override { return eim_ABS_PHASE_IMAGE; }

  eim_AbsPhaseImage& operator*=(const eim_Image& imageA) override;

  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override;
  using eim_PixelImage::copy;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_ABSPHASEIMAGE_H_
