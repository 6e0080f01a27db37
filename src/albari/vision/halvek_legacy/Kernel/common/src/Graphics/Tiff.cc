/*
 * Reads and writes uncompressed TIFF data with one image directory. For reading, File loads the
 * stream into memory and finds the directory, then the check functions refuse layouts that are not
 * handled, and egr_Tiff::read() copies the strips into a bitmap. File offsets are indexes into
 * that memory, and data() checks them against the areas around the directory. Writing goes
 * straight to the stream, so all offsets are computed before the first byte.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Tiff.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/RgbRow.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr uint16 kMagic = 42;
constexpr int64 kHeaderSize = 8;
// Two bytes each for tag and type, then four each for count and value.
constexpr int64 kEntrySize = 12;
constexpr uint32 kBitsPerSample = 8;
constexpr uint32 kNoCompression = 1;
constexpr uint32 kSeparatePlanes = 2;
// Covers all values of a byte, so a pixel can index the palette without a check.
constexpr uint32 kPaletteSize = 256;

enum Tag : uint16 {
  kImageWidth = 256,
  kImageLength = 257,
  kBitsPerSampleTag = 258,
  kCompression = 259,
  kPhotometric = 262,
  kStripOffsets = 273,
  kSamplesPerPixel = 277,
  kRowsPerStrip = 278,
  kStripByteCounts = 279,
  kPlanarConfiguration = 284,
  kColorMap = 320,
  kFileSize = 37502,  // Our own. Other data may follow the file in a stream.
};

// readPhotometric() tests for a range, so these numbers have to stay contiguous.
enum Photometric : uint32 { kBlackIsZero = 1, kRgb = 2, kPalette = 3 };

// The value keeps its four bytes as they stand in the file. Whether they are numbers or an offset
// depends on type and count, so number() decodes them later.
struct Entry {
  uint16 tag;
  egr_TiffType type;
  uint32 count;
  uint32 value;
};

// A file in memory. Values and pixels may lie before or after the directory,
// but not in it.
class File {
 public:
  explicit File(esm_InStream& inA);

  int64 size() const { return static_cast<int64>(bytesE.size()); }
  // Null if the directory does not have it.
  const Entry* find(Tag tagA) const;
  const Entry& get(Tag tagA) const;
  uint32 getNumber(Tag tagA) const { return number(get(tagA), 0); }
  uint32 getNumber(Tag tagA, uint32 defaultA) const {
    return find(tagA) != nullptr ? getNumber(tagA) : defaultA;
  }
  // One of the entry's values.
  uint32 number(const Entry& entryA, uint32 indexA) const;
  // Points to rowsA rows of rowSizeA bytes inside bytesE, or raises if they are not all there. The
  // pointer is good as long as the File lives.
  const uint8* data(uint32 offsetA, int64 rowSizeA, int64 rowsA = 1) const;

 private:
  void load(esm_InStream& inA, int64 endA);
  // Both overloads depend on isBigEndianE, which the constructor has to set before their first
  // use.
  uint32 decode(const uint8* bytesA, int32 sizeA) const;
  uint32 decode(int64 offsetA, int32 sizeA) const {
    return decode(&bytesE[offsetA], sizeA);
  }

  // Begins with the first header byte, so a file offset is an index here.
  std::vector<uint8> bytesE;
  bool isBigEndianE = false;
  int64 directoryStartE = 0;
  int64 directoryEndE = 0;
  std::vector<Entry> entriesE;
};

// Loads in stages, because each part tells where the next ends: the header gives the directory's
// offset, its count gives its length, and its entries may give the length of the file.
File::File(esm_InStream& inA) {
  load(inA, kHeaderSize);
  isBigEndianE = bytesE[0] == 'M';
  if ((bytesE[0] != 'I' && !isBigEndianE) || decode(2, 2) != kMagic) {
    throw ert_Error(
        "egr_Tiff::readHeader: wrong magic number, file is not in TIFF format");
  }
  directoryStartE = decode(4, 4);
  if (directoryStartE < kHeaderSize) {
    throw ert_Error("egr_Tiff::readHeader: directory at %lli is in the header",
                    directoryStartE);
  }
  load(inA, directoryStartE + 2);
  const uint32 count = decode(directoryStartE, 2);
  // A directory at 8 with 9 entries has its last entry end at 8 + 2 + 108 = 118, and ends itself
  // at 122, after the offset of a next directory.
  const int64 entriesEnd = directoryStartE + 2 + count * kEntrySize;
  directoryEndE = entriesEnd + 4;
  load(inA, directoryEndE);
  for (int64 at = directoryStartE + 2; at < entriesEnd; at += kEntrySize) {
    Entry entry;
    entry.tag = static_cast<uint16>(decode(at, 2));
    entry.type = static_cast<egr_TiffType>(decode(at + 2, 2));
    entry.count = decode(at + 4, 4);
    // Copied without decoding: a SHORT uses the first two of these bytes in either byte order.
    std::memcpy(&entry.value, &bytesE[at + 8], sizeof(entry.value));
    entriesE.push_back(entry);
  }
  if (decode(entriesEnd, 4) != 0) {
    throw ert_Error(
        "void egr_Tiff::read( esm_InStream& inA, egr_Bitmap& bitmapA ): stream "
        "contains more than one image file directory (%u) and is most probably "
        "messed up",
        decode(entriesEnd, 4));
  }
  // The stream now stands at directoryEndE, so the rest of it follows from there.
  const int64 streamEnd = directoryEndE + inA.remaining();
  // With our own entry, reading stops at the end of the file and leaves what follows in the
  // stream. Without it, all the rest is taken as part of the file.
  const int64 fileEnd =
      find(kFileSize) != nullptr ? getNumber(kFileSize) : streamEnd;
  // A size that ends before the directory or after the stream is moved to the nearer limit instead
  // of raising.
  load(inA, std::clamp(fileEnd, directoryEndE, streamEnd));
}

// Up to that offset, which has to be in the stream.
void File::load(esm_InStream& inA, int64 endA) {
  const int64 start = size();
  // Checked before the resize, so that a huge offset in a short file raises instead of claiming
  // memory for it.
  if (endA - start > inA.remaining()) {
    throw ert_Error(
        "void egr_Tiff::read( esm_InStream& inA, egr_Bitmap& bitmapA ): file "
        "ends after %lli bytes, but its directory should end at %lli",
        start + inA.remaining(), endA);
  }
  bytesE.resize(endA);
  inA.readBlock(bytesE.data() + start, endA - start);
}

const Entry* File::find(Tag tagA) const {
  // Takes the first entry if a tag occurs twice. The result points into entriesE, which no longer
  // grows once the constructor has filled it.
  const auto entry =
      std::find_if(entriesE.begin(), entriesE.end(),
                   [&](const Entry& e) { return e.tag == tagA; });
  return entry != entriesE.end() ? &*entry : nullptr;
}

const Entry& File::get(Tag tagA) const {
  if (const Entry* const entry = find(tagA)) return *entry;
  throw ert_Error("egr_Tiff::parseEntry: entry %d is missing", tagA);
}

uint32 File::decode(const uint8* bytesA, int32 sizeA) const {
  uint32 value = 0;
  for (int32 i = 0; i < sizeA; ++i) {
    // Takes the highest byte first. The bytes 2A 00 give 42 in a little-endian file, and 00 2A in
    // a big-endian one.
    value = value << 8 | bytesA[isBigEndianE ? i : sizeA - 1 - i];
  }
  return value;
}

uint32 File::number(const Entry& entryA, uint32 indexA) const {
  const int64 length = egr_Tiff::getTypeLength(entryA.type);
  // Types of eight bytes do not fit the result.
  if (indexA >= entryA.count || length > 4) {
    throw ert_Error("egr_Tiff::parseEntry: entry %d has no number %u",
                    entryA.tag, indexA);
  }
  // What fits stands in place of the offset, from its first byte on.
  const uint8* values = reinterpret_cast<const uint8*>(&entryA.value);
  // Three SHORTs take 6 bytes, so the value is an offset to them; one or two stand in the entry
  // itself. The product is computed in 64 bits, so a large count cannot wrap.
  if (entryA.count * length > 4) {
    values = data(decode(values, 4), entryA.count * length);
  }
  return decode(values + indexA * length, static_cast<int32>(length));
}

const uint8* File::data(uint32 offsetA, int64 rowSizeA, int64 rowsA) const {
  // The directory splits the file into two areas, and a block has to lie in one of them. Offsets
  // into the header or the directory are refused below.
  const bool isAfter = offsetA >= directoryEndE;
  if (isAfter && offsetA >= size()) {
    throw ert_Error(
        "void egr_Tiff::memSeek( int32 offsetA ): offset points to "
        "unresolvable position:\n"
        "    offset                 = %u\n"
        "    start of post IFD data = %lli\n"
        "    size of post IFD data  = %lli\n",
        offsetA, directoryEndE, size() - directoryEndE);
  }
  if (!isAfter && (offsetA < kHeaderSize || offsetA >= directoryStartE)) {
    throw ert_Error(
        "void egr_Tiff::memSeek( int32 offsetA ): offset points to "
        "unresolvable position:\n"
        "    offset                 = %u\n"
        "    start of pre IFD data  = %lli\n"
        "    size of pre IFD data   = %lli\n"
        "    start of post IFD data = %lli",
        offsetA, kHeaderSize, directoryStartE - kHeaderSize, directoryEndE);
  }
  // At least 1 after the checks above. Data before the directory must end where it starts, not at
  // the end of the file.
  const int64 room = (isAfter ? size() : directoryStartE) - offsetA;
  if (rowsA * rowSizeA > room) {
    // The first row that is not there, or not whole.
    const int64 row = offsetA + room / rowSizeA * rowSizeA;
    // With 10 bytes of room, rows of 5 put the missing row at offset 10, and its start is
    // reported. Rows of 4 leave 2 bytes of a third, and its would-be end at 11 is reported. A row
    // size of 0 cannot get here, as the product would not exceed the room.
    const bool isMissing = room % rowSizeA == 0;
    throw ert_Error(
        "void egr_Tiff::readFromMemory( char* bufferA, int32 numberOfBytesA ): "
        "%s is not resolvable: \n"
        "    %-22s = %lli\n"
        "    start of pre IFD data  = %lli\n"
        "    end of pre IFD data   = %lli\n"
        "    start of post IFD data = %lli\n"
        "    end of post IFD data  = %lli",
        isMissing ? "pointer" : "end of data region",
        isMissing ? "dataPtr" : "endPtr", isMissing ? row : row + rowSizeA - 1,
        kHeaderSize, directoryStartE - 1, directoryEndE, size() - 1);
  }
  return &bytesE[offsetA];
}

void checkBitsPerSample(const File& fileA) {
  const Entry* const entry = fileA.find(kBitsPerSampleTag);
  if (entry == nullptr) return;
  if (entry->count != 1 && entry->count != 3) {
    throw ert_Error(
        "egr_Tiff::parseEntry: unhandled number of bits per sample entries "
        "(%u)",
        entry->count);
  }
  // One entry stands for a single channel or for all of them, three for a color each. All have to
  // be 8, as the pixel loops take one byte for each sample.
  for (uint32 i = 0; i < entry->count; ++i) {
    const uint32 bits = fileA.number(*entry, i);
    if (bits == kBitsPerSample) continue;
    if (entry->count == 1) {
      throw ert_Error(
          "egr_Tiff::parseEntry: image has different color depth, %u != %u",
          bits, kBitsPerSample);
    }
    throw ert_Error(
        "egr_Tiff::parseEntry: different color depth in components of 24-bit "
        "bitmap, component: %u has color depth: %u instead of %u",
        i, bits, kBitsPerSample);
  }
}

// Refuses what read() cannot decode and returns how samples are to be understood. Without a
// compression entry the data counts as uncompressed, but the photometric entry has to be there.
uint32 readPhotometric(const File& fileA) {
  const uint32 compression = fileA.getNumber(kCompression, kNoCompression);
  if (compression != kNoCompression) {
    throw ert_Error(
        "egr_Tiff::parseEntry: image is compressed using compression type %u",
        compression);
  }
  const uint32 photometric = fileA.getNumber(kPhotometric);
  if (photometric < kBlackIsZero || photometric > kPalette) {
    throw ert_Error(
        "egr_Tiff::parseEntry: TIFF photometric interpretation type (%u) not "
        "implemented",
        photometric);
  }
  // Gray and palette images have one sample for each pixel, so the arrangement of planes does not
  // matter to them.
  if (photometric == kRgb &&
      fileA.getNumber(kPlanarConfiguration, 0) == kSeparatePlanes) {
    throw ert_Error(
        "egr_Tiff::parseEntry: separate color planes are not implemented");
  }
  if (photometric != kPalette && fileA.find(kColorMap) != nullptr) {
    throw ert_Error(
        "egr_Tiff::parseEntry: colormap without correct photometric "
        "interpretation");
  }
  return photometric;
}

// Turns the color map into 256 pixels of the form 0x00RRGGBB, which read() can store in an
// egr_LONG_RGB bitmap as they are.
std::vector<uint32> readPalette(const File& fileA) {
  const Entry& map = fileA.get(kColorMap);
  if (map.count != 3 * kPaletteSize) {
    throw ert_Error(
        "egr_Tiff::parseEntry: wrong number of palette entries (%u)",
        map.count);
  }
  std::vector<uint32> palette;
  for (uint32 i = 0; i < kPaletteSize; ++i) {
    uint32 color = 0;
    for (uint32 channel = 0; channel < 3; ++channel) {
      // All reds come first, then all greens, then all blues: color 5 is made of the numbers 5,
      // 261 and 517.
      const uint32 value = fileA.number(map, channel * kPaletteSize + i);
      // Keeps the high byte of a 16-bit value, so 0xFFFF becomes 0xFF.
      color = color << 8 | (value >> 8 & 0xFF);
    }
    palette.push_back(color);
  }
  return palette;
}

}  // namespace

int32 egr_Tiff::getTypeLength(egr_TiffType typeA) {
  constexpr int32 kLengths[] = {1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
  // The type may be any 16-bit number from a file. It is checked when a number of its entry is
  // asked for, so unknown types in entries that are not used do no harm.
  if (typeA < 1 || typeA > std::size(kLengths)) {
    throw ert_Error(
        "int32 egr_Tiff::getTypeLength( egr_TiffType typeA ): unhandled data "
        "type (%d) detected, detected type length may be wrong",
        typeA);
  }
  return kLengths[typeA - 1];
}

esm_InStream& egr_Tiff::read(esm_InStream& inA, egr_Bitmap& bitmapA) {
  const File file(inA);
  checkBitsPerSample(file);
  const uint32 photometric = readPhotometric(file);
  std::vector<uint32> palette;
  if (photometric == kPalette) palette = readPalette(file);
  const Entry& offsets = file.get(kStripOffsets);
  if (offsets.type != egr_TIFF_LONG) {
    throw ert_Error(
        "parseEntry: only LONG is supported for strip offset array, type was "
        "%d",
        offsets.type);
  }

  const int32 width = static_cast<int32>(file.getNumber(kImageWidth));
  const int32 height = static_cast<int32>(file.getNumber(kImageLength));
  const int64 bytesPerPixel = photometric == kRgb ? 3 : 1;
  egr_Bitmap bitmap;
  // Strips may lie on either side of the directory, so the size of the whole file serves as the
  // limit for the pixel data; data() checks the exact places later.
  bitmap.createToFill(
      photometric == kBlackIsZero ? egr_BYTE_GRAY : egr_LONG_RGB, width, height,
      2, width * bytesPerPixel, file.size());

  // Without the entry, one strip holds the whole image. 64 bits keep a value such as 4294967295
  // positive, and the minimum below cuts it to the rows that are left.
  const int64 rowsPerStrip = file.getNumber(kRowsPerStrip, height);
  int32 y = 0;
  for (uint32 strip = 0; strip < offsets.count && y < bitmap.height();
       ++strip) {
    // An image of 10 rows with 4 to a strip is read as 4, 4 and 2.
    const int64 rows = std::min<int64>(rowsPerStrip, bitmap.height() - y);
    // Happens if the file gives 0 rows per strip. No strip would make progress then, and the check
    // after the loop raises.
    if (rows == 0) break;
    const int64 rowSize = bitmap.width() * bytesPerPixel;
    // The length comes from the rows, not from the strip byte counts, and the whole strip is
    // checked once before its rows are read.
    const uint8* bytes = file.data(file.number(offsets, strip), rowSize, rows);
    for (const int64 end = y + rows; y < end; ++y, bytes += rowSize) {
      if (photometric == kRgb) {
        egr_setRgbRow(bitmap, y, reinterpret_cast<const ebs_RGBByte*>(bytes),
                      0);
        continue;
      }
      for (int32 x = 0; x < bitmap.width(); ++x) {
        const uint32 value = bytes[x];
        // The palette is empty unless the image uses one, and gray values are then stored
        // directly.
        bitmap.setPixel(x, y, palette.empty() ? value : palette[value]);
      }
    }
  }
  // Reached when the strips run out before the rows do.
  if (y < bitmap.height()) {
    throw ert_Error("egr_Tiff::parseEntry: row %d of %d is in no strip", y,
                    bitmap.height());
  }
  bitmapA = std::move(bitmap);
  return inA;
}

esm_OutStream& egr_Tiff::write(esm_OutStream& outA, const egr_Bitmap& bitmapA,
                               bool lzwCmprA) {
  // This and the check of the pixel type come before any output, so a refusal writes nothing.
  if (lzwCmprA) {
    throw ert_NotImplementedError(
        "egr_Tiff::write( esm_OutStream&, const egr_Bitmap&, bool ): lzw "
        "compression is not implemented");
  }
  const bool isRgb = bitmapA.pixelType() == egr_LONG_RGB;
  if (!isRgb && bitmapA.pixelType() != egr_BYTE_GRAY) {
    throw ert_NotImplementedError(
        "egr_Tiff::write: pixel type '%s' not implemented",
        egr_string(bitmapA.pixelType()).c_str());
  }

  const uint32 width = bitmapA.width();
  const uint32 height = bitmapA.height();
  // Has to equal the number of writeEntry() calls below, since the offsets of all data depend on
  // it.
  const uint16 entryCount = isRgb ? 10 : 9;
  // 8 + 2 + 108 + 4 = 122 for gray and 134 for color. A color image of 2 by 2 pixels then has 12
  // bytes of data up to 146, and the file ends at 152.
  const uint32 dataStart = kHeaderSize + 2 + entryCount * kEntrySize + 4;
  const uint32 dataSize = (isRgb ? 3 : 1) * width * height;
  const uint32 dataEnd = dataStart + dataSize;
  const auto writeEntry = [&](Tag tag, egr_TiffType type, uint32 value,
                              uint32 count = 1) {
    // SHORT values are written as four bytes too. That fits the little-endian "II" header, where
    // the low two bytes come first and the others are padding.
    outA << uint16{tag} << uint16{type} << count << value;
  };

  outA << "II" << kMagic << uint32{kHeaderSize} << entryCount;
  // Entries follow in ascending order of their tags, as TIFF demands, so a new one has to go in
  // its place.
  writeEntry(kImageWidth, egr_TIFF_LONG, width);
  writeEntry(kImageLength, egr_TIFF_LONG, height);
  if (isRgb) {
    // Three SHORTs do not fit the entry, so it points behind the pixels, where they are written
    // last.
    writeEntry(kBitsPerSampleTag, egr_TIFF_SHORT, dataEnd, 3);
  } else {
    writeEntry(kBitsPerSampleTag, egr_TIFF_SHORT, kBitsPerSample);
  }
  writeEntry(kCompression, egr_TIFF_SHORT, kNoCompression);
  writeEntry(kPhotometric, egr_TIFF_SHORT, isRgb ? kRgb : kBlackIsZero);
  writeEntry(kStripOffsets, egr_TIFF_LONG, dataStart);
  if (isRgb) writeEntry(kSamplesPerPixel, egr_TIFF_SHORT, 3);
  writeEntry(kRowsPerStrip, egr_TIFF_LONG, height);
  writeEntry(kStripByteCounts, egr_TIFF_LONG, dataSize);
  // Counts the three trailing SHORTs of color files, so that File stops exactly behind them when
  // it reads this back.
  writeEntry(kFileSize, egr_TIFF_LONG, dataEnd + (isRgb ? 6 : 0));
  outA << uint32{0};  // No further directory.

  std::vector<ebs_RGBByte> row(isRgb ? bitmapA.width() : 0);
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    if (!isRgb) {
      // Writes width() bytes and no row padding, because dataSize counts none.
      outA.writeBlock(bitmapA.row(y), bitmapA.width());
      continue;
    }
    egr_getRgbRow(bitmapA, y, row.data());
    outA.writeBlock(row.data(), int64{3} * bitmapA.width());
  }
  // These are the values that the bits per sample entry points to at dataEnd.
  if (isRgb) {
    for (int32 channel = 0; channel < 3; ++channel) {
      outA << static_cast<uint16>(kBitsPerSample);
    }
  }
  return outA;
}

FACE_NAMESPACE_END
