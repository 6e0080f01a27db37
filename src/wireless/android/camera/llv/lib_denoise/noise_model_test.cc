/*
 * Checks the noise model from outside, through the profile, the adapted parameters and the log.
 * Most tests load metadata for a whole sensor, run one update on an evenly bright level 4 and
 * compare single tiles with hand-calculated values. They use read noise, which ignores brightness,
 * where only gains or positions should matter. Order counts in the tests that reuse a model, since
 * it keeps the lens shading, the last lux index and the count of steady frames between updates.
 */
#include "wireless/android/camera/llv/lib_denoise/noise_model.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::Plane;
using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;
using testing::Pointwise;

constexpr int32_t kWidth = 1920, kHeight = 1080;

// Its noise does not depend on brightness, and device 2 expects 1024 of it.
constexpr std::array<double, 4> kReadNoise = {0, 0, 0, 0.09676};

CaptureInfo WholeSensor() {
  CaptureInfo info;
  info.crop = {4032, 3024, 0, 0, 4032, 3024};
  return info;
}

// Level 4 of the Gaussian pyramid, which is padded.
Plane<uint8_t, 1> GaussLevel4(uint8_t brightness, int32_t width = 128,
                              int32_t height = 80) {
  // The defaults, 128 x 80, are larger than the 120 x 68 tiles of the test frames, so the model
  // has to tell padded from real size.
  Plane<uint8_t, 1> plane(width, height);
  plane.Fill(brightness);
  return plane;
}

TEST(NoiseModelTest, GivesEveryTileTheNoiseOfTheSensor) {
  NoiseModel model(kWidth, kHeight, k845Device);
  DenoiseParam param(k845Device);
  model.SetNoiseParam(0, kReadNoise);
  model.SetCaptureInfo(WholeSensor());
  // Metadata alone makes no profile; it takes an update.
  EXPECT_EQ(model.noise_profile(), nullptr);
  ASSERT_TRUE(model.UpdateNoiseProfile(GaussLevel4(100), &param));
  const Plane<float, 1>* const profile = model.noise_profile();
  ASSERT_NE(profile, nullptr);
  ASSERT_EQ(profile->width, 120);
  ASSERT_EQ(profile->height, 68);
  for (int y = 0; y < 68; ++y) {
    for (int x = 0; x < 120; ++x) ASSERT_NEAR(profile->At(x, y), 1024, 1);
  }
}

// Photon noise grows with the light that reached the sensor, which is half of
// what the image shows after a gain of 2; that quadruples the noise.
TEST(NoiseModelTest, LooksBehindTheToneCurves) {
  NoiseModel model(kWidth, kHeight, kTolva2017Device);
  DenoiseParam param(kTolva2017Device);
  model.SetNoiseParam(0, {0, 0.01, 0, 0});
  CaptureInfo info = WholeSensor();
  // Captures `info` by reference, so the curve that is set further down reaches the last call.
  const auto noise_at = [&](uint8_t brightness) {
    model.SetCaptureInfo(info);
    // An ASSERT would not compile here, since it returns nothing and the lambda returns a value.
    EXPECT_TRUE(model.UpdateNoiseProfile(GaussLevel4(brightness), &param));
    return model.noise_profile()->At(50, 50);
  };
  const float without_curve = noise_at(100);
  EXPECT_GT(without_curve, 0);
  EXPECT_NEAR(noise_at(50), without_curve / 2, 0.01f);
  // 8192 / 4096 is a gain of 2. This device reads just the first entry.
  const std::vector<uint64_t> gain_of_2(GtmCurve::kNumEntries, 8192);
  info.gtm = gain_of_2.data();
  // Level 100 leads back to 50, which has half the noise; the gain then multiplies it by 2 * 2,
  // which makes twice the noise without a curve.
  EXPECT_NEAR(noise_at(100), without_curve * 2, 0.01f);
}

