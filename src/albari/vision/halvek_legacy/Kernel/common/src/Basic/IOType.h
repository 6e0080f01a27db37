#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_IOTYPE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_IOTYPE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// The form of a stream. All values but esm_IO_TEXT, unnamed ones too, read and
// write values in binary form. Files hold these numbers.
enum esm_IOType : int32 {
  esm_IO_DETECT = 1,  // For input: find out when the stream is opened.
  esm_IO_TEXT = 2,
  esm_IO_BINARY = 3,
  esm_IO_BINARY4 = 4,
  esm_IO_BINARY5 = 5,
  // Images, which only the classes of images can read and write.
  esm_IO_TIFF = 6,
  esm_IO_BMP = 7,
  esm_IO_JPEG = 8,
  esm_IO_TIFF_LZW = 9,
  esm_IO_GIF = 10,
  esm_IO_PCX = 11,
  esm_IO_TGA = 12,
  esm_IO_PNM = 13,
  esm_IO_PNG = 14,
  esm_IO_PGM = 15,
  esm_IO_PPM = 16,
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_IOTYPE_H_
