/*
 * Tests the parts that a feature works with: patches that slide over integral images, the ranking
 * value of opinions, and the defaults of the feature base class. Patches are checked against sums
 * made pixel by pixel. Two small features override just a few methods, so that the tests reach
 * what the base class derives from them and what it raises for the rest.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

// The values wrap at 256, so pixel 7 is 259 - 256 = 3. As 37 is odd, the first 256 pixels all
// differ, and a window read from a wrong place shows.
eim_ByteImage numberedImage(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    image.data[i] = static_cast<uint8>(37 * i);
  }
  return image;
}

TEST(PatchTest, SumsThePixelsOfItsWindow) {
  const eim_ByteImage image = numberedImage(9, 7);
  vlf_IntegralImages integral;
  integral.build(image);
  vlf_Patch patch(4, 3);
  ASSERT_TRUE(patch.setImage(image, integral));
  int32 windows = 0;
  for (int32 y = 0; patch.moveTo(0, y); ++y) {
    do {
      uint32 sum = 0, sqSum = 0;
      // Walks the 4 by 3 window row by row: i = 6 is column 2 of row 1.
      for (int32 i = 0; i < 12; ++i) {
        const uint32 pixel = image.pixel(patch.x + i % 4, patch.y + i / 4);
        sum += pixel;
        sqSum += pixel * pixel;
      }
      // Index of the table entry three rows down. The sum of a window is bottom right minus bottom
      // left minus top right plus top left, in the table of squares as well.
      const int32 below = 3 * patch.intWidth;
      EXPECT_EQ(patch.sums[below + 4] - patch.sums[below] - patch.sums[4] +
                    patch.sums[0],
                sum);
      EXPECT_EQ(patch.sqSums[below + 4] - patch.sqSums[below] -
                    patch.sqSums[4] + patch.sqSums[0],
                sqSum);
      EXPECT_EQ(*patch.pixels, image.pixel(patch.x, patch.y));
      ++windows;
    } while (patch.stepRight());
  }
  // A window 4 wide has 9 - 4 + 1 = 6 places in a row, and one 3 high has 7 - 3 + 1 = 5 rows.
  EXPECT_EQ(windows, 6 * 5);
}

TEST(PatchTest, StaysInsideItsImage) {
  const eim_ByteImage image = numberedImage(9, 7);
  vlf_IntegralImages integral;
  vlf_Patch patch;
  // The patch takes the size of the whole image, so that the origin is its one valid place.
  patch.cover(image, integral);
  EXPECT_EQ(patch.width, 9);
  EXPECT_TRUE(patch.move(0, 0));
  EXPECT_FALSE(patch.stepRight());
  EXPECT_FALSE(patch.move(0, -1));
  // The largest int32 must be refused too, although adding the width to it would overflow.
  EXPECT_FALSE(patch.move(0x7fffffff, 0));
  // Refused moves leave the patch where it was.
  EXPECT_EQ(patch.pixels, image.data);

  vlf_Patch large(10, 2);
  // One pixel too wide for the image: setImage refuses and leaves the tables unset.
  EXPECT_FALSE(large.setImage(image, integral));
  EXPECT_EQ(large.sums, nullptr);
  // What is stored has no image.
  readFrom(written(patch), patch);
  EXPECT_EQ(patch.height, 7);
  EXPECT_EQ(patch.pixels, nullptr);
}

struct OpinionCase {
  int32 status;
  float confidence;
  double value;
};

// A rejected or passed window ranks from its stage, here 3, an accepted one from the count of
// stages, here 5. The expected fractions fit 1 / (1 + exp(-confidence / 1000)): 0 gives 0.5, 2000
// gives 0.880797, and a hugely negative confidence gives 0 without leaving the stage.
TEST(OpinionTest, RanksByStagesThenConfidence) {
  for (const auto& [status, confidence, value] :
       {OpinionCase{vbs_REJECTED, 0, 3.5}, OpinionCase{vbs_ACCEPTED, 0, 5.5},
        OpinionCase{vbs_PASSED, 2000, 3.880797},
        OpinionCase{vbs_PASSED, -1e30f, 3}}) {
    vlf_Opinion opinion;
    opinion.stage = 3;
    opinion.stages = 5;
    opinion.status = status;
    opinion.confidence = confidence;
    EXPECT_NEAR(opinion.value(), value, 1e-6);
  }
  EXPECT_EQ(written(vlf_Opinion()),
            "vlf_Opinion 1.00\nactivity =   0\nstage =      0\nstages =     0\n"
            "status =     0\nconfidence = 0\nhit = 1\n");
}

// Passes bright windows.
class PlainFeature : public vlf_Feature {
 public:
  float activity(const vlf_Patch& patchA) const override {
    return *patchA.pixels;
  }
  // Adds to the activity already in the opinion instead of setting it, so what the caller puts
  // there counts towards the threshold of 100.
  int32 evaluate(const vlf_Patch& patchA,
                 vlf_Opinion& opinionA) const override {
    opinionA.activity += activity(patchA);
    return opinionA.activity > 100 ? vbs_PASSED : vbs_REJECTED;
  }
  using vlf_Feature::evaluate;
  void roll(float) override {}
  void mirror(float) override {}
};

// Supplies specs and nothing more, for the base class methods that compute their answer from them.
class FeatureWithSpecs : public PlainFeature {
 public:
  const vlf_Specs& specs() const override { return specsE; }
  using PlainFeature::specs;

  vlf_Specs specsE;
};

TEST(FeatureTest, NeedsOneWayToEvaluate) {
  eim_ByteImage image(1, 1);
  image.fill(90);
  vlf_IntegralImages integral;
  vlf_Patch patch;
  patch.cover(image, integral);
  const PlainFeature feature;
  // A pixel of 90 is not above 100.
  EXPECT_EQ(feature.test(patch), vbs_REJECTED);
  EXPECT_EQ(feature.test(patch, 0.5f), vbs_REJECTED);
  vlf_Opinion opinion;
  // Starting from 20, the same pixel reaches 110 and passes, which shows that the overload with a
  // second argument hands the opinion on.
  opinion.activity = 20;
  EXPECT_EQ(feature.evaluate(patch, 0.5f, opinion), vbs_PASSED);

  FeatureWithSpecs withSpecs;
  withSpecs.specsE.transDev = 2.7f;
  EXPECT_EQ(withSpecs.transRange(), 5);
}

TEST(FeatureTest, SaysWhatItDoesNotImplement) {
  PlainFeature feature;
  // PlainFeature overrides none of these, so each call must end in the base class and raise with
  // the name vlf_Feature.
  for (const std::string& error :
       {errorOf([&] { feature.transRange(); }),
        errorOf([&] { feature.atoms(); }), errorOf([&] { feature.stages(); }),
        errorOf([&] { feature.activeStages(); }),
        errorOf([&] { feature.activeStages(1); }),
        errorOf([&] { feature.resetActiveStages(); }),
        errorOf([&] { feature.fpr(1); }),
        errorOf([&] { feature.specs(vlf_Specs()); }),
        errorOf([&] { feature.patchWidth(); }),
        errorOf([&] { feature.patchHeight(); }),
        errorOf([&] { feature.checkIntegrity(); })}) {
    EXPECT_THAT(error, testing::EndsWith(" in vlf_Feature"));
  }
  EXPECT_THAT(
      errorOf([&] { feature.specs(vlf_Specs()); }),
      testing::EndsWith(" void vlf_Feature::specs( const vlf_Specs& specsA ) "
                        "const:\ncannot set specs in vlf_Feature"));
}

}  // namespace

FACE_NAMESPACE_END