TEST(NoiseModelTest, FindsTilesInTheLensShadingMap) {
  // A gain of 3 in cells (4, 3) and (15, 10).
  std::vector<float> lens_shading(17 * 13 * 4, 1.0f);
  // The map runs row by row with 4 gains per cell, hence (row * 17 + column) * 4.
  std::fill_n(&lens_shading[(3 * 17 + 4) * 4], 4, 3.0f);
  std::fill_n(&lens_shading[(10 * 17 + 15) * 4], 4, 3.0f);
  NoiseModel model(kWidth, kHeight, k845Device);
  DenoiseParam param(k845Device);
  model.SetNoiseParam(0, kReadNoise);
  CaptureInfo info = WholeSensor();
  info.lens_shading = lens_shading.data();
  model.SetCaptureInfo(info);
  ASSERT_TRUE(model.UpdateNoiseProfile(GaussLevel4(100), &param));
  // A tile is 31 / 237 of a cell wide and 37 / 232 high, so tile (34, 20) lies at (4.45, 3.19).
  // The gain of 3 counts squared, as noise is in squared levels.
  EXPECT_NEAR(model.noise_profile()->At(34, 20), 9 * 1024, 9);
  // The last tile lies at (15.57, 10.69). Spreading the tiles over the map by their number alone,
  // without the padding, would miss this cell.
  EXPECT_NEAR(model.noise_profile()->At(119, 67), 9 * 1024, 9);
  EXPECT_NEAR(model.noise_profile()->At(0, 0), 1024, 1);

  // The middle of the sensor begins there.
  info.crop = {4032, 3024, 1008, 756, 2016, 1512};
  // Null keeps the map from above, so the same two cells stay bright.
  info.lens_shading = nullptr;
  model.SetCaptureInfo(info);
  ASSERT_TRUE(model.UpdateNoiseProfile(GaussLevel4(100), &param));
  // The offsets are 1008 / 237 = 4.25 and 756 / 232 = 3.26, in cell (4, 3).
  EXPECT_NEAR(model.noise_profile()->At(0, 0), 9 * 1024, 9);
  // With half the crop, tiles are 15 x 18 pixels, and this one lies at (6.41, 4.81), where the
  // gain is 1.
  EXPECT_NEAR(model.noise_profile()->At(34, 20), 1024, 1);
}

// Seventeen cells of 240 pixels leave some of these 4096 over.
TEST(NoiseModelTest, KnowsTheNoiseUpToTheSensorsLastPixels) {
  NoiseModel model(4096, 2160, k845Device);
  DenoiseParam param(k845Device);
  model.SetNoiseParam(0, kReadNoise);
  CaptureInfo info;
  info.crop = {4096, 3072, 0, 0, 4096, 3072};
  model.SetCaptureInfo(info);
  // Tile 255 would begin at 255 * 16 / 240 = 17.0, just past the last column, if its position were
  // not limited.
  EXPECT_TRUE(model.UpdateNoiseProfile(GaussLevel4(100, 256, 144), &param));
}

// One gain and the contrast boost that it should lead to.
struct GainCase {
  const char* name;
  Device device;
  int32_t camera_id;
  float total_gain;
  float boost;  // Where the tuning has 10, 20, ... 70 for its gains.
};

// Runs the same check for different devices, cameras and gains.
class NoiseModelGainTest : public testing::TestWithParam<GainCase> {};

TEST_P(NoiseModelGainTest, InterpolatesTheTuning) {
  const GainCase& c = GetParam();
  NoiseModel model(kWidth, kHeight, c.device);
  DenoiseParam param(c.device);
  // Seven values, one for each trigger, so that the result tells which triggers were used.
  param.contrast_boost_region = {10, 20, 30, 40, 50, 60, 70};
  param.contrast_boost_scale = {1.0f, 0.5f};  // The third level lacks one.
  CaptureInfo info = WholeSensor();
  info.total_gain = c.total_gain;
  model.SetNoiseParam(c.camera_id, kReadNoise);
  model.SetCaptureInfo(info);
  // The result is not checked: the boost is set before the noise map, which cannot succeed for
  // each of these gains.
  model.UpdateNoiseProfile(GaussLevel4(100), &param);
  EXPECT_THAT(param.contrast_boost,
              Pointwise(testing::FloatNear(0.01f),
                        {c.boost, c.boost / 2, c.boost / 2}));
}

