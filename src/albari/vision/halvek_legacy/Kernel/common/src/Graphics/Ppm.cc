/*
 * Converts egr_LONG_RGB bitmaps to and from binary PPM data. The shared helpers handle the header,
 * and each row passes through a buffer of RGB triples, because pixels take four bytes in the
 * bitmap but three in the file.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Ppm.h"

#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Pnm.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/RgbRow.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr egr_PnmFormat kFormat = {
    "egr_Ppm",
    "PPM",
    '6',
    egr_LONG_RGB,
    3,
    "File    : Kernel/common/src/Graphics/Ppm\nLine    : 249\nMessage : "
    "ERROR.Attempting to write improper bitmap"};

}  // namespace

bool egr_Ppm::isPpm(esm_InStream& inA) { return egr_isPnm(inA, kFormat); }

esm_InStream& egr_Ppm::read(esm_InStream& inA, egr_Bitmap& bitmapA) {
  egr_Bitmap bitmap;
  egr_readPnmHeader(inA, kFormat, bitmap);
  std::vector<ebs_RGBByte> row(bitmap.width());
  for (int32 y = 0; y < bitmap.height(); ++y) {
    // Fills the buffer as raw bytes, so ebs_RGBByte has to be exactly three bytes in the file's
    // order.
    inA.readBlock(row.data(), int64{3} * bitmap.width());
    // The alpha of 0 has no effect, as egr_LONG_RGB ignores it.
    egr_setRgbRow(bitmap, y, row.data(), 0);
  }
  bitmapA = std::move(bitmap);
  return inA;
}

esm_OutStream& egr_Ppm::write(esm_OutStream& outA, const egr_Bitmap& bitmapA) {
  // Stands before the header is written, so that a refusal leaves the stream untouched.
  if (bitmapA.alignmentExponent() != 2) {
    throw ert_NotImplementedError(
        "esm_OutStream& egr_Ppm::write( esm_OutStream& outA, const egr_Bitmap& "
        "bitmapA ) const: Handling of alignment exponents != 2 not "
        "implemented");
  }
  egr_writePnmHeader(outA, kFormat, bitmapA);
  std::vector<ebs_RGBByte> row(bitmapA.width());
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    egr_getRgbRow(bitmapA, y, row.data());
    outA.writeBlock(row.data(), int64{3} * bitmapA.width());
  }
  return outA;
}

FACE_NAMESPACE_END
