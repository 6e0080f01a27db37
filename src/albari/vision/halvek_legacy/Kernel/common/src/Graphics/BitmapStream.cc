/*
 * Writes and reads bitmaps in the format that the stream's io type names. Text and binary are
 * handled here, while TIFF, BMP, PGM and PPM go to their own classes, and the remaining types end
 * in an exception. Both own forms start with a version line, followed by width, height, pixel
 * type, alignment exponent and pixels, and the reader takes them in the order in which the writer
 * put them. A change to one side therefore needs the same change on the other.
 */
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bmp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Pgm.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Ppm.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Tiff.h"

// How bitmaps write and read themselves.

FACE_NAMESPACE_BEGIN

namespace {

// Text and binary share this number, and it is passed both when the version line is written and
// when it is read.
constexpr int32 kVersion = 100;

// A digit and a blank.
constexpr int64 kMinBytesPerPixelAsText = 2;

}  // namespace

esm_OutStream& egr_Bitmap::write(esm_OutStream& outA) const {
  switch (outA.ioType()) {
    case esm_IO_TEXT:
      writeText(outA);
      return outA;
    case esm_IO_BINARY:
      writeBinary(outA);
      return outA;
    case esm_IO_TIFF:
      return writeTiff(outA, false);
    case esm_IO_BMP:
      return egr_Bmp::write(outA, *this);
    case esm_IO_JPEG:
      throw ert_NotImplementedError(
          "esm_OutStream& egr_Bitmap::writeJpg( esm_OutStream& outA, int32 "
          "qualityA ) const: not implemented for given io type");
    case esm_IO_TIFF_LZW:
      throw esm_Error(
          "egr_Bitmap::write( esm_OutStream& outA ) const:\nCreation of LZW "
          "image types is diabled");
    case esm_IO_GIF:
      throw ert_NotImplementedError(
          "esm_OutStream& egr_Bitmap::write(esm_OutStream& outA ) const: GIF "
          "format is not supported yet ");
    case esm_IO_PNG:
      throw ert_NotImplementedError(
          "esm_OutStream& egr_Bitmap::write(esm_OutStream& outA ) const: PNG "
          "format is not supported yet ");
    case esm_IO_PGM:
      // The pixels are not converted for the format: PGM takes gray bitmaps and PPM LONG_RGB ones,
      // so a caller with another type has to convert first.
      if (pixelType() == egr_BYTE_GRAY) return egr_Pgm::write(outA, *this);
      throw ert_Error(
          "esm_OutStream& egr_Bitmap::write( esm_OutStream& outA ) const: pgm "
          "format does not support writing bitmap of pixeltype '%s'",
          egr_string(pixelType()).c_str());
    case esm_IO_PPM:
      if (pixelType() == egr_LONG_RGB) return egr_Ppm::write(outA, *this);
      throw ert_Error(
          "esm_OutStream& egr_Bitmap::write( esm_OutStream& outA ) const: ppm "
          "format does not support writing bitmap of pixeltype '%s'",
          egr_string(pixelType()).c_str());
    default:
      throw esm_Error(
          "egr_Bitmap::write( esm_OutStream& outA ) const: unsupported io "
          "type");
  }
}

esm_OutStream& egr_Bitmap::writeTiff(esm_OutStream& outA, bool lzwCmprA) const {
  if (lzwCmprA) {
    throw esm_Error(
        "esm_OutStream& egr_Bitmap::writeTiff( esm_OutStream& outA, bool "
        "lzwCmprA ) const:\nCreation of LZW image types is diabled");
  }
  // lzwCmprA is false whenever this line is reached.
  return egr_Tiff::write(outA, *this, lzwCmprA);
}

