/*
 * Runs PGM and PPM data through in-memory streams: round trips compared byte for byte, header
 * variants that have to be accepted, and bitmaps or data that have to be refused with a particular
 * message.
 */
#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Pgm.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Ppm.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using namespace std::string_literals;

using testing::HasSubstr;

egr_Bitmap readPgm(const std::string& dataA) {
  return readFrom<egr_Bitmap>(dataA, esm_IO_PGM);
}

TEST(PnmTest, WritesAndReadsGray) {
  const egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 3, {1, 2, 3, 4, 5, 6});
  const std::string data = written(bitmap, esm_IO_PGM);
  // Two rows of three pixels follow each other without padding.
  EXPECT_EQ(data, "P5\n#\n3 2\n255\n\1\2\3\4\5\6");
  EXPECT_EQ(readPgm(data), bitmap);
}

TEST(PnmTest, WritesAndReadsColor) {
  const egr_Bitmap bitmap = makeBitmap(egr_LONG_RGB, 1, {0x010203, 0x040506});
  const std::string data = written(bitmap, esm_IO_PPM);
  // 0x010203 is stored as the bytes 1, 2, 3, so red comes first.
  EXPECT_EQ(data, "P6\n#\n1 2\n255\n\1\2\3\4\5\6");
  EXPECT_EQ(readFrom<egr_Bitmap>(data, esm_IO_PPM), bitmap);
}

TEST(PnmTest, RefusesToWriteOtherPixels) {
  esm_OutMemStream out(esm_IO_PGM);
  egr_Bitmap bitmap = makeBitmap(egr_SHORT_565_RGB, 1, {0});
  EXPECT_THAT(errorOf([&] { egr_Pgm::write(out, bitmap); }),
              HasSubstr("const\nFile    : Kernel/common/src/Graphics/Pgm\n"));
  EXPECT_THAT(errorOf([&] { egr_Ppm::write(out, bitmap); }),
              HasSubstr("improper bitmap"));
  // The pixel type is now right, which leaves the alignment exponent of 3 as the reason to refuse.
  bitmap.create(egr_LONG_RGB, 1, 1, 3);
  EXPECT_THAT(errorOf([&] { egr_Ppm::write(out, bitmap); }),
              HasSubstr("alignment exponents != 2"));
  // Both writers have to refuse before they write the first header byte.
  EXPECT_EQ(out.length(), 0);
}

TEST(PnmTest, ReadsHeadersOfOthers) {
  // The pixel values are those of line feed and carriage return. A reader that skipped too many
  // blanks after the header would lose them.
  const egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 2, {10, 13});
  // The last header splits its maximum with a comment and pads its height with zeros: it reads as
  // 2, 1 and 255. The one before has a maximum of 15, which does not scale the pixels.
  for (const char* const header :
       {"P5 2 1 255\n", "p5\t2\r\n1\r\n255\r\n", "P5#a\n#b\n2 #c\n1\n15 ",
        "P5 2\n001 2#c\n55\n"}) {
    EXPECT_EQ(readPgm(header + "\n\r"s), bitmap) << header;
  }
}

struct BadCase {
  const char* data;
  const char* error;
};

// 4294967297 is 2^32 + 1 and would pass as a width of 1 if it were cut to 32 bits. The last two
// cases have sound headers, but sizes that the single pixel byte cannot fill.
TEST(PnmTest, RefusesWhatItCannotRead) {
  for (const BadCase& c : {
           BadCase{"P6 1 1 255\n123", "not implemented for io type esm_IO_PGM"},
           {"P2 1 1 255\n1", "not implemented for io type esm_IO_PGM"},
           {"P5", "Corrupt PGM header"},
           {"P5 1 1 255", "Corrupt PGM header"},
           {"P5 1x1 255\n1", "Corrupt PGM header"},
           {"P5 1 -1 255\n1", "Corrupt PGM header"},
           {"P5 1 1 \f 255\n1", "Corrupt PGM header"},
           {"P5 4294967297 1 255\n1", "Corrupt PGM header"},
           {"P5 1 1 65535\n12", "two bytes for each value"},
           {"P5 2147483647 2147483647 255\n1", "no room"},
           {"P5 1 2 255\n1", "not enough"},
       }) {
    EXPECT_THAT(errorOf([&] { readPgm(c.data); }), HasSubstr(c.error));
  }
}

}  // namespace

FACE_NAMESPACE_END
