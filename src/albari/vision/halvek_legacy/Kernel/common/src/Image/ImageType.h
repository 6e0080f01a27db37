#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGETYPE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGETYPE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

class eim_Image;

// What an image holds: a kind of pixel, and marks if it puts several images
// together, as in eim_STEREO_IMAGE | eim_RGB_BYTE_IMAGE. Files hold the
// numbers.
enum eim_ImageType : int32 {
  eim_BYTE_IMAGE = 1,
  eim_FLOAT_IMAGE = 2,
  eim_COMPLEX_IMAGE = 3,
  eim_ABS_PHASE_IMAGE = 4,
  eim_JET_IMAGE = 5,
  eim_RGB_BYTE_IMAGE = 6,
  eim_RGB_FLOAT_IMAGE = 7,
  eim_UV_BYTE_IMAGE = 8,
  eim_SEGM_LC_BYTE_IMAGE = 9,
  eim_INT_IMAGE = 10,
  eim_SHORT_IMAGE = 11,

  eim_SINGLE_IMAGE = 0,
  eim_PYRAMIDAL_IMAGE = 256,
  eim_STEREO_IMAGE = 512,
  eim_IMAGE_SEQUENCE = 1024,
};

constexpr eim_ImageType operator|(eim_ImageType aA, eim_ImageType bA) {
  return static_cast<eim_ImageType>(int32{aA} | int32{bA});
}

// Which pixels give the tone that a suppressed background takes.
enum eim_PixelAvgType : int32 {
  eim_PIXEL_AVG_BACKGROUND = 0,
  eim_PIXEL_AVG_NODES = 1,
};

// How files of byte images hold the pixels.
enum eim_CompressionType : int32 {
  eim_UNCOMPRESSED = 1,
  eim_4x4_PATCH = 2,
};

// All of these raise for numbers and names that are not known.
ebs_String eim_string(eim_ImageType imageTypeA);
ebs_String eim_string(eim_PixelAvgType pixelAvgTypeA);
ebs_String eim_string(eim_CompressionType compressionTypeA);

// A new empty one. Null for types without a class, and for chroma images.
eim_Image* eim_newImage(eim_ImageType imageTypeA);
esm_OutStream& operator<<(esm_OutStream& outA, eim_PixelAvgType pixelAvgTypeA);
esm_OutStream& operator<<(esm_OutStream& outA,
                          eim_CompressionType compressionTypeA);
esm_InStream& operator>>(esm_InStream& inA, eim_PixelAvgType& pixelAvgTypeA);
esm_InStream& operator>>(esm_InStream& inA,
                         eim_CompressionType& compressionTypeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGETYPE_H_