esm_InStream& egr_Bitmap::read(esm_InStream& inA) {
  // Reading fills a local bitmap that is moved into this one at the end. If a reader throws
  // halfway, this bitmap keeps its old content.
  egr_Bitmap bitmap;
  switch (inA.ioType()) {
    case esm_IO_TEXT:
      bitmap.readText(inA);
      break;
    case esm_IO_BINARY:
      bitmap.readBinary(inA);
      break;
    case esm_IO_TIFF:
      egr_Tiff::read(inA, bitmap);
      break;
    case esm_IO_BMP:
      egr_Bmp::read(inA, bitmap);
      break;
    case esm_IO_GIF:
      throw ert_NotImplementedError(
          "esm_InStream& egr_Bitmap::read(  esm_InStream& inA ): not "
          "implemented for GIF format");
    case esm_IO_PNG:
      throw ert_NotImplementedError(
          "esm_InStream& egr_Bitmap::read( esm_InStream& inA ): not "
          "implemented for PNG format");
    case esm_IO_PGM:
      // The stream is checked before the reader gets it, so a mismatch is reported as a type that
      // is not implemented.
      if (!egr_Pgm::isPgm(inA)) {
        throw ert_NotImplementedError(
            "esm_InStream& egr_Bitmap::read( esm_InStream& inA ): not "
            "implemented for io type esm_IO_PGM");
      }
      egr_Pgm::read(inA, bitmap);
      break;
    case esm_IO_PPM:
      if (!egr_Ppm::isPpm(inA)) {
        throw ert_NotImplementedError(
            "esm_InStream& egr_Bitmap::read( esm_InStream& inA ): not "
            "implemented for io type esm_IO_PPM");
      }
      egr_Ppm::read(inA, bitmap);
      break;
    default:
      throw ert_NotImplementedError(
          "esm_InStream& egr_Bitmap::read(  esm_InStream& inA ): not "
          "implemented for given io type");
  }
  *this = std::move(bitmap);
  return inA;
}

void egr_Bitmap::writeText(esm_OutStream& outA) const {
  ebs_writeVersionLine(outA, staticClassId(), kVersion);
  // readText expects these labels up to the equals sign, so their wording is part of the format.
  // The first row of pixels follows on the line of the last label: a gray bitmap of 2 by 1 with
  // pixels 7 and 9 ends in "7 9 " and a line break.
  outA << "width =              " << width() << "\n"
       << "height =             " << height() << "\n"
       << "pixel type =         " << egr_string(pixelType()).c_str() << "\n"
       << "alignment exponent = " << alignmentExponent() << "\n"
       << "array =              ";
  for (int32 y = 0; y < height(); ++y) {
    for (int32 x = 0; x < width(); ++x) outA << pixel(x, y) << " ";
    outA << "\n";
  }
}

void egr_Bitmap::readText(esm_InStream& inA) {
  ebs_readVersionLine(inA, staticClassId(), kVersion);
  int32 width, height, alignmentExponent;
  ebs_String pixelType;
  inA.expect("width =");
  inA >> width;
  inA.expect("height =");
  inA >> height;
  inA.expect("pixel type =");
  pixelType.readToken(inA);
  inA.expect("alignment exponent =");
  inA >> alignmentExponent;
  // A row of 3 pixels takes at least 6 bytes as text, and this minimum goes along with the number
  // of bytes left in the stream. The constant has 64 bits, so the product cannot overflow for a
  // large width.
  createToFill(egr_pixelType(pixelType), width, height, alignmentExponent,
               width * kMinBytesPerPixelAsText, inA.remaining());
  inA.expect("array =");
  // The local width and height hide the methods of the same name, hence this->.
  for (int32 y = 0; y < this->height(); ++y) {
    for (int32 x = 0; x < this->width(); ++x) {
      inA.skipBlanksAndComments();
      // The position is taken after blanks and comments have been skipped. If it is still the same
      // after the extraction, no number was there; taken earlier, skipped blanks would pass for a
      // pixel.
      const int64 start = inA.tellg();
      uint32 value;
      inA >> value;
      if (inA.tellg() == start) {
        inA.raiseParseError(
            "esm_InStream& egr_Bitmap::read( esm_InStream& inA ): pixel %i of "
            "row %i is missing",
            x, y);
      }
      setPixel(x, y, value);
    }
  }
}

// All forms but text hold the pixels as they are, padding included.
void egr_Bitmap::writeBinary(esm_OutStream& outA) const {
  ebs_writeVersionLine(outA, staticClassId(), kVersion);
  // The pixel type is stored as a number here, whereas text has its name. The alignment exponent
  // must be stored as well, because the block below includes the padding and its size depends on
  // it.
  outA << width() << height() << int32{pixelType()} << alignmentExponent();
  outA.writeBlock(dataE, size());
}

void egr_Bitmap::readBinary(esm_InStream& inA) {
  ebs_readVersionLine(inA, staticClassId(), kVersion);
  int32 width, height, pixelType, alignmentExponent;
  inA >> width >> height >> pixelType >> alignmentExponent;
  // Works out the length of a row, padding included, before the bitmap is created. Unlike text,
  // where a minimum is estimated, the stream must hold exactly this many bytes per row.
  const Form form(static_cast<egr_PixelType>(pixelType), width, height,
                  alignmentExponent);
  createToFill(form.pixelType, width, height, alignmentExponent,
               form.bytesPerRow, inA.remaining());
  // size() belongs to the bitmap just created from the stored values, so it matches the block that
  // writeBinary wrote for the same form.
  inA.readBlock(dataE, size());
}

FACE_NAMESPACE_END
