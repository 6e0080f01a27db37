#include "albari/vision/halvek_legacy/VisualSensing/Networks/Feature.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Looks at a single pixel, for which a network gives its double.
template <typename Feature>
Feature doublingFeature() {
  Feature feature;
  feature.width = 1;
  feature.height = 1;
  feature.net.set(factorNet({2}));
  feature.factor = 10;
  return feature;
}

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
  EXPECT_EQ(feature.evaluate(Pixel(228).patch, opinion), vbs_PASSED);
  EXPECT_FLOAT_EQ(opinion.activity, 15.6f);
  EXPECT_FLOAT_EQ(opinion.confidence, 15.6f);
  EXPECT_EQ(feature.test(Pixel(128).patch), vbs_REJECTED) << "0 is too little";

  feature.classicConfidence = false;
  feature.evaluate(Pixel(28).patch, opinion);
  EXPECT_FLOAT_EQ(opinion.confidence, 16.6f) << "activity back to 0";
  EXPECT_EQ(opinion.stages, 2u);
}

TEST(NetFeatureTest, BringsWindowsToTheSameContrast) {
  auto feature = doublingFeature<vin_Feature>();
  feature.normalizeVariance = true;
  EXPECT_EQ(feature.activity(Pixel(228).patch), 0) << "flat";
  feature.minVariance = 4;
  EXPECT_EQ(feature.activity(Pixel(228).patch), 0);
}

TEST(NetFeatureTest, ConvertsNetworksForBytes) {
  const auto source = doublingFeature<vin_Feature>();
  std::string text = written(source);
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
  feature.net = ebs_ObjectRef();
  EXPECT_EQ(feature.test(Pixel(1).patch), vbs_PASSED);
}

template <typename Feature>
void runDamaged() {
  const Pixel pixel(200);
  forDamagedData(doublingFeature<Feature>(), [&](const std::string& dataA,
                                                 esm_IOType typeA) {
    errorOf([&] { readFrom<Feature>(dataA, typeA).activity(pixel.patch); });
  });
}

// Whatever module files hold, it ends in an error or a result.
TEST(NetFeatureTest, SurvivesDamagedData) {
  runDamaged<vin_Feature>();
  runDamaged<vin_Int8Feature>();
}

}  // namespace

FACE_NAMESPACE_END
