/*
 * Checks how pixels turn into text and bytes and back, where their sums stop and how gray is
 * weighted. Both pixel types are written and read again in each of the two stream types.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"

#include <gtest/gtest.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/UVByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(RGBByteTest, ReadsWhatItWrote) {
  const ebs_RGBByte pixel(12, 0, 255);
  EXPECT_EQ(written(pixel), "[r = 12, g = 0, b = 255]");
  // The length is given because the zero byte would otherwise end the string.
  EXPECT_EQ(written(pixel, esm_IO_BINARY), std::string("\x0C\0\xFF", 3));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(readFrom<ebs_RGBByte>(written(pixel, ioType), ioType), pixel);
  }
  // Numbers in text wrap to a byte: 300 - 256 = 44 and -1 + 256 = 255.
  EXPECT_EQ(readFrom<ebs_RGBByte>("[r = 300, g = -1, b = 2]"),
            ebs_RGBByte(44, 255, 2));
  EXPECT_THROW(readFrom<ebs_RGBByte>("[r = 1, b = 2]"), ert_Error);
}

TEST(RGBByteTest, AddsWithinItsLimits) {
  ebs_RGBByte pixel(200, 100, 0);
  pixel += ebs_RGBByte(100, 100, 1);
  // Sums stop at 255 instead of wrapping, and differences below stop at 0.
  EXPECT_EQ(pixel, ebs_RGBByte(255, 200, 1));
  pixel -= ebs_RGBByte(5, 100, 2);
  EXPECT_EQ(pixel, ebs_RGBByte(250, 100, 0));
}

TEST(RGBByteTest, KnowsItsBrightness) {
  EXPECT_EQ(ebs_RGBByte(255, 255, 255).gray(), 255);
  // Red counts for about 0.30 of the gray value, blue for about 0.11.
  EXPECT_EQ(ebs_RGBByte(255, 0, 0).gray(), 76);
  EXPECT_EQ(ebs_RGBByte(0, 0, 255).gray(), 29);
}

TEST(UVByteTest, ReadsWhatItWrote) {
  const ebs_UVByte pixel(12, 200);
  EXPECT_EQ(written(pixel), "[u = 12, v = 200]");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(readFrom<ebs_UVByte>(written(pixel, ioType), ioType), pixel);
  }
}

}  // namespace

FACE_NAMESPACE_END
