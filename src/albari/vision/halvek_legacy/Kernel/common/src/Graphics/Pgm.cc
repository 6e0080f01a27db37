/*
 * Converts gray bitmaps to and from binary PGM data. The helpers shared with PPM handle the
 * header, steered by kFormat, and the rows are then copied straight between stream and bitmap,
 * width() bytes at a time.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Pgm.h"

#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Pnm.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr egr_PnmFormat kFormat = {
    "egr_Pgm",
    "PGM",
    '5',
    egr_BYTE_GRAY,
    1,
    "File    : Kernel/common/src/Graphics/Pgm\nLine    : 250\nMessage : "
    "ERROR.Attempting to write non-greyscale bitmap"};

}  // namespace

bool egr_Pgm::isPgm(esm_InStream& inA) { return egr_isPnm(inA, kFormat); }

esm_InStream& egr_Pgm::read(esm_InStream& inA, egr_Bitmap& bitmapA) {
  egr_Bitmap bitmap;
  egr_readPnmHeader(inA, kFormat, bitmap);
  for (int32 y = 0; y < bitmap.height(); ++y) {
    inA.readBlock(bitmap.row(y), bitmap.width());
  }
  // Handed over after the last row, so an exception on the way leaves the caller's bitmap as it
  // was.
  bitmapA = std::move(bitmap);
  return inA;
}

esm_OutStream& egr_Pgm::write(esm_OutStream& outA, const egr_Bitmap& bitmapA) {
  egr_writePnmHeader(outA, kFormat, bitmapA);
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    outA.writeBlock(bitmapA.row(y), bitmapA.width());
  }
  return outA;
}

FACE_NAMESPACE_END
