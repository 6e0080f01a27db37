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

FACE_NAMESPACE_END