// Values on a trigger tell the lists apart. A gain of 9 is the third back trigger and gives 30,
// while the front list would give 25. On the 845, 55 * 4 and 43 * 4 both come down to 4, its third
// trigger; camera 3 has no divisor, so its 4 stays.
INSTANTIATE_TEST_SUITE_P(
    NoiseModel, NoiseModelGainTest,
    testing::Values(GainCase{"Low", kTolva2017Device, 0, 1, 10},
                    GainCase{"BetweenTriggers", kTolva2017Device, 0, 50,
                             55.17f},
                    GainCase{"High", kTolva2017Device, 0, 93, 70},
                    GainCase{"OtherCamera", kTolva2017Device, 1, 12, 30},
                    GainCase{"OtherDevice", Device{7}, 1, 9, 30},
                    GainCase{"ScaledBack", k845Device, 0, 55 * 4, 30},
                    GainCase{"ScaledFront", k845ChromaDevice, 2, 43 * 4, 30},
                    GainCase{"UnknownCamera", k845Device, 3, 4, 30},
                    GainCase{"NoNumber", k845Device, 0,
                             std::numeric_limits<float>::quiet_NaN(), 10}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(NoiseModelTest, TrustsThePastLessWhileTheLightChanges) {
  NoiseModel model(kWidth, kHeight, k845Device);
  DenoiseParam param(k845Device);
  CaptureInfo info = WholeSensor();
  model.SetNoiseParam(0, kReadNoise);
  const auto next_noise_factor = [&](float lux_index) {
    info.lux_index = lux_index;
    model.SetCaptureInfo(info);
    model.UpdateNoiseProfile(GaussLevel4(100), &param);
    return param.noise_factor;
  };
  // These are minimum plus delta of the tuning, and below the minimum alone: 0.35 + 0.65 = 1 for
  // the first.
  const auto steady = Pointwise(FloatNear(1e-6f), {1.0f, 0.5f, 0.5f, 0.25f});
  const auto changing = Pointwise(FloatNear(1e-6f), {0.35f, 0.15f, 0.1f, 0.1f});
  EXPECT_THAT(next_noise_factor(300), steady);
  // A change of 3.9 is just below the limit of 4.
  EXPECT_THAT(next_noise_factor(303.9f), steady);
  // The first of these frames jumps by 6.1 and sets the count to 0; the other five raise it to 5,
  // which still adds nothing.
  for (int i = 0; i < 6; ++i) EXPECT_THAT(next_noise_factor(310), changing);
  // The sixth steady frame adds a fifth of the delta.
  EXPECT_NEAR(next_noise_factor(310)[0], 0.35f + 0.2f * 0.65f, 1e-6f);
  // These reach a count of 9, so the next frame is the tenth and gets the full delta.
  for (int i = 0; i < 3; ++i) next_noise_factor(310);
  EXPECT_THAT(next_noise_factor(310), steady);

  EXPECT_THAT(next_noise_factor(0), changing);
  model.Restart();
  // From 0 to 500 would be a jump if Restart had not dropped the earlier frame.
  EXPECT_THAT(next_noise_factor(500), steady);
}

TEST(NoiseModelTest, HasNoProfileWithoutUsableMetadata) {
  NoiseModel model(kWidth, kHeight, k845Device);
  DenoiseParam param(k845Device);
  // A refusal has to show both in the result and in a null profile.
  const auto refuses = [&](const CaptureInfo& info) {
    model.SetCaptureInfo(info);
    return !model.UpdateNoiseProfile(GaussLevel4(100), &param) &&
           model.noise_profile() == nullptr;
  };
  base::LogCapture log;
  EXPECT_FALSE(model.UpdateNoiseProfile(GaussLevel4(100), &param));
  EXPECT_THAT(log.Warnings(),
              ElementsAre("No valid metadata set for noise profile "
                          "calculation."));

  model.SetNoiseParam(0, kReadNoise);
  // Default metadata has a sensor without pixels, which is refused before the pipeline runs.
  EXPECT_TRUE(refuses(CaptureInfo()));
  CaptureInfo no_gain = WholeSensor();
  // Passes the checks on sizes and shows only as values in the map that are not finite.
  no_gain.digital_gain = std::numeric_limits<float>::infinity();
  EXPECT_TRUE(refuses(no_gain));
  // Compared before the last case below, which logs an error of its own.
  EXPECT_THAT(log.Errors(),
              ElementsAre(HasSubstr("a sensor of 0 x 0 pixels"),
                          "Halide calculation of noise map failed."));
  // A failed update does not stick: the next usable metadata gives a profile again.
  EXPECT_FALSE(refuses(WholeSensor()));
  // One column short of the 120 tiles.
  EXPECT_FALSE(model.UpdateNoiseProfile(Plane<uint8_t, 1>(119, 80), &param));
}

TEST(NoiseModelTest, GoesOnWithoutAnInvertibleColourMatrix) {
  NoiseModel model(kWidth, kHeight, k845Device);
  DenoiseParam param(k845Device);
  // Two equal rows make the determinant exactly 0.
  const std::vector<float> ccm = {1, 1, 0, 1, 1, 0, 0, 0, 1};
  CaptureInfo info = WholeSensor();
  info.ccm = ccm.data();
  model.SetNoiseParam(0, kReadNoise);
  model.SetCaptureInfo(info);
  base::LogCapture log;
  EXPECT_TRUE(model.UpdateNoiseProfile(GaussLevel4(100), &param));
  EXPECT_THAT(log.Errors(), ElementsAre("CCM matrix not invertible."));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
