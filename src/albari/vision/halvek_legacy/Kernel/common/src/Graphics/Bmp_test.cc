/*
 * Checks BMP files byte by byte against ones put together by hand, and reads hand-made files that
 * the writer would not produce. The helpers put, header and palette build such files from numbers,
 * lowest byte first, and read sends them through the general reading of bitmaps with esm_IO_BMP.
 * Damaged files are made by overwriting single fields of a good one.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bmp.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using namespace std::string_literals;

using testing::ElementsAre;
using testing::HasSubstr;

egr_Bitmap read(const std::string& dataA) {
  return readFrom<egr_Bitmap>(dataA, esm_IO_BMP);
}

// Overwrites sizeA bytes that must already be there. 1078 is 0x436, so four bytes of it become
// 0x36, 4, 0 and 0.
void put(std::string& dataA, size_t offsetA, int32 sizeA, uint32 valueA) {
  for (int32 i = 0; i < sizeA; ++i) dataA[offsetA + i] = valueA >> 8 * i;
}

// The file size at offset 2 stays 0, since reading does not check it. Tests that compare with
// written files have to put it in themselves.
std::string header(int32 widthA, int32 heightA, int32 bitsPerPixelA,
                   uint32 dataOffsetA) {
  std::string data(54, '\0');
  data[0] = 'B';
  data[1] = 'M';
  put(data, 10, 4, dataOffsetA);
  put(data, 14, 4, 40);
  put(data, 18, 4, widthA);
  put(data, 22, 4, heightA);
  put(data, 26, 2, 1);
  put(data, 28, 2, bitsPerPixelA);
  return data;
}

// Blue, green, red and an unused byte for each color.
std::string palette(const std::vector<uint32>& colorsA) {
  // Colors are given as 0xRRGGBB; with the lowest byte first, blue ends up in front and the unused
  // byte is 0.
  std::string data(4 * colorsA.size(), '\0');
  for (size_t i = 0; i < colorsA.size(); ++i) put(data, 4 * i, 4, colorsA[i]);
  return data;
}

TEST(BmpTest, WritesGrayWithAPalette) {
  const egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 3, {1, 2, 3, 4, 5, 6});
  const std::string data = written(bitmap, esm_IO_BMP);
  // The pixels begin behind 54 bytes of header and 1024 of palette. Two rows of 3 bytes, each
  // padded to 4, bring the file to 1086.
  std::string expected = header(3, 2, 8, 1078);
  put(expected, 2, 4, 1086);
  for (uint32 i = 0; i < 256; ++i) expected += palette({i * 0x010101});
  // The bottom row comes first. The length is given because the zeros of the padding would end the
  // string.
  expected += std::string("\4\5\6\0\1\2\3\0", 8);
  EXPECT_EQ(data, expected);
  EXPECT_EQ(read(data), bitmap);
}

TEST(BmpTest, WritesColor) {
  const egr_Bitmap bitmap = makeBitmap(egr_LONG_RGB, 1, {0x010203, 0x040506});
  const std::string data = written(bitmap, esm_IO_BMP);
  // No palette here, so the pixels begin at 54, and two rows of 3 + 1 bytes end at 62.
  std::string expected = header(1, 2, 24, 54);
  put(expected, 2, 4, 62);
  expected += std::string("\6\5\4\0\3\2\1\0", 8);
  EXPECT_EQ(data, expected);
  EXPECT_EQ(read(data), bitmap);
}

TEST(BmpTest, ConvertsWhatItWrites) {
  // Red and blue are at 31 of 31 and become 31 * 8 = 0xF8; the low three bits are not filled up.
  EXPECT_THAT(pixelsOf(read(written(makeBitmap(egr_SHORT_565_RGB, 1, {0xF81F}),
                                    esm_IO_BMP))),
              ElementsAre(0xF800F8));
  // The alpha value 0x12 is dropped.
  EXPECT_THAT(pixelsOf(read(written(makeBitmap(egr_LONG_ARGB, 1, {0x12345678}),
                                    esm_IO_BMP))),
              ElementsAre(0x345678));
  esm_OutMemStream out(esm_IO_BMP);
  // Called directly, because write would choose 24 bits for this pixel type.
  egr_Bmp::write8Bit(out, makeBitmap(egr_LONG_RGB, 2, {0xFF0000, 0x00FF00}));
  const std::string data(static_cast<const char*>(out.data()), out.length());
  EXPECT_THAT(pixelsOf(read(data)), ElementsAre(76, 150));
  EXPECT_THAT(
      errorOf([] { written(makeBitmap(egr_BIT_MASK, 1, {1}), esm_IO_BMP); }),
      HasSubstr("'egr_BIT_MASK' is not yet implemented"));
}

// A whole file and the pixels it has to give, from the top row down.
struct PaletteCase {
  const char* name;
  std::string data;
  Pixels pixels;
};

TEST(BmpTest, ReadsPalettes) {
  const std::string redGreen = palette({0xFF0000, 0x00FF00});
  // 256 black entries, of which 1 becomes red and 2 green.
  std::string full = palette(std::vector<uint32>(256));
  put(full, 4, 4, 0xFF0000);
  put(full, 8, 4, 0x00FF00);
  // Offset 62 leaves room for two colors, 1080 puts two bytes to skip behind a full palette, and 0
  // lets the pixels follow the palette at once. In the file with 4 bits the last half of 0x1F
  // stands for pixel 1 being 0 only in its neighbour byte; the F itself lies behind the third
  // pixel and is never looked up.
  for (const PaletteCase& c : {
           PaletteCase{"Short",
                       header(2, 1, 8, 62) + redGreen + "\0\1"s,
                       {0xFF0000, 0x00FF00}},
           {"GapBehind",
            header(2, 1, 8, 1080) + full + "??\1\2\0\0"s,
            {0xFF0000, 0x00FF00}},
           {"NoOffset",
            header(2, 1, 8, 0) + full + "\1\2\0\0"s,
            {0xFF0000, 0x00FF00}},
           {"GapWithoutPalette",
            header(1, 1, 24, 56) + "??\1\2\3\0"s,
            {0x030201}},
           {"FourBits",
            header(3, 2, 4, 62) + redGreen + "\x10\x1F\0\0\0\x0F\0\0"s,
            {0xFF0000, 0xFF0000, 0xFF0000, 0x00FF00, 0xFF0000, 0x00FF00}},
           {"OneBit",
            header(9, 1, 1, 62) + redGreen + "\x81\x80\0\0"s,
            {0x00FF00, 0xFF0000, 0xFF0000, 0xFF0000, 0xFF0000, 0xFF0000,
             0xFF0000, 0x00FF00, 0x00FF00}},
       }) {
    EXPECT_EQ(pixelsOf(read(c.data)), c.pixels) << c.name;
  }
}

// The value overwrites size bytes at the offset of a good file.
struct BadCase {
  size_t offset;
  int32 size;
  uint32 value;
  const char* error;
};

TEST(BmpTest, RefusesWhatItCannotRead) {
  const std::string good =
      written(makeBitmap(egr_BYTE_GRAY, 3, {1, 2, 3, 4, 5, 6}), esm_IO_BMP);
  // 0xFFFFFFFE is a height of -2. An offset of 54 leaves no room for a palette, so the first index
  // already fails. A width of 9 asks for two rows of 9 bytes where only 8 bytes are left.
  for (const BadCase& c : {
           BadCase{0, 2, 'B' | 'A' << 8, "file is not bmp type"},
           {14, 4, 108, "wrong size of info header (108 != 40)"},
           {26, 2, 2, "more than one color plane (2)"},
           {30, 4, 1, "compressed bitmaps are not supported"},
           {28, 2, 16, "wrong color depth (16)"},
           {28, 2, 32, "wrong color depth (32)"},
           {22, 4, 0xFFFFFFFE, "from the top down"},
           {10, 4, 2000, "after the end"},
           {10, 4, 54, "not in the palette"},
           {18, 4, 9, "not enough"},
       }) {
    std::string data = good;
    put(data, c.offset, c.size, c.value);
    egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 1, {7});
    EXPECT_THAT(errorOf([&] { readFrom(data, bitmap, esm_IO_BMP); }),
                HasSubstr(c.error));
    EXPECT_EQ(bitmap, makeBitmap(egr_BYTE_GRAY, 1, {7})) << c.error;
  }
}

TEST(BmpTest, ReadsFilesWithoutTheLastPadding) {
  const egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 3, {1, 2, 3, 4, 5, 6});
  std::string data = written(bitmap, esm_IO_BMP);
  // The file ends with the top row 1, 2, 3 and one byte of padding. Losing the padding is
  // accepted; losing the 3 as well is not.
  data.pop_back();
  EXPECT_EQ(read(data), bitmap);
  data.pop_back();
  EXPECT_THAT(errorOf([&] { read(data); }),
              HasSubstr("could only read 2 of 3"));
}

}  // namespace

FACE_NAMESPACE_END
