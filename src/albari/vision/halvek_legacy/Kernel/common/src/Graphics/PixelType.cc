/*
 * Gives the bit depth and the name of a pixel type, and finds a type by its name. One table serves
 * all three functions and carries the error texts for unknown numbers and names.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/PixelType.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr ebs_EnumNames<egr_PixelType> kNames = {
    {{egr_BIT_MASK, "egr_BIT_MASK"},
     {egr_BYTE_GRAY, "egr_BYTE_GRAY"},
     {egr_SHORT_555_RGB, "egr_SHORT_555_RGB"},
     {egr_SHORT_565_RGB, "egr_SHORT_565_RGB"},
     {egr_LONG_RGB, "egr_LONG_RGB"},
     {egr_LONG_ARGB, "egr_LONG_ARGB"}},
    "ebs_String egr_string( egr_PixelType pixelTypeA ): invalid type number "
    "'%i'",
    "egr_PixelType egr_pixelType( const ebs_String& stringA ): invalid string "
    "'%s'"};

}  // namespace

int32 egr_bitsPerPixel(egr_PixelType pixelTypeA) {
  kNames.name(pixelTypeA);  // Raises for others.
  // Indexed by the type's number, so the order has to follow the enum.
  constexpr int32 kBits[] = {1, 8, 16, 16, 32, 32};
  return kBits[pixelTypeA];
}

ebs_String egr_string(egr_PixelType pixelTypeA) {
  return kNames.name(pixelTypeA);
}

egr_PixelType egr_pixelType(const ebs_String& stringA) {
  return kNames.value(stringA);
}

FACE_NAMESPACE_END
