/*
 * Checks the three kinds of compact features on small images made in memory. Most tests take a
 * feature from a helper or read it from text, place a patch on an image with its integral images,
 * and compare the activity or the opinion that comes out. The first group turns features and
 * images together, the next ones go through the data format and its errors, and the later ones
 * trace bins, stages and variance limits with numbers that can be followed by hand. Texts given
 * here must match the labels and the padding that writing produces.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/CompactFeature.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// The window is not square, so a quarter turn that forgets to swap width and height shows up. It
// is also the smallest window that quadFeature() accepts.
constexpr int32 kWidth = 22;
constexpr int32 kHeight = 18;

eim_ByteImage texture() {
  eim_ByteImage image(kWidth, kHeight);
  uint32 state = 1;
  for (uint8& pixel : image) {
    // The fixed start makes the same image in each run, and uint32 wraps around by definition. The
    // highest 8 bits are used because the low bits of such a generator repeat after short periods.
    // The first pixel is 1015568748 >> 24 = 60.
    state = state * 1664525 + 1013904223;
    pixel = static_cast<uint8>(state >> 24);
  }
  return image;
}

// Moves each pixel to the place the turn gives it. A quarter turn makes 18 x 22 out of 22 x 18,
// while turned() takes the size before the turn.
eim_ByteImage turned(const eim_ByteImage& imageA, vbs_Turn turnA) {
  const bool swaps = turnA == vbs_TURN_RIGHT || turnA == vbs_TURN_LEFT;
  eim_ByteImage result(swaps ? imageA.height() : imageA.width(),
                       swaps ? imageA.width() : imageA.height());
  for (int32 y = 0; y < imageA.height(); ++y) {
    for (int32 x = 0; x < imageA.width(); ++x) {
      const vbs_Cell cell =
          vbs_Cell{x, y}.turned(turnA, imageA.width(), imageA.height());
      result.pixel(cell.column, cell.row) = imageA.pixel(x, y);
    }
  }
  return result;
}

// Takes the whole image as one window, so its size must be large enough for the patch of the
// feature.
float activity(const vlf_Feature& featureA, const eim_ByteImage& imageA) {
  vlf_IntegralImages integral;
  vlf_Patch patch;
  patch.cover(imageA, integral);
  return featureA.activity(patch);
}

// Pairs a turn of the image with the call that makes a feature follow it, and with one that brings
// the feature back.
struct TurnCase {
  vbs_Turn turn;
  void (*apply)(vlf_Feature& featureA);
  void (*revert)(vlf_Feature& featureA);
};

// The quarter turns are reverted by going on to a full circle, 90 + 270 = 360, and not by turning
// back, so the roll has to wrap around to 0. Mirroring at 90 is undone by a half turn and a
// mirroring at 0, which together are the same reflection.
const TurnCase kTurns[] = {
    {vbs_TURN_RIGHT, [](vlf_Feature& featureA) { featureA.roll(90); },
     [](vlf_Feature& featureA) { featureA.roll(270); }},
    {vbs_TURN_LEFT, [](vlf_Feature& featureA) { featureA.roll(-90); },
     [](vlf_Feature& featureA) { featureA.roll(-270); }},
    {vbs_MIRROR_X, [](vlf_Feature& featureA) { featureA.mirror(0); },
     [](vlf_Feature& featureA) { featureA.mirror(0); }},
    {vbs_MIRROR_Y, [](vlf_Feature& featureA) { featureA.mirror(90); },
     [](vlf_Feature& featureA) { featureA.roll(180), featureA.mirror(0); }}};

template <typename Feature>
void expectToFollowTurns(const Feature& featureA) {
  const eim_ByteImage image = texture();
  const float expected = activity(featureA, image);
  // With an activity of 0 the comparisons below would also hold for a feature that sees nothing.
  EXPECT_NE(expected, 0);
  for (const TurnCase& c : kTurns) {
    // Each case starts from a fresh copy, so an error in one turn does not carry over to the next.
    Feature feature = featureA;
    c.apply(feature);
    EXPECT_EQ(activity(feature, turned(image, c.turn)), expected) << c.turn;
    c.revert(feature);
    EXPECT_EQ(activity(feature, image), expected) << c.turn;
    EXPECT_EQ(std::abs(feature.specs().roll), 0) << c.turn;
  }
}

TEST(CompactFeatureTest, SeesTheSameInTurnedAndMirroredWindows) {
  // These are all the rectangle types there are, as 19 is refused as a type further below.
  for (int32 type = 0; type < 19; ++type) {
    SCOPED_TRACE("rectangle type " + std::to_string(type));
    expectToFollowTurns(rectFeature(type));
  }
  for (const int32 signature : {0xffff, 0x1234, 0x8f31}) {
    SCOPED_TRACE(signature);
    expectToFollowTurns(quadFeature(signature));
  }
  for (const int32 columns : {3, 4}) {
    for (const int32 gaussStep : {0, 30}) {
      // The trace holds both values in one number: 330 stands for 3 columns and a step of 30.
      SCOPED_TRACE(columns * 100 + gaussStep);
      expectToFollowTurns(waveFeature(columns, gaussStep));
    }
  }
}

TEST(CompactFeatureTest, RefusesOtherAngles) {
  vlf_CompactQuadFeature feature = quadFeature(1);
  EXPECT_THAT(errorOf([&] { feature.roll(45); }),
              HasSubstr("must be multiple of 90"));
  EXPECT_THAT(errorOf([&] { feature.mirror(180); }),
              HasSubstr("only angle values 0, 90 are allowed"));
}

TEST(CompactFeatureTest, IsReadAsItWasWritten) {
  const vlf_CompactQuadFeature quad = quadFeature(52275);
  const vlf_CompactRectFeature rect = rectFeature(12);
  const vlf_CompactWaveFeature wave = waveFeature(4, 30);
  for (const vlf_Feature* const feature :
       std::initializer_list<const vlf_Feature*>{&quad, &rect, &wave}) {
    ebs_ObjectPtr copy;
    // The copy is made from the class id alone, so the test also needs each class to be known by
    // its id.
    copy.create(feature->classId());
    readFrom(written(*feature, esm_IO_BINARY), *copy, esm_IO_BINARY);
    EXPECT_EQ(written(*copy), written(*feature));
    // This reads into an object that is already filled, so the old stages must be replaced and not
    // added to.
    readFrom(written(*feature), *copy);
    EXPECT_EQ(written(*copy), written(*feature));
  }
  // The round trips above would not notice a change made to writing and reading alike, but this
  // fixed text does. Its 15 thresholds separate 16 activities.
  EXPECT_THAT(written(quad),
              testing::EndsWith(
                  "active stages = 1\nx = 1 y = 2 w = 5 h = 3 sig = 52275\n"
                  "arg weight = 200 arg offset = 0.4\n"
                  "thr arr = (10,20,30,40,50,60,70,80,90,100,110,120,130,140,"
                  "150)\nact arr = (-8,-7,-6,-5,-4,-3,-2,-1,1,2,3,4,5,6,7,8)\n"
                  "act shift = 16\n\n"));
}

// The element is the last thing in the data: 46, 28 and 48 bytes.
TEST(CompactFeatureTest, HasElementsOfFixedSize) {
  const auto size = [](const auto& featureA) {
    std::string data = written(featureA, esm_IO_BINARY);
    // The length 6 is given because the zero bytes would otherwise end the literal. The first 4
    // bytes of the match are the number of active stages, 1, and do not belong to the element, so
    // they are taken off.
    return data.size() - data.find(std::string("\1\0\0\0\1\2", 6)) - 4;
  };
  EXPECT_EQ(size(quadFeature(1)), 46);
  EXPECT_EQ(size(rectFeature(1)), 28);
  EXPECT_EQ(size(waveFeature(3, 1)), 48);
}

struct FaultCase {
  const char* name;
  const char* old;
  const char* faulty;
};

TEST(CompactFeatureTest, RefusesDataThatContradictsItself) {
  const std::string rect = written(rectFeature(8));
  const std::string wave = written(waveFeature(4, 30));
  for (const auto& [name, old, faulty] : {
           FaultCase{"too many active stages", "active stages = 1",
                     "active stages = 2"},
           FaultCase{"no threshold",
                     "rej thr arr =     ebs_FloatArr size = 1 ( 0 )",
                     "rej thr arr = ebs_FloatArr size = 0 ( )"},
           FaultCase{"negative stage", "ebs_ShortArr size = 1 ( 1 )",
                     "ebs_ShortArr size = 1 ( -1 )"},
           FaultCase{"more elements than data", "ebs_ShortArr size = 1 ( 1 )",
                     "ebs_ShortArr size = 1 ( 30000 )"},
           FaultCase{"outside the patch", "w = 5", "w = 11"},
           FaultCase{"no such type", "type = 8", "type = 19"},
           FaultCase{"no cells", "cols =           4", "cols = 0"},
           FaultCase{"beyond the bell curve", "gauss start = 64",
                     "gauss start = 167"},
       }) {
    for (const std::string& text : {rect, wave}) {
      const size_t position = text.find(old);
      // Most faults fit one of the two texts only. The old part is looked for exactly as written,
      // with its padding, or the case is passed over.
      if (position == std::string::npos) continue;
      std::string data = text;
      data.replace(position, std::string(old).size(), faulty);
      ebs_ObjectRef ref;
      EXPECT_NE(errorOf([&] { readFrom(data, ref); }), "") << name;
      vlf_CompactRectFeature feature = rectFeature(8);
      if (&text == &rect || errorOf([&] { readFrom(data, feature); }) == "") {
        continue;
      }
      // A failed read must leave no stages behind, and not a mixture of old and new ones.
      EXPECT_EQ(feature.stages(), 0) << name;
    }
  }
}

TEST(CompactFeatureTest, NeedsALargeEnoughWindow) {
  for (const eim_ByteImage& image : {eim_ByteImage(kWidth - 1, kHeight),
                                     eim_ByteImage(kWidth, kHeight - 1)}) {
    EXPECT_THAT(errorOf([&] { activity(quadFeature(1), image); }),
                HasSubstr("the window is too small"));
  }
  // This patch has the right size but was never placed on an image, so there are no pixels to
  // test.
  vlf_Patch unplaced(kWidth, kHeight);
  EXPECT_NE(errorOf([&] { quadFeature(1).test(unplaced); }), "");
}

TEST(CompactFeatureTest, SeesTheMarkToThePixel) {
  eim_ByteImage image = ground(40, 40);
  drawMark(image, 11, 13);
  vlf_IntegralImages integral;
  integral.build(image);
  vlf_Patch patch(16, 16);
  ASSERT_TRUE(patch.setImage(image, integral));
  const vlf_CompactQuadFeature feature = markFeature();
  // moveTo() puts the window at the start of a row and fails once it no longer fits. The inner
  // loop tests before it steps, or the window at x = 0 would be left out.
  for (int32 y = 0; patch.moveTo(0, y); ++y) {
    do {
      const bool isMark = patch.x == 11 && patch.y == 13;
      EXPECT_EQ(feature.test(patch), isMark ? vbs_PASSED : vbs_REJECTED)
          << patch.x << " " << patch.y;
    } while (patch.stepRight());
  }
}

// The value of the quad element on its mark is 1.
TEST(CompactFeatureTest, CutsValuesIntoBins) {
  eim_ByteImage image(16, 16);
  drawMark(image, 0, 0);
  for (const auto& [argument, bin] :
       {std::pair(-5, 0), std::pair(9, 0), std::pair(10, 1), std::pair(149, 14),
        std::pair(150, 15), std::pair(1000, 15)}) {
    // The argument is 1 * weight 1 + offset, so the offset is one less than the argument wanted.
    // The activities equal their index, which makes the result the number of the bin. It counts
    // the thresholds 10, 20, ... 150 that the argument reaches: 149 reaches 14 of them and 150 all
    // 15, while values far outside end in the first or last bin.
    auto feature = readFrom<vlf_CompactQuadFeature>(
        "vlf_CompactQuadFeature 1.00 patch width = 16 patch height = 16 "
        "min variance = 0" +
        oneStage("",
                 "x = 0 y = 0 w = 4 h = 4 sig = 52275 arg weight = 1 "
                 "arg offset = " +
                     std::to_string(argument - 1) + kTestThresholds +
                     " act arr = (0,1,2,3,4,5,6,7,8,9,10,11,12,13,14,15) "
                     "act shift = 16"));
    EXPECT_EQ(activity(feature, image), bin) << argument;
  }
}

// Activities of three stages, each of which adds 4.
template <typename Feature>
vlf_Opinion opinionOf(const std::string& dataA) {
  const auto feature = readFrom<Feature>(dataA);
  const eim_ByteImage image = ground(16, 16);  // Without contrast: bin 0.
  vlf_IntegralImages integral;
  vlf_Patch patch;
  patch.cover(image, integral);
  vlf_Opinion opinion;
  // The return value and the status in the opinion must agree.
  EXPECT_EQ(feature.evaluate(patch, opinion), opinion.status);
  return opinion;
}

// Makes the end of a wave feature with one element per stage. An argument of 0 falls into bin 0,
// the one with an activity of 4, so the sums after the stages are 4, 8 and 12.
std::string threeStages(const std::string& thresholdsA) {
  std::string data =
      " stage size arr = ebs_ShortArr size = 3 ( 1, 1, 1 ) " + thresholdsA +
      " fpr arr = ebs_FloatArr size = 0 ( ) specs = " + written(vlf_Specs()) +
      " active stages = 3 ";
  for (int32 i = 0; i < 3; ++i) {
    data +=
        "x = 0 y = 0 w = 2 h = 2 kx = 1 ky = 1 gauss start = 0 gauss step "
        "= 0 arg weight = 1 arg offset = 0" +
        std::string(kTestThresholds) +
        " act arr = (4,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0) act shift = 16 ";
  }
  return data;
}

// The accept text includes the size, since that array may be empty, while reject is just the three
// numbers. The stage is the index of the one that decided, or 3 if the window went through all of
// them.
struct StageCase {
  const char* accept;
  const char* reject;
  int32 status;
  uint32 stage;
  float activity, confidence;
};

// A stage rejects below its threshold, so a sum of 8 passes at 8 but not at 9. It accepts only
// above the other threshold, so 8 is accepted at 7 but not at 8. The confidence adds up what each
// stage has above its rejection threshold: (4 - 3) + (8 - 8) + (12 - 0) = 13, but 4 - 3 = 1 if the
// second stage rejects.
TEST(CompactFeatureTest, DecidesStageByStage) {
  for (const auto& [accept, reject, status, stage, activity, confidence] :
       {StageCase{"size = 0 ( )", "3, 8, 0", vbs_PASSED, 3, 12, 13},
        StageCase{"size = 0 ( )", "3, 9, 0", vbs_REJECTED, 1, 8, 1},
        StageCase{"size = 3 ( 5, 7, 5 )", "3, 8, 0", vbs_ACCEPTED, 1, 8, 1},
        StageCase{"size = 3 ( 5, 8, 12 )", "3, 8, 0", vbs_PASSED, 3, 12, 13}}) {
    const vlf_Opinion opinion = opinionOf<vlf_CompactWaveFeature>(
        "vlf_CompactWaveFeature 1.00 patch width = 16 patch height = 16 "
        "min variance = 0 cols = 4" +
        threeStages(std::string("acc thr arr = ebs_FloatArr ") + accept +
                    " rej thr arr = ebs_FloatArr size = 3 ( " + reject + " )"));
    SCOPED_TRACE(std::string(accept) + reject);
    EXPECT_EQ(opinion.status, status);
    EXPECT_EQ(opinion.stage, stage);
    // This is the number of active stages, even if an earlier stage decided.
    EXPECT_EQ(opinion.stages, 3u);
    EXPECT_EQ(opinion.activity, activity);
    EXPECT_EQ(opinion.confidence, confidence);
  }
}

TEST(CompactFeatureTest, RectanglesRejectFlatWindows) {
  const vlf_CompactRectFeature feature = rectFeature(0);
  eim_ByteImage flat(kWidth, kHeight);
  flat.fill(9);
  const eim_ByteImage rough = texture();
  vlf_IntegralImages integral;
  vlf_Patch patch;
  patch.cover(rough, integral);
  vlf_Opinion opinion;
  feature.evaluate(patch, opinion);
  EXPECT_EQ(opinion.stages, 1u);
  // The same with the contrast known before.
  float sum = 0, sqSum = 0;
  for (const uint8 pixel : rough) {
    sum += pixel;
    sqSum += static_cast<float>(pixel) * pixel;
  }
  const float mean = sum / (kWidth * kHeight);
  // The mean of the squares less the square of the mean is the variance, and 2 is the ground
  // variance that the feature adds. The overload wants the inverse of the deviation, so the caller
  // has to include the ground variance.
  const float variance = 2 + sqSum / (kWidth * kHeight) - mean * mean;
  vlf_Opinion second;
  feature.evaluate(patch, 1 / std::sqrt(variance), second);
  EXPECT_EQ(second.activity, opinion.activity);

  // The ground variance is 2.
  auto demanding = readFrom<vlf_CompactRectFeature>([&] {
    std::string text = written(feature);
    // The flat image has a variance of 0, and with the ground variance 2, which is below 3. The
    // window is then rejected before a stage runs, hence the 0 stages. The old minimum of 1 would
    // let it through to the stages. 19 is the length of the text replaced.
    return text.replace(text.find("min variance =    1"), 19,
                        "min variance = 3");
  }());
  patch.cover(flat, integral);
  vlf_Opinion third;
  EXPECT_EQ(demanding.evaluate(patch, third), vbs_REJECTED);
  EXPECT_EQ(third.stages, 0u);
}

TEST(CompactFeatureTest, LimitsItsActiveStages) {
  vlf_CompactQuadFeature feature = quadFeature(1);
  // The feature has one stage, so 7 is cut to 1. With 0 no stage adds to the activity.
  feature.activeStages(7);
  EXPECT_EQ(feature.activeStages(), 1);
  feature.activeStages(0);
  const eim_ByteImage image = texture();
  EXPECT_EQ(activity(feature, image), 0);
  feature.activeStages(-1);  // All of them.
  EXPECT_NE(activity(feature, image), 0);
}

// Every window would pass.
TEST(CompactFeatureTest, NeedsStagesForItsWindow) {
  const std::string empty = written(vlf_CompactQuadFeature());
  EXPECT_EQ(written(readFrom<vlf_CompactQuadFeature>(empty)), empty);
  std::string text = empty;
  // A feature without stages is valid as long as it has no patch size either. The width alone is
  // enough to make it contradict itself.
  text.replace(text.find("patch width =    0"), 18, "patch width =   24");
  EXPECT_THAT(errorOf([&] { readFrom<vlf_CompactQuadFeature>(text); }),
              HasSubstr("Integrity test failed"));
}

template <typename Feature>
void runDamaged(const Feature& featureA) {
  const eim_ByteImage image = texture();
  forDamagedData(featureA, [&](const std::string& dataA, esm_IOType typeA) {
    // The message is dropped on purpose, as both an error and an activity are fine here. What
    // counts is that reading and then using the feature comes to an end.
    errorOf([&] { activity(readFrom<Feature>(dataA, typeA), image); });
  });
}

// Whatever module files hold, it ends in an error or a result.
TEST(CompactFeatureTest, SurvivesDamagedData) {
  runDamaged(quadFeature(52275));
  runDamaged(rectFeature(12));
  runDamaged(waveFeature(4, 30));
}

}  // namespace

FACE_NAMESPACE_END
