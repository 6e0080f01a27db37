#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_YUVSAMPLING_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_YUVSAMPLING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/UVByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/TmplImage.h"

FACE_NAMESPACE_BEGIN

// How to change the resolution of brightness and colour.
enum eim_YuvSampleType : int32 {
  // A pixel stands for a block of 2 x 2.
  eim_UV_SAMPLE_FAST = 1,
  // Pixels lie on the odd places of the finer grid, and mix with their
  // neighbours.
  eim_UV_SAMPLE_SMOOTH = 2,
};

// The smooth form also takes the same image twice.

// Half the width and the height, rounded up. For bytes and UV.
template <typename Pixel>
void eim_downsampleBy2(const eim_TmplImage<Pixel>& sourceA,
                       eim_TmplImage<Pixel>& targetA, eim_YuvSampleType typeA);

// Twice the width and the height.
void eim_upsampleBy2(const eim_TmplImage<ebs_UVByte>& sourceA,
                     eim_TmplImage<ebs_UVByte>& targetA,
                     eim_YuvSampleType typeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_YUVSAMPLING_H_
