/*
 * Checks what rectangle features, their compact form and sequences of features make of small
 * windows whose pixels are known. Several tests look at one window in more than one way, by its
 * pixels, by its table of sums, turned, or side by side with its neighbours, and expect results
 * that agree. Window holds pixels and sums together, so sum() has to run again after the pixels
 * change. Features are built from short lists of classifiers, and the last test reads them back
 * from damaged data.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

#include <gmock/gmock.h>

#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Sequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;

// A window of 6 x 5 pixels, and its sums.
struct Window {
  Window() {
    for (int32 i = 0; i < 30; ++i) pixels[i] = static_cast<uint8>(i * i * 7);
    sum();
  }
  void sum() {
    // Each entry is the sum of the pixels above and to the left of it. The first row and column
    // stay 0, which makes the table 7 x 6 = 42 entries for 6 x 5 pixels.
    for (int32 y = 0; y < height; ++y) {
      uint32 row = 0;
      for (int32 x = 0; x < width; ++x) {
        row += pixels[y * width + x];
        sums[(y + 1) * (width + 1) + x + 1] =
            sums[y * (width + 1) + x + 1] + row;
      }
    }
  }
  // By 90 degrees.
  Window turned() const {
    Window turned;
    // The constructor has summed a window 6 pixels wide, with rows of 7 entries. The turned table
    // has rows of 6, so its zero row and column lie elsewhere and would still hold old sums.
    std::fill(std::begin(turned.sums), std::end(turned.sums), 0);
    std::swap(turned.width, turned.height);
    for (int32 i = 0; i < 30; ++i) {
      const int32 x = i % width;
      const int32 y = i / width;
      // The first row becomes the last column. The pixel at (0, 0) goes to index 0 * 5 + 5 - 1 - 0
      // = 4, the end of the first turned row.
      turned.pixels[x * height + height - 1 - y] = pixels[i];
    }
    turned.sum();
    return turned;
  }
  // Rows of the table are one entry longer than those of the pixels, and their length changes when
  // the window is turned.
  vbs_Window view() const { return {sums, nullptr, 1, width + 1}; }

  int32 width = 6, height = 5;
  uint8 pixels[30];
  uint32 sums[42] = {};
};

TEST(RectFeatureTest, FindsItsActivityInATable) {
  const vpf_RectFeature feature =
      rectFeature(2, 2, {{{{0, 0, 2, 2, 1}}, 0, {10, 20, 30}}});
  // The weighted sum picks an entry of {10, 20, 30}, and sums beyond the table take its last one:
  // 0 gives 10, 1 gives 20, 2 and 9 both give 30.
  for (const uint8 pixel : {0, 1, 2, 9}) {
    const uint8 pixels[] = {pixel, 0, 0, 0};
    const float expected = std::min(pixel, uint8{2}) * 10.0f + 10;
    EXPECT_EQ(feature.activity(vpf_Pixels{pixels, 2}, 0, 1), expected);
    const uint32 sums[] = {0, 0, 0, 0, pixel, pixel, 0, pixel, pixel};
    EXPECT_EQ(feature.activity(vbs_Window{sums, nullptr, 1, 3}, 1), expected);
  }
  // Without classifiers the activity is 0, and no pixels are needed for it.
  EXPECT_EQ(vpf_RectFeature().activity(vpf_Pixels{nullptr, 0}), 0);
}

TEST(RectFeatureTest, FindsRectanglesByTheirCorners) {
  for (const int32 width : {1, 2, 15, 24, 63, 127, 128, 254}) {
    // Keeps the number of corners, (width + 1) * (height + 1), within 32767. The widest patch
    // comes close with 255 * 128 = 32640.
    const int32 height = std::min(127, 32767 / (width + 1) - 1);
    std::vector<TestRect> rects;
    for (int32 y = 0; y <= height; ++y) {
      for (int32 x = 0; x <= width; ++x) {
        // Starts at each corner of the grid, the right and lower edges included, where the width
        // or height is 0. Halving the room that is left keeps the far corner inside the patch.
        rects.push_back({x, y, (width - x) / 2, (height - y) / 2, 1});
      }
    }
    const vpf_RectFeature feature =
        rectFeature(width, height, {{rects, 0, {1}}});
    ASSERT_EQ(feature.rects().size(), rects.size());
    for (size_t i = 0; i < rects.size(); ++i) {
      const vpf_Rect& found = feature.rects()[i];
      ASSERT_TRUE(found.x == rects[i].x && found.y == rects[i].y &&
                  found.w == rects[i].w && found.h == rects[i].h)
          << rects[i].x << ' ' << rects[i].y << " of " << width;
    }
  }
}

// Two stages, of two classifiers and of one.
vpf_RectFeature twoStages(float firstA, float secondA) {
  // A classifier with a rejection threshold ends its stage. The activities add up to 18 at most
  // and 12 at least, so a threshold of 100 rejects each window and one of 0 rejects none.
  return rectFeature(6, 5,
                     {{{{0, 0, 3, 2, 1}, {1, 1, 4, 3, -0.5f}}, 0, {1, 2, 3}},
                      {{{2, 0, 3, 5, 0.3f}}, 1, {4, 5, 6}, firstA},
                      {{{0, 4, 6, 1, 0.1f}}, 1, {7, 8, 9}, secondA}});
}

TEST(RectFeatureTest, RejectsByStages) {
  const Window window;
  const vpf_Pixels pixels = {window.pixels, 6};
  // Thresholds this low reject nothing, which gives the total that the passing windows below are
  // compared with.
  const float sum = twoStages(-1e20f, -1e20f).activity(window.view(), 0.01f);
  // A window that is rejected in stage n is expected to give -1 / n, so one that gets further is
  // nearer to 0.
  EXPECT_EQ(twoStages(100, 0).activity(window.view(), 0.01f), -1);
  EXPECT_EQ(twoStages(0, 100).activity(window.view(), 0.01f), -0.5f);
  EXPECT_GT(twoStages(0, 0).activity(window.view(), 0.01f), sum / 2);
  // By its pixels, each classifier counts.
  EXPECT_EQ(twoStages(100, 0).activity(pixels, 0, 0.01f), -0.5f);
  // Here all three classifiers have run when the window is rejected, hence -1 / 3 in place of the
  // -1 / 2 that the two stages give by the sums.
  EXPECT_FLOAT_EQ(twoStages(0, 100).activity(pixels, 0, 0.01f), -1.0f / 3);
  EXPECT_FLOAT_EQ(twoStages(0, 0).activity(pixels, 0, 0.01f), sum / 3);
}

TEST(RectFeatureTest, SeesInATurnedImageWhatItSawBefore) {
  const Window window;
  const Window turned = window.turned();
  // Other factors scale the sums differently, so that the classifiers can reach other entries of
  // their tables.
  for (const float factor : {0.002f, 0.01f, 0.03f}) {
    vpf_RectFeature feature = twoStages(0, 0);
    vpf_CompactRectFeature compact(feature);
    const float expected = feature.activity(window.view(), factor);
    EXPECT_NEAR(compact.activity(window.view(), factor), expected, 0.01);
    feature.turn(vbs_TURN_RIGHT);
    compact.turn(vbs_TURN_RIGHT);
    EXPECT_EQ(feature.patchWidth(), 5);
    EXPECT_EQ(feature.activity(turned.view(), factor), expected);
    EXPECT_NEAR(compact.activity(turned.view(), factor), expected, 0.01);
    // What is stored has turned, too.
    EXPECT_EQ(readFrom<vpf_RectFeature>(written(feature))
                  .activity(turned.view(), factor),
              expected);
    // Two mirrorings make half a turn, and with the quarter here and the one above the feature is
    // back where it began.
    for (const vbs_Turn turn : {vbs_MIRROR_X, vbs_MIRROR_Y, vbs_TURN_RIGHT}) {
      feature.turn(turn);
    }
    EXPECT_EQ(written(feature.activity(window.view(), factor)),
              written(expected));
  }
}

// Stages that let ever fewer windows pass.
vpf_RectFeature manyStages() {
  std::vector<TestClassifier> classifiers;
  for (int32 i = 0; i < 40; ++i) {
    // With x up to 8 and y up to 5, the rectangles of 3 x 4 end at 11 and 9 at most, inside the
    // patch of 12 x 10.
    const auto x = static_cast<uint8>(i * 5 % 9);
    const auto y = static_cast<uint8>(i * 7 % 6);
    TestClassifier classifier{{{x, y, 3, 4, 0.4f}, {x, y, 1, 2, -2}}, -3, {}};
    for (int32 k = 0; k < 8; ++k) {
      // Spreads the values from -2 to 5 in an order that depends on i: the first classifier has
      // -2, 1, 4, -1, 2, 5, 0, 3.
      classifier.activities.push_back(static_cast<float>(k * (i + 3) % 8 - 2));
    }
    // Each fourth classifier ends a stage, which makes ten stages with thresholds from 0 to 9.
    if (i % 4 == 3) classifier.rejection = static_cast<float>(i / 4);
    classifiers.push_back(classifier);
  }
  return rectFeature(12, 10, classifiers);
}

TEST(RectFeatureTest, SeesNeighboursAsItSeesEach) {
  constexpr int32 kWidth = 90, kHeight = 24;
  std::vector<uint32> sums((kWidth + 1) * (kHeight + 1));
  for (int32 y = 1; y <= kHeight; ++y) {
    uint32 row = 0;
    for (int32 x = 1; x <= kWidth; ++x) {
      // The grey values stay between 38 and 218, so the conversion to unsigned never meets a
      // negative one.
      row += static_cast<uint32>(128 + 90 * std::sin(0.3 * x * y + 0.1 * x));
      sums[y * (kWidth + 1) + x] = sums[(y - 1) * (kWidth + 1) + x] + row;
    }
  }
  const vpf_RectFeature feature = manyStages();
  const vpf_CompactRectFeature compact(feature);
  int32 passed = 0, left = 0;
  for (int32 y = 0; y + 10 <= kHeight; ++y) {
    // The last of the eight windows starts at x + 7 and is 12 wide, so all of them end within the
    // image.
    for (int32 x = 0; x + 12 + vpf_Feature::kNeighbours <= kWidth; ++x) {
      const auto windowAt = [&](int32 xA) {
        return vbs_Window{&sums[y * (kWidth + 1) + xA], nullptr, 1, kWidth + 1};
      };
      vpf_Feature::Neighbours factors;
      for (int32 i = 0; i < vpf_Feature::kNeighbours; ++i) {
        // Neighbours get different factors, from 0.005 to 0.011, so a feature that used one factor
        // for all eight would be noticed.
        factors[i] = 0.005f + 0.001f * static_cast<float>((x + i) % 7);
      }
      for (const vpf_Feature* const seen :
           {static_cast<const vpf_Feature*>(&feature),
            static_cast<const vpf_Feature*>(&compact)}) {
        const auto neighbours = seen->activities(windowAt(x), factors);
        for (int32 i = 0; i < vpf_Feature::kNeighbours; ++i) {
          const float expected = seen->activity(windowAt(x + i), factors[i]);
          ASSERT_EQ(neighbours[i], expected) << x + i << ' ' << y;
          ++(expected < 0 ? left : passed);
        }
      }
    }
  }
  // The comparison says little if all windows end the same way, so both outcomes have to be
  // frequent.
  EXPECT_GT(passed, 100);
  EXPECT_GT(left, 100);
}

TEST(CompactRectFeatureTest, NeedsStages) {
  EXPECT_THAT(errorOf([] { vpf_CompactRectFeature{faceFeature()}; }),
              EndsWith("there are no stages"));
  EXPECT_THAT(errorOf([] { vpf_CompactRectFeature().turn(vbs_MIRROR_X); }),
              EndsWith("Feature is empty"));
}

// Stored stages hold their size in 16 bits.
TEST(CompactRectFeatureTest, RefusesStagesThatAreTooLong) {
  std::vector<TestClassifier> classifiers((1 << 16) + 1, {{}, 0, {1}});
  // Only the last classifier ends a stage, so all 65537 fall into a single one, two more than 16
  // bits can count.
  classifiers.back().rejection = 0;
  const vpf_RectFeature feature = rectFeature(6, 5, classifiers);
  EXPECT_THAT(errorOf([&] { vpf_CompactRectFeature{feature}; }),
              EndsWith("stage size (65537.000000) out of range"));
}

TEST(SequenceTest, DecidesAfterEachFeature) {
  vpf_Sequence sequence = readFrom<vpf_Sequence>(
      "vpf_Sequence 1.00 feature arr = ebs_ObjectArr size = 0 acc thr arr = "
      "ebs_FloatArr size = 0 ( ) rej thr arr = ebs_FloatArr size = 0 ( ) patch "
      "width = 2 patch height = 2 normalized output = false");
  const uint8 pixels[] = {1, 0, 0, 0};
  const auto activity = [&] {
    return sequence.activity(vpf_Pixels{pixels, 2}, 0, 1);
  };
  EXPECT_EQ(activity(), 0);
  // Each feature sees a sum of 1 and so adds the second entry, 2. Both together give 4.
  for (int32 i = 0; i < 2; ++i) {
    sequence.featureArr.append().set(
        rectFeature(2, 2, {{{{0, 0, 2, 2, 1}}, 0, {1, 2, 3}}}));
  }
  EXPECT_EQ(activity(), 4);
  // The total of 2 after the first feature reaches this threshold, and the second feature is no
  // longer added.
  sequence.accThrArr.append(2);
  EXPECT_EQ(activity(), 2);
  sequence.normalizedOutput = true;
  EXPECT_EQ(activity(), 0.5f);
  // The total of 2 would be accepted but is also below 3, and rejection wins. The expected value
  // is exp(2 - 3) - 1.5, about -1.13.
  sequence.rejThrArr.append(3);
  EXPECT_FLOAT_EQ(activity(), std::exp(-1.0f) - 1.5f);
}

// Whatever files hold, it ends in an error or a result.
TEST(RectFeatureTest, SurvivesDamagedData) {
  const Window window;
  const auto run = [&](const auto& featureA) {
    using Feature = std::decay_t<decltype(featureA)>;
    forDamagedData(featureA, [&](const std::string& dataA, esm_IOType typeA) {
      errorOf([&] {
        const auto feature = readFrom<Feature>(dataA, typeA);
        // Damaged data may ask for a larger patch than the window has, and its activity would then
        // read beyond the table.
        if (feature.patchWidth() > 6 || feature.patchHeight() > 5) return;
        feature.activity(window.view(), 0.01f);
      });
    });
  };
  run(twoStages(0, 0));
  run(vpf_CompactRectFeature(twoStages(0, 0)));
}

}  // namespace

FACE_NAMESPACE_END
