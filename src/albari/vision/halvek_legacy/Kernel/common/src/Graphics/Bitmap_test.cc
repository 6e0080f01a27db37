/*
 * These tests pin down how a bitmap lays out its rows, which bits of a pixel it keeps, when it
 * owns its memory, and what its text and binary forms look like. Pictures are built with
 * makeBitmap from pixels listed row by row from the top, and failures are caught by errorOf and
 * compared as text. The text kText and the picture from textBitmap describe the same bitmap, so a
 * change to one needs the same change in the other. Where an operation has to fail, the target is
 * compared with its earlier contents afterwards.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

#include <gmock/gmock.h>

#include <string>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

struct RowCase {
  egr_PixelType pixelType;
  int32 width;
  int32 alignmentExponent;
  int32 bytesPerRow;
};

TEST(BitmapTest, PadsRows) {
  for (const RowCase& c : {
           // A row takes the bytes of its pixels, rounded up to a multiple of two to the power of
           // the exponent. 33 mask pixels need 5 bytes, which become 8 at exponent 2, while 9 of
           // them stay at 2 bytes at exponent 0. A width of 0 takes nothing even at exponent 27.
           RowCase{egr_BYTE_GRAY, 5, 2, 8},
           RowCase{egr_BYTE_GRAY, 1, 3, 8},
           RowCase{egr_LONG_RGB, 3, 2, 12},
           RowCase{egr_SHORT_565_RGB, 3, 0, 6},
           RowCase{egr_BIT_MASK, 9, 0, 2},
           RowCase{egr_BIT_MASK, 33, 2, 8},
           RowCase{egr_LONG_RGB, 0, 27, 0},
       }) {
    egr_Bitmap bitmap;
    bitmap.create(c.pixelType, c.width, 2, c.alignmentExponent);
    EXPECT_EQ(bitmap.bytesPerRow(), c.bytesPerRow) << c.width;
    EXPECT_EQ(bitmap.size(), 2 * c.bytesPerRow) << c.width;
  }
}

TEST(BitmapTest, StaysWhenItCannotBeCreated) {
  egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 2, {1, 2, 3, 4});
  const egr_Bitmap before = bitmap;
  // The type comes in as a plain number so that 6, which names no pixel type, can be tried as
  // well.
  const auto create = [&](int32 type, int32 width, int32 height,
                          int32 exponent) {
    return errorOf(
        [&] { bitmap.create(egr_PixelType{type}, width, height, exponent); });
  };
  // 65536 pixels of 4 bytes in 65536 rows make 2 to the power of 34 bytes, which would wrap to 0
  // in 32 bits.
  EXPECT_THAT(create(egr_LONG_RGB, 65536, 65536, 2), HasSubstr("no room"));
  // Without rows the total would be 0, but a single row is already too long, so the row size has
  // to be checked by itself.
  EXPECT_THAT(create(egr_LONG_RGB, 0x7fffffff, 0, 2), HasSubstr("no room"));
  EXPECT_THAT(create(egr_BIT_MASK, -1, 1, 2), HasSubstr("no room"));
  EXPECT_THAT(create(egr_BIT_MASK, 1, -1, 2), HasSubstr("no room"));
  // One more than the exponent that PadsRows gets through with.
  EXPECT_THAT(create(egr_BIT_MASK, 1, 1, 28), HasSubstr("no room"));
  EXPECT_THAT(create(egr_BIT_MASK, 1, 1, -1), HasSubstr("no room"));
  EXPECT_THAT(create(6, 1, 1, 2), HasSubstr("invalid type number '6'"));
  EXPECT_EQ(bitmap, before);
}

// A pixel keeps only the bits its type has room for: a mask stores 7 as 1, gray stores 0x1FF as
// 0xFF. The 16 bits of a 565 pixel come back with their sign extended, so 0x8000 is seen as
// 0xFFFF8000.
TEST(BitmapTest, KeepsPixelsOfEveryType) {
  for (const auto& [type, stored, seen] :
       {std::tuple<egr_PixelType, uint32, uint32>{egr_BIT_MASK, 7, 1},
        {egr_BYTE_GRAY, 0x1FF, 0xFF},
        {egr_SHORT_555_RGB, 0x17FFF, 0x7FFF},
        {egr_SHORT_565_RGB, 0x8000, 0xFFFF8000},
        {egr_LONG_RGB, 0x12345678, 0x12345678},
        {egr_LONG_ARGB, 0xFFFFFFFF, 0xFFFFFFFF}}) {
    egr_Bitmap bitmap = makeBitmap(type, 3, {0, 0, 0, 0, 0, 0});
    bitmap.setPixel(1, 1, stored);
    // Column 1 of row 1 is the fifth pixel at a width of 3. The zeros around it show that the
    // neighbours, which share its byte in a mask, stay untouched.
    EXPECT_THAT(pixelsOf(bitmap), ElementsAre(0, 0, 0, 0, seen, 0)) << type;
    // Setting 0 has to clear old bits too, not just add new ones.
    bitmap.setPixel(1, 1, 0);
    EXPECT_EQ(bitmap, makeBitmap(type, 3, {0, 0, 0, 0, 0, 0})) << type;
  }
}

TEST(BitmapTest, StoresTheLeftmostPixelOfAMaskInTheHighestBit) {
  const egr_Bitmap mask =
      makeBitmap(egr_BIT_MASK, 9, {1, 0, 0, 0, 0, 0, 0, 1, 1});
  // The first eight pixels 1, 0, 0, 0, 0, 0, 0, 1 give 0x81; the ninth opens a new byte and takes
  // its highest bit.
  EXPECT_EQ(mask.row(0)[0], 0x81);
  EXPECT_EQ(mask.row(0)[1], 0x80);
}

TEST(BitmapTest, ShowsTheMemoryOfOthers) {
  uint8 memory[] = {1, 2, 3, 4, 5, 6};
  egr_Bitmap view;
  // With exponent 0 the rows follow each other without padding, so column 2 of row 1 is memory[5].
  view.create(memory, egr_BYTE_GRAY, 3, 2, 0);
  // Copying a view gives the copy pixels of its own, so it still holds 6 after the view has
  // written 9 into the memory.
  const egr_Bitmap copy = view;
  view.setPixel(2, 1, 9);
  EXPECT_EQ(memory[5], 9);
  EXPECT_EQ(copy.pixel(2, 1), 6u);
  const egr_Bitmap moved = std::move(view);
  // A move hands over the pointer to the foreign memory and copies no pixels.
  EXPECT_EQ(moved.row(0), memory);
  EXPECT_EQ(view, egr_Bitmap());  // NOLINT: it is documented to be empty.
}

TEST(BitmapTest, BecomesItsLowerHalf) {
  egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 4, {1, 2, 3, 4, 5, 6, 7, 8});
  egr_Bitmap half;
  // The view points into the pixels of the bitmap it is assigned to next. The assignment has to
  // copy them before it lets go of the old memory, or it would read what is already freed.
  half.create(bitmap.row(1), egr_BYTE_GRAY, 4, 1);
  bitmap = half;
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(5, 6, 7, 8));
}

// Spaces at line ends count, because the written text is compared as a whole. The last pixel is
// 0x8000, printed with its sign extended as 4294934528. RefusesBadText searches for pieces of this
// text, so they have to stay findable.
constexpr char kText[] =
    "egr_Bitmap version = 1.00 \n"
    "width =              2\n"
    "height =             2\n"
    "pixel type =         egr_SHORT_565_RGB\n"
    "alignment exponent = 3\n"
    "array =              1 2 \n"
    "3 4294934528 \n";

egr_Bitmap textBitmap() {
  egr_Bitmap bitmap;
  bitmap.create(egr_SHORT_565_RGB, 2, 2, 3);
  // Fills (0,0), (1,0) and (0,1) with 1, 2 and 3; the fourth pixel gets the highest of its 16 bits
  // to show the sign extension.
  for (int32 i = 0; i < 3; ++i) bitmap.setPixel(i % 2, i / 2, i + 1);
  bitmap.setPixel(1, 1, 0x8000);
  return bitmap;
}

TEST(BitmapTest, IsWrittenAsText) { EXPECT_EQ(written(textBitmap()), kText); }

TEST(BitmapTest, IsReadFromText) {
  EXPECT_EQ(readFrom<egr_Bitmap>(kText), textBitmap());
  // Line breaks and column widths don't matter to the reader, and comments are skipped. 32768 has
  // the same low 16 bits as 4294934528 and so gives the same pixel.
  EXPECT_EQ(readFrom<egr_Bitmap>("egr_Bitmap version = 1.00\n"
                                 "width = 2 height = 2 # A comment.\n"
                                 "pixel type = egr_SHORT_565_RGB\n"
                                 "alignment exponent = 3 array = 1 2 3 32768"),
            textBitmap());
  EXPECT_EQ(readFrom<egr_Bitmap>(written(egr_Bitmap())), egr_Bitmap());
}

TEST(BitmapTest, IsWrittenAndReadInBinaryForm) {
  const std::string data = written(textBitmap(), esm_IO_BINARY);
  // Five numbers of four bytes, lowest byte first, are followed by two rows of 4 bytes padded with
  // zeros to 8, 36 bytes in all. The length has to be given because the string would otherwise end
  // at its first zero.
  EXPECT_EQ(data, std::string("\x64\0\0\0\2\0\0\0\2\0\0\0\3\0\0\0\3\0\0\0"
                              "\1\0\2\0\0\0\0\0\3\0\0\x80\0\0\0\0",
                              36));
  EXPECT_EQ(readFrom<egr_Bitmap>(data, esm_IO_BINARY), textBitmap());
}

// The first place where from stands in kText is replaced by to, and reading the result has to fail
// with a message that contains error.
struct BadText {
  const char* from;
  const char* to;
  const char* error;
};

TEST(BitmapTest, RefusesBadText) {
  for (const BadText& c : {
           BadText{"1.00", "1.01", "higher version"},
           BadText{"width", "breadth", "expected 'width ='"},
           BadText{"       2", " 1000000", "not enough"},
           BadText{"       2", "      -1", "no room"},
           BadText{"exponent = 3", "exponent = 12", "not enough"},
           BadText{"_565_", "_566_", "invalid string 'egr_SHORT_566_RGB'"},
           BadText{"1 2 ", "1 x ", "pixel 1 of row 0 is missing"},
           BadText{"3 4294934528 ", "3 ", "pixel 1 of row 1 is missing"},
       }) {
    std::string text = kText;
    // Only the first match is replaced, so seven spaces and a 2 hit the width and not the height.
    // Exponent 12 pads rows of 4 bytes to 4096, far more than the text could fill.
    text.replace(text.find(c.from), std::string(c.from).size(), c.to);
    egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 1, {5});
    EXPECT_THAT(errorOf([&] { readFrom(text, bitmap); }), HasSubstr(c.error));
    EXPECT_EQ(bitmap, makeBitmap(egr_BYTE_GRAY, 1, {5})) << c.to;
  }
}

struct FormCase {
  esm_IOType ioType;
  const char* writeError;
  const char* readError;
};

// The pixel type has an alpha channel, which the TIFF, PGM and PPM writers refuse by name. The two
// bytes read back match no format, so reading has to fail too.
TEST(BitmapTest, RefusesOtherForms) {
  const egr_Bitmap bitmap = makeBitmap(egr_LONG_ARGB, 1, {0});
  for (const FormCase& c : {
           FormCase{esm_IO_BINARY4, "unsupported io type", "given io type"},
           FormCase{esm_IO_TIFF, "'egr_LONG_ARGB' not impl", "ends after 2"},
           FormCase{esm_IO_JPEG, "writeJpg", "given io type"},
           FormCase{esm_IO_TIFF_LZW, "LZW", "given io type"},
           FormCase{esm_IO_GIF, "GIF", "GIF"},
           FormCase{esm_IO_PNG, "PNG", "PNG"},
           FormCase{esm_IO_PGM, "'egr_LONG_ARGB'", "esm_IO_PGM"},
           FormCase{esm_IO_PPM, "'egr_LONG_ARGB'", "esm_IO_PPM"},
       }) {
    EXPECT_THAT(errorOf([&] { written(bitmap, c.ioType); }),
                HasSubstr(c.writeError));
    EXPECT_THAT(errorOf([&] { readFrom<egr_Bitmap>("XX", c.ioType); }),
                HasSubstr(c.readError));
  }
}

}  // namespace

FACE_NAMESPACE_END
