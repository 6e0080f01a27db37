/*
 * Checks the names of image types, plain and combined, and how the two other enums are written to
 * and read from text.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageType.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Takes a bare number, so that those without an enumerator can be tried too.
std::string nameOf(int32 numberA) {
  return eim_string(static_cast<eim_ImageType>(numberA)).str();
}

TEST(ImageTypeTest, NamesPixelsAndWhatIsMadeOfThem) {
  EXPECT_EQ(nameOf(1), "ByteImage");
  EXPECT_EQ(nameOf(257), "PyramidalByteImage");
  EXPECT_EQ(nameOf(521), "StereoSeqmLCByteImage");
  EXPECT_EQ(nameOf(1030), "RGBByteImageSequence");
  EXPECT_EQ(nameOf(1545), "StereoSegmLCByteImageSequence");
  // 514 is 512 | 2 and 1034 is 1024 | 10: marks and pixels that are known apart but have no entry
  // together.
  for (const int32 number : {0, 255, 514, 1034}) {
    EXPECT_THAT(errorOf([&] { nameOf(number); }),
                HasSubstr("imageTypeA ): undefined image type"));
  }
}

TEST(ImageTypeTest, ReadsOtherTypesByTheirExactNames) {
  EXPECT_EQ(written(eim_4x4_PATCH), "eim_4x4_PATCH");
  EXPECT_EQ(written(eim_PIXEL_AVG_NODES), "PixelAvgNodes");
  eim_CompressionType compressionType;
  eim_PixelAvgType pixelAvgType;
  // The last word differs from a known name in case alone, so the third read has to raise.
  const std::string data = " eim_UNCOMPRESSED PixelAvgNodes pixelavgnodes";
  esm_InMemStream in(data.data(), data.size(), esm_IO_TEXT);
  in >> compressionType >> pixelAvgType;
  EXPECT_EQ(compressionType, eim_UNCOMPRESSED);
  EXPECT_EQ(pixelAvgType, eim_PIXEL_AVG_NODES);
  EXPECT_THAT(errorOf([&] { in >> pixelAvgType; }),
              HasSubstr("could not parse 'pixelavgnodes'"));
}

}  // namespace

FACE_NAMESPACE_END
