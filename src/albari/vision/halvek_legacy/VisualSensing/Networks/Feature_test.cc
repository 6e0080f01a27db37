/*
 * Tests network features mostly with a network small enough to follow by hand: one pixel in, its
 * double out, then times 10. With it the tests check activity and confidence, normalization,
 * conversion to bytes and the refusal of unfit windows or networks. A second network of 16 by 16
 * weights works inside a whole detector. The last test feeds damaged data to both kinds of
 * features.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Feature.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AdvancedDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Looks at a single pixel, for which a network gives its double.
template <typename Feature>
Feature doublingFeature() {
  // rejThr stays 0, normalizeVariance false and classicConfidence true unless a test changes them.
  Feature feature;
  feature.width = 1;
  feature.height = 1;
  feature.net.set(factorNet({2}));
  feature.factor = 10;
  return feature;
}

// Keeps the image and its sums beside the patch, so that they live as long as it does. A temporary
// Pixel lasts until the end of the full expression, and so through the call that gets its patch.
struct Pixel {
  explicit Pixel(uint8 valueA) : image(1, 1) {
    image.fill(valueA);
    patch.cover(image, sums);
  }

  eim_ByteImage image;
  vlf_IntegralImages sums;
  vlf_Patch patch;
};

TEST(NetFeatureTest, AsksItsNetwork) {
  auto feature = doublingFeature<vin_Feature>();
  feature.checkIntegrity();
  vlf_Opinion opinion;
  // The network sees 0.78 for pixel 228 and doubles it to 1.56; the factor of 10 makes that 15.6.
  EXPECT_EQ(feature.evaluate(Pixel(228).patch, opinion), vbs_PASSED);
  EXPECT_FLOAT_EQ(opinion.activity, 15.6f);
  EXPECT_FLOAT_EQ(opinion.confidence, 15.6f);
  EXPECT_EQ(feature.test(Pixel(128).patch), vbs_REJECTED) << "0 is too little";

  feature.classicConfidence = false;
  // Pixel 28 adds -15.6, which brings the sum and the margin to 0. That rejects the window, but
  // adds 1 / (1 - 0) = 1 to the confidence of 15.6.
  feature.evaluate(Pixel(28).patch, opinion);
  EXPECT_FLOAT_EQ(opinion.confidence, 16.6f) << "activity back to 0";
  EXPECT_EQ(opinion.stages, 2u);
}

TEST(NetFeatureTest, BringsWindowsToTheSameContrast) {
  auto feature = doublingFeature<vin_Feature>();
  feature.normalizeVariance = true;
  // A single pixel is its own mean, so the variance is 0 and the factor becomes 0.
  EXPECT_EQ(feature.activity(Pixel(228).patch), 0) << "flat";
  // Now the factor is 1 / sqrt(4) = 0.5, but the difference from the mean is still 0.
  feature.minVariance = 4;
  EXPECT_EQ(feature.activity(Pixel(228).patch), 0);
}

TEST(NetFeatureTest, ConvertsNetworksForBytes) {
  const auto source = doublingFeature<vin_Feature>();
  std::string text = written(source);
  // Both classes write the same fields, so changing the name is enough to hand a network of floats
  // to the byte feature.
  text.replace(0, std::string("vin_Feature").size(), "vin_Int8Feature");
  const auto feature = readFrom<vin_Int8Feature>(text);
  feature.checkIntegrity();
  EXPECT_NEAR(feature.activity(Pixel(228).patch), 15.6, 0.2);
  EXPECT_THAT(errorOf([] {
                readFrom<vin_Int8Feature>(
                    "vin_Int8Feature 1.00 { net = vin_ImageSize 1.00 { } }");
              }),
              HasSubstr("invalid network (vin_ImageSize)"));
}

TEST(NetFeatureTest, RefusesOtherWindows) {
  auto feature = doublingFeature<vin_Feature>();
  feature.width = 2;
  EXPECT_THAT(errorOf([&] { feature.test(Pixel(1).patch); }),
              HasSubstr("patch size mismatch"));
  EXPECT_THAT(errorOf([&] { feature.checkIntegrity(); }),
              HasSubstr("network front area (1x1) differs from patch size "
                        "(2x1)."));
  // Without a network the window passes before its size is compared, though the width is still
  // wrong.
  feature.net = ebs_ObjectRef();
  EXPECT_EQ(feature.test(Pixel(1).patch), vbs_PASSED);
}

// Sees the mark of the tests of other features.
vin_Feature markNetwork() {
  eim_ByteImage mark(16, 16);
  drawMark(mark, 0, 0);
  vin_FullLayer layer;
  layer.fAreaE = {16, 16};
  layer.rAreaE = {1, 1};
  vin_Image weights({16, 16}, 0);
  // Weights are 1 on the bright pixels of the mark and -1 elsewhere, so light on the mark raises
  // the sum and light beside it lowers it.
  std::transform(mark.begin(), mark.end(), weights.begin(),
                 [](uint8 pixelA) { return pixelA > 150 ? 1.0f : -1.0f; });
  layer.weightImageArr.append(weights);
  vin_Feature feature;
  feature.width = 16;
  feature.height = 16;
  feature.specsE.rollDev = 20;
  feature.rejThr = 50;
  feature.net.set(layer);
  return feature;
}

// Networks cannot be turned, but for upright faces they need not be.
TEST(NetFeatureTest, LooksFirstForADetector) {
  vlf_AdvancedDetector detector;
  detector.patchSize = {16, 16};
  egp_SpatialGraph eyes;
  eyes.addNode(0, {3, 8, 0});
  eyes.addNode(1, {13, 8, 0});
  detector.graph.set(eyes);
  detector.refId2 = 1;
  detector.scaleStep = 1.2f;
  detector.setRange(10, 11);
  detector.setSensitivity(0);
  detector.preChannels.featureList.append(markNetwork());
  vlf_CompactQuadFeature feature = markFeature();
  feature.specs(markNetwork().specs());
  detector.mainChannels.featureList.append(feature);

  eim_ByteImage image = ground(64, 64);
  vde_DetInfoArr found;
  detector.process(image, ets_IntRect(), found);
  // A result comes back even without the mark, so the sign of its act has to tell the two cases
  // apart.
  ASSERT_EQ(found.size(), 1);
  EXPECT_LT(found[0].act, 0);
  drawMark(image, 24, 20);
  detector.process(image, ets_IntRect(), found);
  ASSERT_EQ(found.size(), 1);
  EXPECT_GT(found[0].act, 0);
  EXPECT_EQ(found[0].uls.x, 24);
  EXPECT_EQ(found[0].uls.y, 20);

  // With this range process() has to roll its features, and the error from the network feature
  // comes through to the caller.
  detector.setRollRange(-90, 180);
  EXPECT_THAT(errorOf([&] { detector.process(image, ets_IntRect(), found); }),
              HasSubstr("void vin_Feature::roll( float angleA )"));
}

template <typename Feature>
void runDamaged() {
  const Pixel pixel(200);
  forDamagedData(doublingFeature<Feature>(), [&](const std::string& dataA,
                                                 esm_IOType typeA) {
    // Using what was read matters as much as reading it: damage that still loads must not break
    // activity(). Which errors come is ignored.
    errorOf([&] { readFrom<Feature>(dataA, typeA).activity(pixel.patch); });
  });
}

// Whatever module files hold, it ends in an error or a result.
TEST(NetFeatureTest, SurvivesDamagedData) {
  runDamaged<vin_Feature>();
  // The data holds a network of floats, so damaged input goes through the conversion in read(),
  // too.
  runDamaged<vin_Int8Feature>();
}

}  // namespace

FACE_NAMESPACE_END
