/*
 * Turns bitmaps into uncompressed BMP files and back. For writing, the pixel type picks gray or
 * color, and both ways end in writeFile, which puts out the header, the palette and the rows. For
 * reading, readHeader turns down what is not supported, readPalette collects the colors and moves
 * to the pixels, and read unpacks the rows, so the three have to run in this order on the same
 * stream. The caller's bitmap is replaced only after the last row, so an error leaves it as it
 * was.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bmp.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/RgbRow.h"

FACE_NAMESPACE_BEGIN

namespace {

// The stream puts the low byte first, so the file begins with the letters B and M.
constexpr uint16 kMagic = 'B' | 'M' << 8;
constexpr uint32 kInfoSize = 40;
// The fields from magic to dataOffset take 2 + 4 + 2 + 2 + 4 = 14 bytes; those from infoSize on
// take 40.
constexpr uint32 kHeaderSize = 14 + kInfoSize;

// Fields go through the stream one at a time, because the struct in memory may have padding behind
// magic that the file lacks. Reading and writing share forEachField, so the type of a field sets
// its size in the file for both. The defaults describe an uncompressed file without a palette.
struct Header {
  // In the order of the file.
  template <typename Function>
  void forEachField(Function functionA) {
    functionA(magic);
    functionA(fileSize);
    functionA(reserved1);
    functionA(reserved2);
    functionA(dataOffset);
    functionA(infoSize);
    functionA(width);
    functionA(height);
    functionA(planes);
    functionA(bitsPerPixel);
    functionA(compression);
    functionA(imageSize);
    functionA(xResolution);
    functionA(yResolution);
    functionA(colorsUsed);
    functionA(colorsImportant);
  }

  uint16 magic = kMagic;
  uint32 fileSize = 0;
  uint16 reserved1 = 0;
  uint16 reserved2 = 0;
  uint32 dataOffset = kHeaderSize;
  uint32 infoSize = kInfoSize;
  int32 width = 0;
  int32 height = 0;
  uint16 planes = 1;
  uint16 bitsPerPixel = 0;
  uint32 compression = 0;
  uint32 imageSize = 0;
  int32 xResolution = 0;
  int32 yResolution = 0;
  // Not looked at when reading: readPalette works out the number of colors from dataOffset.
  uint32 colorsUsed = 0;
  uint32 colorsImportant = 0;
};

// Rows end at multiples of four bytes.
int64 paddedSize(int64 sizeA) { return (sizeA + 3) / 4 * 4; }

// Writes the header, the palette and the rows from the bottom up. putA gets
// each pixel's color and its bytes in the file.
template <typename Put>
esm_OutStream& writeFile(esm_OutStream& outA, const egr_Bitmap& bitmapA,
                         int32 bytesPerPixelA,
                         const std::vector<uint8>& paletteA, Put putA) {
  // Starts out as zeros, and putA writes only the bytes of pixels, so the padding stays zero in
  // each row. The product is taken in 64 bits because the width times 3 can exceed 32.
  std::vector<uint8> row(paddedSize(int64{bitmapA.width()} * bytesPerPixelA));
  Header header;
  header.width = bitmapA.width();
  header.height = bitmapA.height();
  header.bitsPerPixel = static_cast<uint16>(8 * bytesPerPixelA);
  // The palette stands between the header and the pixels: 256 entries of 4 bytes move them from 54
  // to 1078.
  header.dataOffset += static_cast<uint32>(paletteA.size());
  header.fileSize =
      header.dataOffset + static_cast<uint32>(row.size() * bitmapA.height());
  header.forEachField([&](auto& field) { outA << field; });
  outA.writeBlock(paletteA.data(), static_cast<int64>(paletteA.size()));
  std::vector<ebs_RGBByte> colors(bitmapA.width());
  // A positive height in the header means that the bottom row comes first.
  for (int32 y = bitmapA.height() - 1; y >= 0; --y) {
    egr_getRgbRow(bitmapA, y, colors.data());
    uint8* bytes = row.data();
    for (const ebs_RGBByte& color : colors) {
      putA(color, bytes);
      bytes += bytesPerPixelA;
    }
    outA.writeBlock(row.data(), static_cast<int64>(row.size()));
  }
  return outA;
}

// Both writers call this before they put out anything, so a refused bitmap leaves no half file in
// the stream.
void refuseBitMask(const char* functionA, const egr_Bitmap& bitmapA) {
  if (bitmapA.pixelType() != egr_BIT_MASK) return;
  throw ert_NotImplementedError(
      "esm_OutStream& egr_Bmp::%s( esm_OutStream& outA, const egr_Bitmap& "
      "bitmapA ): pixel type '%s' is not yet implemented",
      functionA, egr_string(bitmapA.pixelType()).c_str());
}

constexpr char kRead[] =
    "void egr_Bmp::read( esm_InStream& inA, egr_Bitmap& bitmapA )";

Header readHeader(esm_InStream& inA) {
  Header header;
  header.forEachField([&](auto& field) { inA >> field; });
  if (header.magic != kMagic) {
    throw ert_Error("%s: wrong magic number, file is not bmp type", kRead);
  }
  // The palette is taken to begin at byte 54, which holds only for an info header of this size.
  if (header.infoSize != kInfoSize) {
    throw ert_Error("%s: wrong size of info header (%u != %u)", kRead,
                    header.infoSize, kInfoSize);
  }
  if (header.planes != 1) {
    throw ert_Error("%s: more than one color plane (%d)", kRead, header.planes);
  }
  if (header.compression != 0) {
    throw ert_Error("%s: compressed bitmaps are not supported", kRead);
  }
  // A negative height is how the format marks rows that run from the top down.
  if (header.height < 0) {
    throw ert_Error("%s: rows from the top down are not supported", kRead);
  }
  const int32 bits = header.bitsPerPixel;
  if (bits != 1 && bits != 4 && bits != 8 && bits != 24) {
    throw ert_Error(
        "esm_InStream& egr_Bmp::read24Bit( esm_InStream& inA, egr_Bitmap& "
        "bitmapA ): wrong color depth (%d)",
        bits);
  }
  return header;
}

// Leaves the stream where the rows begin.
std::vector<uint32> readPalette(esm_InStream& inA, const Header& headerA) {
  // 2, 16 or 256 colors for 1, 4 or 8 bits, and none for 24.
  const int64 maxSize =
      headerA.bitsPerPixel < 24 ? 1 << headerA.bitsPerPixel : 0;
  // The bytes between the header and the pixels. An offset below 54 makes this negative; the
  // palette is then taken to be full, with the pixels right behind it.
  const int64 room = int64{headerA.dataOffset} - kHeaderSize;
  // With the pixels at 62 there is room for 8 bytes, so an 8-bit file has 2 colors and not 256.
  const bool isShort = room >= 0 && room / 4 < maxSize;
  std::vector<uint32> palette(isShort ? room / 4 : maxSize);
  for (uint32& color : palette) {
    uint8 entry[4];
    inA.readBlock(entry, sizeof(entry));
    // The file stores blue, green, red and a byte that is not used.
    color = egr_compose(egr_LONG_RGB, entry[2], entry[1], entry[0], 255);
  }
  // What is left before the pixels once the palette is read: with an offset of 1080 and 256
  // colors, 1026 - 1024 = 2 bytes. It is checked against the rest of the stream before seeking,
  // and a negative gap moves nothing.
  const int64 gap = room - 4 * static_cast<int64>(palette.size());
  if (gap > inA.remaining()) {
    throw ert_Error("%s: pixels begin at %u, after the end", kRead,
                    headerA.dataOffset);
  }
  if (gap > 0) inA.seekg(gap, SEEK_CUR);
  return palette;
}

// The grays may come in any order, since read stores the color found in the palette and not its
// index. Multiplying by 0x010101 repeats the low byte in all three channels, so 0x7F has to give
// 0x7F7F7F.
bool isGray(const std::vector<uint32>& paletteA) {
  return paletteA.size() == 256 &&
         std::all_of(paletteA.begin(), paletteA.end(), [](uint32 color) {
           return color == (color & 0xFF) * 0x010101;
         });
}

}  // namespace

esm_OutStream& egr_Bmp::write(esm_OutStream& outA, const egr_Bitmap& bitmapA) {
  return bitmapA.pixelType() == egr_BYTE_GRAY ? write8Bit(outA, bitmapA)
                                              : write24Bit(outA, bitmapA);
}

esm_OutStream& egr_Bmp::write8Bit(esm_OutStream& outA,
                                  const egr_Bitmap& bitmapA) {
  refuseBitMask("write8Bit", bitmapA);
  std::vector<uint8> palette;
  // Entry i is the gray i, so the gray of a pixel can be written directly as its index.
  for (int32 gray = 0; gray < 256; ++gray) {
    palette.insert(palette.end(), 3, static_cast<uint8>(gray));
    palette.push_back(0);
  }
  return writeFile(
      outA, bitmapA, 1, palette,
      [](const ebs_RGBByte& color, uint8* bytes) { *bytes = color.gray(); });
}

esm_OutStream& egr_Bmp::write24Bit(esm_OutStream& outA,
                                   const egr_Bitmap& bitmapA) {
  refuseBitMask("write24Bit", bitmapA);
  return writeFile(outA, bitmapA, 3, {},
                   [](const ebs_RGBByte& color, uint8* bytes) {
                     bytes[0] = color.b;
                     bytes[1] = color.g;
                     bytes[2] = color.r;
                   });
}

esm_InStream& egr_Bmp::read(esm_InStream& inA, egr_Bitmap& bitmapA) {
  const Header header = readHeader(inA);
  const std::vector<uint32> palette = readPalette(inA, header);
  const int32 bits = header.bitsPerPixel;
  // The bytes that hold pixels, without padding: 3 pixels of 4 bits are 12 bits and take 2 bytes.
  const int64 rowSize = (int64{header.width} * bits + 7) / 8;
  egr_Bitmap bitmap;
  // Gets the bytes a row takes in the file and those left in the stream, so that a size the data
  // cannot fill is refused before any row is read.
  bitmap.createToFill(isGray(palette) ? egr_BYTE_GRAY : egr_LONG_RGB,
                      header.width, header.height, 2, rowSize, inA.remaining());
  // Without rows no buffer is needed, however large a width the header claims.
  std::vector<uint8> row(bitmap.height() > 0 ? rowSize : 0);
  for (int32 y = bitmap.height() - 1; y >= 0; --y) {
    inA.readBlock(row.data(), rowSize);
    for (int32 x = 0; x < bitmap.width(); ++x) {
      if (bits == 24) {
        const uint8* const bytes = &row[int64{x} * 3];
        bitmap.setPixel(x, y, bytes[2] << 16 | bytes[1] << 8 | bytes[0]);
        continue;
      }
      // The leftmost pixel of a byte is in its highest bits.
      const int64 bit = int64{x} * bits;
      // With 4 bits, pixel 1 starts at bit 4 and is shifted by 8 - 4 - 4 = 0, so 0x1F yields 1 for
      // pixel 0 and 15 for pixel 1. With 8 bits the shift is 0 and the mask 255.
      const uint32 index =
          row[bit / 8] >> (8 - bits - bit % 8) & ((1 << bits) - 1);
      // A short palette does not cover each index its bits can express.
      if (index >= palette.size()) {
        throw ert_Error("%s: color %u is not in the palette of %zu", kRead,
                        index, palette.size());
      }
      bitmap.setPixel(x, y, palette[index]);
    }
    // The last row often ends without padding.
    uint8 padding[3];
    // At most 3 bytes, so the array suffices. Unlike readBlock above, this call lets the stream
    // end early.
    inA._read(padding, paddedSize(rowSize) - rowSize);
  }
  bitmapA = std::move(bitmap);
  return inA;
}

FACE_NAMESPACE_END
