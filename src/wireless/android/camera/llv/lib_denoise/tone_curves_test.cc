/*
 * Loads raw table entries into three kinds of tone curve and checks that Undo leads a toned level
 * back to the level before it, together with the factor by which the curve raised the noise's
 * variance. That factor is the square of a gain, so a curve that doubles gives 4. Expected values
 * follow from the formula that filled the table, and rounding sets the tolerances. A curve that
 * was not loaded, was loaded with null or got unusable entries must change nothing.
 */
#include "wireless/android/camera/llv/lib_denoise/tone_curves.h"

#include <cmath>
#include <cstdint>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using testing::ElementsAre;

struct Undone {
  float level;
  float noise;
};

template <typename Curve>
Undone Undo(const Curve& curve, float level) {
  // Noise starts at 1, so it reads 1 whether a curve without effect leaves it alone or multiplies
  // it by 1.
  Undone result = {0.0f, 1.0f};
  result.level = curve.Undo(level, &result.noise);
  return result;
}

template <typename Curve>
void ExpectChangesNothing(const Curve& curve) {
  for (const float level : {0.0f, 1.0f, 100.5f, 255.0f}) {
    EXPECT_EQ(Undo(curve, level).level, level);
    EXPECT_EQ(Undo(curve, level).noise, 1.0f);
  }
}

TEST(GtmCurveTest, IsAGainOnDevice0) {
  // What is above the 18 bits belongs to something else.
  std::vector<uint64_t> entries(GtmCurve::kNumEntries, 8192 | 1 << 18);
  GtmCurve curve(kTolva2017Device);
  ExpectChangesNothing(curve);
  curve.Load(entries.data());
  // An entry of 8192 is a gain of 2: 101 / 2 = 50.5, and the variance shrinks by 2 * 2 = 4.
  EXPECT_EQ(Undo(curve, 101).level, 50.5f);
  EXPECT_EQ(Undo(curve, 101).noise, 4.0f);
  curve.Load(nullptr);
  ExpectChangesNothing(curve);

  // One zero among good entries is enough to reject the whole table.
  entries[0] = 0;
  base::LogCapture log;
  curve.Load(entries.data());
  EXPECT_EQ(log.Errors().size(), 1);
  ExpectChangesNothing(curve);
}

TEST(GtmCurveTest, IsACurveOnDevice2) {
  // Doubles dark levels; the last line leads to white.
  const std::vector<uint64_t> entries(GtmCurve::kNumEntries,
                                      uint64_t{8192} << 32);
  GtmCurve curve(k845Device);
  curve.Load(entries.data());
  for (const int level : {20, 100, 200, 250}) {
    EXPECT_NEAR(Undo(curve, level).level, level / 2.0f, 1.5f) << level;
    // The tolerance narrows as the level grows, from 1.5 at 20 to 0.12 at 250.
    EXPECT_NEAR(Undo(curve, level).noise, 4.0f, 30.0f / level) << level;
  }
  EXPECT_EQ(Undo(curve, 255).level, 255.0f);
  EXPECT_EQ(Undo(curve, 0).level, 0.0f);
}

TEST(GtmCurveTest, MayAmplifyBy64) {
  const std::vector<uint64_t> entries(GtmCurve::kNumEntries, ~uint64_t{0});
  GtmCurve curve(k845Device);
  curve.Load(entries.data());
  // 128 / 64 = 2 is the most that may be left under the largest entries.
  EXPECT_LE(Undo(curve, 128).level, 2.0f);
}

TEST(GtmCurveTest, SurvivesAnyEntries) {
  uint64_t random = 1;
  for (int i = 0; i < 1000; ++i) {
    std::vector<uint64_t> entries(GtmCurve::kNumEntries);
    for (uint64_t& entry : entries) {
      // Wraps modulo 2^64 and starts from a fixed value, so a failure comes back on the next run.
      random = random * 6364136223846793005u + 1442695040888963407u;
      entry = random;
    }
    GtmCurve curve(k845ChromaDevice);
    curve.Load(entries.data());
    for (int level = 0; level < 256; ++level) {
      const Undone undone = Undo(curve, level);
      ASSERT_TRUE(undone.level >= 0 && undone.level <= 255) << undone.level;
      ASSERT_TRUE(std::isfinite(undone.noise));
    }
  }
}

