/*
 * Checks which pixels a sample takes, on an image whose pixel values tell their own place. cut
 * makes a byte sample around a position and writes it back as pixel values, so the expected texts
 * can be read as rows and columns.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Sample.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

// Each pixel is 10 times its row and once its column.
eim_ByteImage ramp() {
  eim_ByteImage image(10, 10);
  for (int32 i = 0; i < 100; ++i) image.data[i] = static_cast<uint8>(i);
  return image;
}

std::string cut(const ets_Float2DVec& posA, const vin_SampleView& viewA,
                float lScaleA = 0, float rollA = 0) {
  vlf_WayPoint wayPoint;
  wayPoint.pos = posA;
  wayPoint.lScale = lScaleA;
  wayPoint.roll = rollA;
  vin_Int8Image sample;
  vin_cutSample(ramp(), wayPoint, viewA, sample);
  std::string text;
  // Undoes the shift by 128 that made the pixels signed.
  for (const int8 number : sample) text += std::to_string(number + 128) + " ";
  return text;
}

TEST(SampleTest, HasTheWayPointInTheMiddle) {
  EXPECT_EQ(cut({5, 5}, {{2, 2}}), "44 45 54 55 ");
  EXPECT_EQ(cut({5.4f, 5.4f}, {{2, 2}}), "44 45 54 55 ") << "whole pixels";
  // The window of 4 x 4 begins at column 3 and row 3, and every second pixel is taken, without a
  // mean.
  EXPECT_EQ(cut({5, 5}, {{2, 2}, {4, 4}}), "33 35 53 55 ") << "scaled";
  EXPECT_EQ(cut({5, 5}, {{2, 2}, {}, true}), "44 45 54 55 ");
  EXPECT_EQ(cut({5, 5}, {{2, 2}, {}, true}, 0.3f), "33 35 53 55 ")
      << "twice as large in the image";
}

TEST(SampleTest, TakesSizesOfDamagedFiles) {
  // An empty sample returns before sizes are checked.
  EXPECT_EQ(cut({5, 5}, {{0, 2}, {4, 4}}), "");
  EXPECT_THAT(errorOf([] {
                cut({5, 5}, {{2, 2}, {40000, 40000}});
              }),
              testing::HasSubstr("40000 x 40000 is no size of a map"));
}

TEST(SampleTest, RepeatsTheBorder) {
  EXPECT_EQ(cut({0, 0}, {{2, 2}}), "0 0 0 0 ");
  // Columns 19 and 20 are both beyond the last one, 9, so each row repeats its last pixel.
  EXPECT_EQ(cut({20, 5}, {{2, 2}}), "49 49 59 59 ");
  vin_Image tile;
  vin_cutTile(ramp(), 9, -5, {2, 1}, tile);
  EXPECT_FLOAT_EQ(tile.pixel(1, 0), (9 - 128) * 0.0078f);
  // The tile still holds numbers from above, so this also shows that they are cleared.
  vin_cutTile(eim_ByteImage(), 0, 0, {2, 1}, tile);
  EXPECT_EQ(tile.pixel(1, 0), 0);
}

}  // namespace

FACE_NAMESPACE_END
