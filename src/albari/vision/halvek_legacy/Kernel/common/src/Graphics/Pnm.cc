/*
 * Parses and writes the header that binary PGM and PPM data share; an egr_PnmFormat supplies the
 * digit, pixel type and names. Reading checks the signature, takes three numbers and creates the
 * bitmap, after which the caller reads the pixels from the same stream.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Pnm.h"

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

// Bounds runs of leading zeros, which the check for large values would never stop.
constexpr int32 kMaxDigits = 1023;

// For the errors.
ebs_String readSignature(const egr_PnmFormat& formatA) {
  return ebs_format(
      "esm_InStream& %s::read( esm_InStream& inA, egr_Bitmap& bitmapA ) const "
      ")",
      formatA.className);
}

[[noreturn]] void raiseCorrupt(const egr_PnmFormat& formatA) {
  throw ert_NotImplementedError("%s: Corrupt %s header",
                                readSignature(formatA).c_str(), formatA.name);
}

// Reads decimal digits up to a blank, which stays in the stream. A comment inside a number does
// not end it: "2#c", a line feed and "55" give 255.
int32 readNumber(esm_InStream& inA, const egr_PnmFormat& formatA) {
  inA.skipBlanksAndComments();
  int64 number = 0;
  int32 digits = 0;
  while (inA._peek() > ' ') {
    if (inA._peek() == '#') {
      inA.skipBlanksAndComments();
      continue;
    }
    const int32 digit = inA.get() - '0';
    number = number * 10 + digit;
    // Checked after each digit, so number cannot overflow its 64 bits.
    if (digit < 0 || digit > 9 || ++digits > kMaxDigits ||
        number > std::numeric_limits<int32>::max()) {
      raiseCorrupt(formatA);
    }
  }
  // A number that touches the end of the stream is corrupt too, since a blank has to follow it.
  if (digits == 0 || inA.eof()) raiseCorrupt(formatA);
  return static_cast<int32>(number);
}

}  // namespace

bool egr_isPnm(esm_InStream& inA, const egr_PnmFormat& formatA) {
  uint8 start[2];
  return inA._peek(start, sizeof(start)) == sizeof(start) &&
         (start[0] == 'P' || start[0] == 'p') && start[1] == formatA.digit;
}

void egr_readPnmHeader(esm_InStream& inA, const egr_PnmFormat& formatA,
                       egr_Bitmap& bitmapA) {
  if (!egr_isPnm(inA, formatA)) {
    throw ert_NotImplementedError("%s: This is not a binary %s file",
                                  readSignature(formatA).c_str(), formatA.name);
  }
  inA.get();
  inA.get();
  const int32 width = readNumber(inA, formatA);
  const int32 height = readNumber(inA, formatA);
  if (readNumber(inA, formatA) > 255) {
    throw ert_NotImplementedError(
        "%s: %s files with two bytes for each value "
        "are not supported",
        readSignature(formatA).c_str(), formatA.name);
  }
  // One blank ends the header, with CR LF counted as one. Skipping blanks freely would swallow
  // pixels of value 10.
  if (inA.get() == '\r' && inA._peek() == '\n') inA.get();
  bitmapA.createToFill(formatA.pixelType, width, height, 2,
                       int64{width} * formatA.bytesPerPixel, inA.remaining());
}

void egr_writePnmHeader(esm_OutStream& outA, const egr_PnmFormat& formatA,
                        const egr_Bitmap& bitmapA) {
  // Checked before any output, so a refused bitmap leaves no partial header.
  if (bitmapA.pixelType() != formatA.pixelType) {
    throw ert_Error(
        "Function: esm_OutStream& %s::write( esm_OutStream& outA, const "
        "egr_Bitmap& bitmapA ) const\n%s\n",
        formatA.className, formatA.writeError);
  }
  outA << ebs_format("P%c\n#\n%d %d\n255\n", formatA.digit, bitmapA.width(),
                     bitmapA.height())
              .c_str();
}

FACE_NAMESPACE_END
