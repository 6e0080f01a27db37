#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_PUTIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_PUTIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"

FACE_NAMESPACE_BEGIN

// Gives a carrier an image to work on, and approves it:
//
//   epi_putImage(photo, carrier);
//   module.in(carrier);
//
// Takes grey, segmented and RGB images; others raise. Grey and segmented ones
// are shared if they come by pointer. Tag and id stay those of the image
// before; what was done to that one is still to be done to this one.
void epi_putImage(const eim_ImagePtr& imagePtrA, epi_CommonDCR& carrierA);
void epi_putImage(const eim_Image& imageA, epi_CommonDCR& carrierA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_PUTIMAGE_H_
