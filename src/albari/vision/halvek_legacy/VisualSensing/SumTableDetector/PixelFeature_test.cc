/*
 * Builds small features from text in their file format and compares their activity with sums that
 * can be done by hand. Most tests share windows of 2 x 2 pixels, while the spectrum gets 16 x 16.
 * The last test feeds damaged data to read() and asks what it accepts for an activity.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PixelFeature.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

std::string floats(const std::vector<float>& valuesA) {
  ebs_FloatArr arr;
  for (const float value : valuesA) arr.append(value);
  return written(arr);
}

constexpr char kTwoByTwo[] = " patch width = 2 patch height = 2 ";

// Of a window of 2 x 2 pixels, in rows that are 3 pixels apart.
template <typename Feature>
float activityOf(const Feature& featureA, const std::vector<uint8>& pixelsA) {
  // The 99 lies between the rows. A feature that ignored the stride would read it as the third
  // pixel.
  const uint8 pixels[] = {pixelsA[0], pixelsA[1], 99, pixelsA[2], pixelsA[3]};
  return featureA.activity(vpf_Pixels{pixels, 3});
}

vpf_PixelFeature pixelFeature() {
  return readFrom<vpf_PixelFeature>(
      "vpf_PixelFeature 1.00 thr arr = " + floats({0, 0, 0, 0}) +
      "wgt arr = " + floats({1, 2, 4, 8}) + kTwoByTwo);
}

TEST(PixelFeatureTest, LetsEachPixelVote) {
  // The mean is 5, so the first and last pixel are above the threshold of 0 and add 1 and 8, while
  // the others take off 2 and 4.
  EXPECT_EQ(activityOf(pixelFeature(), {10, 0, 0, 10}), 1 - 2 - 4 + 8);
  // Flat pixels equal their mean. 0 is not above a threshold of 0, so the whole weight of 15
  // counts against.
  EXPECT_EQ(activityOf(pixelFeature(), {5, 5, 5, 5}), -15);
}

vpf_NdpFeature ndpFeature() {
  return readFrom<vpf_NdpFeature>(
      "vpf_NdpFeature 1.00 h size = 2 thr = 0 fac = 1" +
      std::string(kTwoByTwo) + "wgt arr = " + floats({1, 2, 3, 4, 5, 6, 7, 8}));
}

TEST(NdpFeatureTest, LooksEachPixelUp) {
  // The tables are 1 2, 3 4, 5 6 and 7 8. Bright pixels come to 1 and take the second entry, dark
  // ones come to -1 and are clamped to the first.
  EXPECT_EQ(activityOf(ndpFeature(), {10, 0, 0, 10}), 2 + 3 + 5 + 8);
}

vpf_LogisticFeature logisticFeature() {
  ebs_ByteArr picture;
  for (const uint8 pixel : {2, 0, 0, 2}) picture.append(pixel);
  return readFrom<vpf_LogisticFeature>(
      "vpf_LogisticFeature 1.00 data = " + written(picture) +
      "ffc = 0.5 sum = 2 thr = 0" + kTwoByTwo + "post fac = 3");
}

TEST(LogisticFeatureTest, ComparesWithAPicture) {
  EXPECT_FLOAT_EQ(activityOf(logisticFeature(), {10, 0, 0, 10}),
                  3 * std::tanh(1.0f));
  EXPECT_FLOAT_EQ(activityOf(logisticFeature(), {0, 10, 10, 0}),
                  -3 * std::tanh(1.0f));
  // Half of the picture matches: 20 * 0.5 - 2 * 5 is 0.
  EXPECT_EQ(activityOf(logisticFeature(), {10, 10, 0, 0}), 0);
}

vpf_GlpFeature glpFeature() {
  ebs_ByteArr picture;
  for (const uint8 pixel : {7, 1}) picture.append(pixel);
  ebs_ShortArr places;
  // In a window 2 wide, place 2 is the start of the lower row.
  places.append(2);
  return readFrom<vpf_GlpFeature>(
      "vpf_GlpFeature 1.00 ptc arr = " + written(picture) +
      "idx arr = " + written(places) + "fac arr = " + floats({1}) +
      "thr arr = " + floats({-1}) + "act arr = " + floats({5, 6, 7}) +
      "width = 2 height = 1" + kTwoByTwo + "tbl size = 3");
}

TEST(GlpFeatureTest, ComparesAPartOfTheWindow) {
  // A threshold of -1 shifts correlations of -1, 0 and 1 to the entries 0, 1 and 2. In the third
  // case the part is flat, which gives 0 and so 6, whatever the 90 above it.
  EXPECT_EQ(activityOf(glpFeature(), {0, 0, 90, 20}), 7);
  EXPECT_EQ(activityOf(glpFeature(), {0, 0, 20, 90}), 5);
  EXPECT_EQ(activityOf(glpFeature(), {0, 90, 20, 20}), 6);
}

// Sees all frequencies that there are.
vpf_FourierFeature fourierFeature(int32 heightA) {
  // For 16 * 8 frequencies. Table i holds 0 and i, so the first one adds nothing even where it
  // finds a value.
  std::vector<float> tables;
  for (int32 i = 0; i < 128; ++i) {
    tables.push_back(0);
    tables.push_back(static_cast<float>(i));
  }
  return readFrom<vpf_FourierFeature>(
      "vpf_FourierFeature 1.00 fac arr = " +
      floats(std::vector<float>(128, 1e3f)) + "thr arr = " +
      floats(std::vector<float>(128, 0)) + "act arr = " + floats(tables) +
      "patch width = 16 patch height = " + std::to_string(heightA) +
      " tbl size = 2");
}

TEST(FourierFeatureTest, LooksAtTheSpectrum) {
  uint8 flat[256] = {}, waves[256];
  for (int32 i = 0; i < 256; ++i) waves[i] = i / 16 % 2 == 0 ? 0 : 200;
  const vpf_FourierFeature feature = fourierFeature(16);
  EXPECT_EQ(feature.activity(vpf_Pixels{flat, 16}), 0);
  EXPECT_GT(feature.activity(vpf_Pixels{waves, 16}), 0);
  // A height of 12 needs 16 * 6 = 96 entries and there are 128, so isConsistent() accepts it, and
  // the error has to come from activity().
  EXPECT_NE(errorOf([&] {
              fourierFeature(12).activity(vpf_Pixels{waves, 16});
            }),
            "");
}

// Whatever files hold, it ends in an error or a result.
TEST(PixelFeatureTest, SurvivesDamagedData) {
  const auto run = [](const auto& featureA) {
    using Feature = std::decay_t<decltype(featureA)>;
    forDamagedData(featureA, [&](const std::string& dataA, esm_IOType typeA) {
      errorOf([&] {
        const auto feature = readFrom<Feature>(dataA, typeA);
        // Damage may enlarge the window, and activityOf() has no more than four pixels to show.
        if (feature.patchWidth() > 2 || feature.patchHeight() > 2) return;
        activityOf(feature, {10, 0, 0, 10});
      });
    });
  };
  run(pixelFeature());
  run(ndpFeature());
  run(logisticFeature());
  run(glpFeature());
}

}  // namespace

FACE_NAMESPACE_END
