#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/PixelType.h"

#include <iterator>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

struct PixelTypeRecord {
  const char* name;
  int32 bitsPerPixel;
};

constexpr PixelTypeRecord kPixelTypes[] = {
    {"egr_BIT_MASK", 1},       {"egr_BYTE_GRAY", 8}, {"egr_SHORT_555_RGB", 16},
    {"egr_SHORT_565_RGB", 16}, {"egr_LONG_RGB", 32}, {"egr_LONG_ARGB", 32},
};

const PixelTypeRecord& record(egr_PixelType pixelTypeA) {
  if (pixelTypeA < 0 || pixelTypeA >= int32{std::size(kPixelTypes)}) {
    throw ert_Error(
        "ebs_String egr_string( egr_PixelType pixelTypeA ): invalid type "
        "number '%i'",
        pixelTypeA);
  }
  return kPixelTypes[pixelTypeA];
}

}  // namespace

int32 egr_bitsPerPixel(egr_PixelType pixelTypeA) {
  return record(pixelTypeA).bitsPerPixel;
}

ebs_String egr_string(egr_PixelType pixelTypeA) {
  return record(pixelTypeA).name;
}

egr_PixelType egr_pixelType(const ebs_String& stringA) {
  for (size_t i = 0; i < std::size(kPixelTypes); ++i) {
    if (stringA == kPixelTypes[i].name) return static_cast<egr_PixelType>(i);
  }
  throw ert_Error(
      "egr_PixelType egr_pixelType( const ebs_String& stringA ): invalid "
      "string '%s'",
      stringA.c_str());
}

void egr_decompose(egr_PixelType pixelTypeA, uint32 pixelA, uint8& redA,
                   uint8& greenA, uint8& blueA, uint8& alphaA) {
  alphaA = 255;
  switch (pixelTypeA) {
    case egr_BIT_MASK:
      redA = greenA = blueA = pixelA != 0 ? 255 : 0;
      return;
    case egr_BYTE_GRAY:
      redA = greenA = blueA = static_cast<uint8>(pixelA);
      return;
    case egr_SHORT_555_RGB:
      redA = pixelA >> 7 & 0xF8;
      greenA = pixelA >> 2 & 0xF8;
      blueA = pixelA << 3 & 0xF8;
      return;
    case egr_SHORT_565_RGB:
      redA = pixelA >> 8 & 0xF8;
      greenA = pixelA >> 3 & 0xFC;
      blueA = pixelA << 3 & 0xF8;
      return;
    case egr_LONG_ARGB:
      alphaA = static_cast<uint8>(pixelA >> 24);
      [[fallthrough]];
    case egr_LONG_RGB:
      redA = static_cast<uint8>(pixelA >> 16);
      greenA = static_cast<uint8>(pixelA >> 8);
      blueA = static_cast<uint8>(pixelA);
      return;
  }
  throw ert_Error(
      "egr_decompose( egr_PixelType pixelTypeA, uint32 pixelA, uint8& redA, "
      "uint8& greenA, uint8& blueA, uint8& alphaA ): unknown pixel type");
}

uint32 egr_compose(egr_PixelType pixelTypeA, uint8 redA, uint8 greenA,
                   uint8 blueA, uint8 alphaA) {
  switch (pixelTypeA) {
    case egr_BIT_MASK:
      return redA * greenA * blueA > 128 * 128 * 128 ? 1 : 0;
    case egr_BYTE_GRAY:
      return (redA + greenA + blueA) / 3;
    case egr_SHORT_555_RGB:
      return (redA << 7 & 0x7C00) | (greenA << 2 & 0x3E0) | blueA >> 3;
    case egr_SHORT_565_RGB:
      return (redA << 8 & 0xF800) | (greenA << 3 & 0x7E0) | blueA >> 3;
    case egr_LONG_RGB:
      return redA << 16 | greenA << 8 | blueA;
    case egr_LONG_ARGB:
      return uint32{alphaA} << 24 | redA << 16 | greenA << 8 | blueA;
  }
  return 0;
}

FACE_NAMESPACE_END
