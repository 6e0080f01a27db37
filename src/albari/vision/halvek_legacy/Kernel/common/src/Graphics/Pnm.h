#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PNM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PNM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// What PGM and PPM files have in common.

struct egr_PnmFormat {
  const char* className;
  const char* name;
  char digit;  // After the "P" that files begin with.
  egr_PixelType pixelType;
  int32 bytesPerPixel;
  const char* writeError;  // How the one for other bitmaps ends.
};

// Looks at the first two bytes, and leaves them there.
bool egr_isPnm(esm_InStream& inA, const egr_PnmFormat& formatA);
// Creates the bitmap and leaves the stream at the first of its pixels. Raises
// unless all of them are there.
void egr_readPnmHeader(esm_InStream& inA, const egr_PnmFormat& formatA,
                       egr_Bitmap& bitmapA);
void egr_writePnmHeader(esm_OutStream& outA, const egr_PnmFormat& formatA,
                        const egr_Bitmap& bitmapA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PNM_H_