TEST(GammaCurveTest, UndoesASquareRoot) {
  GammaCurve curve(k845Device);
  ExpectChangesNothing(curve);
  std::vector<int32_t> entries(curve.num_entries());
  for (int i = 0; i < curve.num_entries(); ++i) {
    // Entry 255 becomes 1023, the most that 10 bits hold. Bit 10 is set on top and must not show
    // in the results.
    entries[i] = std::lround(1023 * std::sqrt(i / 255.0)) | 1 << 10;
  }
  curve.Load(entries.data());
  for (const int level : {60, 100, 200, 250}) {
    // The curve is out = sqrt(255 * in), so 100 leads back to 100 * 100 / 255 = 39.2. Its slope
    // there is 127.5 / 100 = 1.275, the square root of the noise factor.
    const float before = level * level / 255.0f;
    EXPECT_NEAR(Undo(curve, level).level, before, 1.5f) << level;
    // The entries' 10 bits allow only steps of 0.25 for the slope.
    EXPECT_NEAR(std::sqrt(Undo(curve, level).noise), 127.5f / level, 0.15f)
        << level;
  }
  EXPECT_EQ(Undo(curve, 0).level, 0.0f);
}

TEST(GammaCurveTest, IgnoresACurveThatFalls) {
  GammaCurve curve(kTolva2017Device);
  std::vector<int32_t> entries(curve.num_entries(), 5);
  // The entries run 5, 6, 5, so the curve falls at the third.
  entries[1] = 6;
  base::LogCapture log;
  curve.Load(entries.data());
  EXPECT_THAT(log.Errors(), ElementsAre("The curve is not monotonic."));
  ExpectChangesNothing(curve);
}

// A curve that lifts every entry but the outer ones by one.
TEST(LtmCurveTest, UndoesDisplacements) {
  struct Case {
    Device device;
    int num_entries;
  };
  for (const Case c : {Case{kTolva2017Device, 128}, Case{k845Device, 64},
                       Case{k845Device, 32}}) {
    SCOPED_TRACE(c.num_entries);
    // A displacement counts num_entries / 2^24 entries, or / 2^22.
    std::vector<float> displacements(c.num_entries, (1 << 24) / 128.0f);
    std::vector<int32_t> curve(c.num_entries, 2048);
    std::vector<int32_t> scale(c.num_entries, 2048 / c.num_entries | 1 << 12);
    displacements[0] = curve[0] = 0;
    LtmCurve ltm(c.device);
    ltm.Load(c.num_entries, displacements.data(), curve.data(), scale.data());

    // With 128 entries, one spans 2 levels and 128 leads back to 126. The noise follows the ratio
    // of the levels, not the slope: (128 / 126)^2 is about 1.03.
    const float entry = 256.0f / c.num_entries;
    EXPECT_NEAR(Undo(ltm, 128).level, 128 - entry, 0.01f);
    EXPECT_NEAR(Undo(ltm, 128).noise, std::pow(128 / (128 - entry), 2), 0.01f);
    EXPECT_EQ(Undo(ltm, 0).level, 0.0f);
    ltm.Load(c.num_entries, nullptr, nullptr, nullptr);
    ExpectChangesNothing(ltm);
  }
}

TEST(LtmCurveTest, IgnoresUnusableCurves) {
  // Entry 1 moves by 9e6 * 4 / 2^24 = 2.14577 entries to 3.14577, beyond entry 2, which stays at
  // 2.
  const std::vector<float> falling = {0, 9e6f, 0, 0};
  LtmCurve ltm(kTolva2017Device);
  base::LogCapture log;
  ltm.Load(4, falling.data(), nullptr, nullptr);
  EXPECT_THAT(log.Errors(), ElementsAre("The curve is not monotonic at 2",
                                        testing::StartsWith("3.1457")));
  // NaN compares false with every number, so a plain search for a falling entry would miss it. Its
  // two errors bring the count to 4.
  const std::vector<float> no_number = {NAN, NAN};
  ltm.Load(2, no_number.data(), nullptr, nullptr);
  EXPECT_EQ(log.Errors().size(), 4);
  ExpectChangesNothing(ltm);

  // The vector does hold 129 entries, so it is the count itself that must be refused.
  const std::vector<float> too_many(129);
  ltm.Load(129, too_many.data(), nullptr, nullptr);
  ltm.Load(-1, too_many.data(), nullptr, nullptr);
  ExpectChangesNothing(ltm);
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
