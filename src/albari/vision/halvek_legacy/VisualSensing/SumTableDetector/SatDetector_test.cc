/*
 * Tests the detector, its roll feature, the scanner and the roll estimator on small drawn images
 * whose results can be worked out by hand. Most tests build a detector with detectorWith(), run it
 * with foundBy() and compare the text of what it found, which gives place, scale, roll and
 * activity. Others call the scanner or the variants directly and count places or compare
 * activities. Streams are tested by writing an object, changing its text and reading it again.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatDetector.h"

#include <gmock/gmock.h>

#include <functional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// The activity is that after the detector's mapping: 0.905148 is tanh(1.5), from 300 before it.
constexpr char kBoth[] = "(8 8 1) roll 0 0.905148  (32 16 2) roll 0 0.905148  ";
constexpr char kLarge[] = "(32 16 2) roll 0 0.905148  ";
// What is left of -1 after the mapping, tanh(-0.005). Tests compare just this end of the text,
// since the place of the strongest window does not matter.
constexpr char kNone[] = "-0.005000  ";

vpf_SatDetector detectorWith(const ebs_Object& featureA) {
  vpf_SatDetector detector;
  // The faces of twoTestFaces() fit scales 1 and 2 exactly, so doubling meets both.
  detector.scaleStep = 2;
  detector.feature.set(featureA);
  return detector;
}

eim_ByteImage stripes(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    // The value depends on the column alone, 0 or 200 in turn, so windows wider than one pixel
    // have contrast wherever they lie.
    image.data[i] = i % widthA % 2 * 200;
  }
  return image;
}

// Sees every window that has contrast.
const vpf_RectFeature& seesAll() {
  static const vpf_RectFeature feature =
      rectFeature(8, 8, {{{{0, 0, 8, 8, 1}}, 0, {1}}});
  return feature;
}

// Knows upright faces, from which those at other rolls are made.
vpf_SatFeature rollFeature(float rejectionA = -1e20f) {
  ebs_ObjectArr features;
  // A collection of one feature makes steps of 90 degrees, while the same feature set directly
  // would have no rolls at all.
  features.append().set(faceFeature(rejectionA));
  vpf_SatFeature feature;
  feature.mainFeatureRef.set(features);
  return feature;
}

TEST(SatDetectorTest, FindsFacesOfBothSizes) {
  const eim_ByteImage image = twoTestFaces();
  vpf_SatDetector detector = detectorWith(faceFeature());
  EXPECT_EQ(foundBy(detector, image), kBoth);
  // The region starts at (30, 14) and the face is still reported at (32, 16), in coordinates of
  // the image.
  EXPECT_EQ(foundBy(detector, image, {30, 14, 64, 99}), kLarge);
  // This region lies outside the image, so all of it is searched.
  EXPECT_EQ(foundBy(detector, image, {90, 90, 99, 99}), kBoth);
  // From row 30 on, just the last two rows of the large face are left.
  EXPECT_THAT(foundBy(detector, image, {0, 30, 64, 48}), EndsWith(kNone));
  // Each face is seen in one window only. Both fall to the limit, and the strongest window is
  // reported with its activity lowered.
  detector.hitLimit = 2;
  EXPECT_THAT(foundBy(detector, image), EndsWith(kNone));
}

// Their rows are not summed up all at once.
TEST(SatDetectorTest, FindsFacesAnywhereInHighPhotos) {
  const vpf_SatDetector detector = detectorWith(faceFeature());
  // Moves the face down row by row, so that it lies across each border between rows in this
  // stretch once.
  for (int32 y = 2030; y < 2060; ++y) {
    eim_ByteImage image(24, 4200);
    image.fill(140);
    drawTestFace(image, 8, y, 2);
    EXPECT_EQ(foundBy(detector, image),
              ebs_format("(8 %i 1) roll 0 0.905148  ", y).c_str());
  }
}

TEST(SatDetectorTest, FindsTurnedFacesWhenAsked) {
  const eim_ByteImage image = turnedRight(twoTestFaces());
  // A single feature has no rolls, so the range is refused.
  EXPECT_FALSE(detectorWith(faceFeature()).setRollRange(-180, 360));
  vpf_SatDetector detector = detectorWith(rollFeature());
  // Without a range, only the upright variant is made, and it misses turned faces.
  EXPECT_THAT(foundBy(detector, image), EndsWith(kNone));
  EXPECT_TRUE(detector.setRollRange(-180, 360));
  // Turned right, the image is 48 wide. The small face, 8 wide at (8, 8), goes to x = 48 - 8 - 8 =
  // 32 and y = 8, the large one, 16 wide at (32, 16), to x = 48 - 16 - 16 = 16 and y = 32.
  EXPECT_EQ(foundBy(detector, image),
            "(32 8 1) roll 90 0.905148  (16 32 2) roll 90 0.905148  ");
  // Upside down, from both sides of the place where rolls begin anew.
  for (const float start : {-180.f, 175.f}) {
    detector.setRollRange(start, 5);
    EXPECT_EQ(foundBy(detector, turnedRight(image)),
              "(48 32 1) roll -180 0.905148  (16 16 2) roll -180 0.905148  ")
        << start;
  }
}

TEST(SatDetectorTest, SeesTheSameWithCompactFeatures) {
  vpf_SatDetector detector = detectorWith(rollFeature(0));
  detector.compactFeatures = true;
  // Compact features are refused while the least contrast is still 0.
  EXPECT_THAT(errorOf([&] { foundBy(detector, twoTestFaces()); }),
              HasSubstr("minContrastE < 1.0"));
  detector.minContrast = 1;
  EXPECT_EQ(foundBy(detector, twoTestFaces()), kBoth);
  // Without stages there is no compact form.
  detector.feature.set(rollFeature());
  EXPECT_EQ(foundBy(detector, twoTestFaces()), kBoth);
}

TEST(SatFeatureTest, LetsOtherFeaturesLookFirst) {
  vpf_SatFeature feature = rollFeature();
  feature.preScanStride = 3;
  // A single feature serves all rolls here: the main features are a collection, the one that looks
  // first is not.
  feature.preFeatureRef.set(seesAll());
  EXPECT_EQ(foundBy(detectorWith(feature), twoTestFaces()), kBoth);
  // The activity has to be above the threshold, and 1 is not above 1. The main feature then looks
  // nowhere, the strongest activity stays at the lowest float, and this comes out as -1.
  feature.preScanActivity = 1;
  EXPECT_THAT(foundBy(detectorWith(feature), twoTestFaces()),
              EndsWith("-1.000000  "));
  // The stride is still 3, which needs a feature to look first, so reading raises.
  feature.preFeatureRef = ebs_ObjectRef();
  const std::string text = written(feature);
  EXPECT_THAT(errorOf([&] { readFrom<vpf_SatFeature>(text); }),
              EndsWith("no pre feature attached"));
}

TEST(SatScannerTest, NeedsNoStepForOneScale) {
  vpf_SatScanner scanner;
  // A step of 1 would never get beyond the scale, so next() has to stop by itself.
  scanner.maxScale = scanner.scaleStep = 1;
  scanner.assign(stripes(40, 40), {});
  EXPECT_FALSE(scanner.next());
}

TEST(SatFeatureTest, LooksFirstAtAFewPlaces) {
  // With a stride of 4, places 2, 6, 10 and so on each stand for the four from two before to one
  // after. At side 101 the last is 74, which reaches 75. At side 31 there is only 2, for 0 to 3,
  // and at side 28 there is none.
  for (const auto& [side, last] : {std::pair(101, 75), {31, 3}, {28, -1}}) {
    vpf_SatScanner scanner;
    scanner.assign(stripes(side, side), {});
    int32 looks = 0, furthest = -1;
    vpf_forPlaces(scanner, &seesAll(), 4, 0, 1, [&](int32 xA, int32 yA) {
      ++looks;
      furthest = std::max({furthest, xA, yA});
    });
    EXPECT_EQ(furthest, last);
    // The square of the side shows that no place is called twice or left out up to the last one.
    EXPECT_EQ(looks, (last + 1) * (last + 1));
  }
}

// In a mirror, it sees each roll as it saw the opposite one.
TEST(SatFeatureTest, SeesTheOppositeRollInAMirror) {
  eim_ByteImage image(8, 8);
  for (int32 i = 0; i < 64; ++i) image.data[i] = static_cast<uint8>(i * i * 5);
  eim_ByteImage mirrored(8, 8);
  // Flipping the three low bits of the index turns column x into 7 - x and keeps the row.
  for (int32 i = 0; i < 64; ++i) mirrored.data[i] = image.data[i ^ 7];

  vpf_SatFeature feature;
  ebs_ObjectArr features;
  for (int32 i = 0; i < 3; ++i) {
    std::vector<float> activities;
    // Each activity tells its feature and its table entry, so a mixed up feature or a shifted
    // entry cannot pass as equal.
    for (int32 k = 0; k < 200; ++k) activities.push_back(k + 1000.0f * i);
    features.append().set(
        rectFeature(8, 8, {{{{i, 1, 3, 2, 1}}, 0, activities}}));
  }
  feature.mainFeatureRef.set(features);
  egp_SpatialGraph graph;
  graph.addNode(0, {1, 3, 0});
  feature.graphRef.set(graph);
  vpf_SatFeature opposite = feature;
  opposite.turn(vbs_MIRROR_X);

  const auto activity = [](const vpf_RollVariant& variantA,
                           const eim_ByteImage& imageA) {
    vlf_IntegralImages sums;
    sums.build(imageA);
    return variantA.main->activity(
        vbs_Window{sums.sums.data, sums.sqSums.data, 1, 9}, 0.1f);
  };
  const auto variants = feature.variants(-150, 300, false);
  const auto opposites = opposite.variants(-150, 300, false);
  // Three features make steps of 30 degrees. Of the twelve rolls only -180 is out, as it lies 180
  // from the middle and the limit is (300 + 30) / 2 = 165.
  ASSERT_EQ(variants.size(), 11u);
  for (size_t i = 0; i < 11; ++i) {
    // The rolls rise from -150 to 150, so entry 10 - i has the opposite roll of entry i.
    EXPECT_EQ(activity(opposites[10 - i], mirrored),
              activity(variants[i], image))
        << variants[i].roll;
  }
  EXPECT_EQ(opposite.graph().node(0).id, 1);
  // The width of 8 less the old 1. The node also took the id of its partner.
  EXPECT_EQ(opposite.graph().position(0).x, 7);
  EXPECT_THAT(errorOf([&] { feature.turn(vbs_MIRROR_Y); }),
              HasSubstr("not implemented"));
}

TEST(SatFeatureTest, MakesVariantsForARange) {
  ebs_ObjectArr features;
  for (int32 i = 0; i < 4; ++i) features.append().set(faceFeature());
  vpf_SatFeature feature;
  feature.mainFeatureRef.set(features);
  const auto variants = feature.variants(-10, 20, false);
  // Four features make steps of 22.5 degrees. The limit is (20 + 22.5) / 2 = 21.25, so the
  // neighbours of 0 are just out.
  ASSERT_EQ(variants.size(), 1u);
  EXPECT_EQ(variants[0].roll, 0);
  EXPECT_EQ(feature.variants(-180, 360, false).size(), 16u);
  feature.mainFeatureRef.set(faceFeature());
  EXPECT_THAT(errorOf([&] { feature.variants(0, 20, false); }),
              EndsWith("not configured for roll handling"));
}

TEST(SatFeatureTest, KeepsVariantsUntilAFeatureChanges) {
  ebs_ObjectRef ref(faceFeature(0));
  auto& feature = ref.object<vpf_RectFeature>();
  const auto variant = [&] {
    return vpf_turned(vpf_compacted(vpf_featureAt(ref, 0)), 1);
  };
  // No change at first, then the three ways to change a feature in place: turning, assigning and
  // reading. After each, the variant has to be made anew from what the feature is now.
  const std::function<void()> changes[] = {
      [] {}, [&] { feature.turn(vbs_MIRROR_Y); },
      [&] { feature = faceFeature(1); },
      [&] { readFrom(written(faceFeature(2)), feature); }};
  std::string last;
  for (const auto& change : changes) {
    change();
    vpf_CompactRectFeature expected(feature);
    expected.turn(vbs_TURN_RIGHT);
    EXPECT_EQ(written(*variant()), written(expected));
    // Makes sure that the change shows in the variant, as the comparison above would otherwise
    // prove nothing.
    EXPECT_NE(written(expected), last);
    // Asked twice without a change, it is the same object.
    EXPECT_EQ(variant().objectPtr, variant().objectPtr);
    last = written(expected);
  }
  // The copy has a feature of its own, and so variants of its own.
  const ebs_ObjectRef copy = ref;
  EXPECT_NE(vpf_compacted(vpf_featureAt(copy, 0)).objectPtr,
            vpf_compacted(vpf_featureAt(ref, 0)).objectPtr);
}

TEST(SatFeatureTest, TakesFeaturesOutOfOldDetectors) {
  vpf_SatFeature old;
  // Stands for an old file: a whole detector where the feature should be. Reading keeps the
  // feature and drops the rest of the detector.
  old.mainFeatureRef.set(detectorWith(faceFeature()));
  const auto feature = readFrom<vpf_SatFeature>(written(old));
  EXPECT_EQ(feature.patchWidth(), 8);
  EXPECT_FALSE(feature.hasRollFeatures());
  // A scanner is neither a feature nor a detector that holds one, so it is refused by name.
  old.mainFeatureRef.set(vpf_SatScanner());
  EXPECT_THAT(errorOf([&] { readFrom<vpf_SatFeature>(written(old)); }),
              EndsWith("reading feature object (vpf_SatScanner)"));
}

// The box that is found has the middle of the window, which lies across.
TEST(SatDetectorTest, FindsTurnedFacesInWindowsThatAreNoSquares) {
  std::string text = written(faceFeature());
  // Makes the window 8 wide and 12 high, with the face in its upper 8 rows.
  text.replace(text.find("8", text.find("patch height")), 1, "12");
  ebs_ObjectArr features;
  features.append().set(readFrom<vpf_RectFeature>(text));
  vpf_SatFeature feature;
  feature.mainFeatureRef.set(features);
  vpf_RollEstimator estimator;
  estimator.featureArr = features;
  feature.rollEstimatorRef.set(estimator);
  vpf_SatDetector detector = detectorWith(feature);
  detector.setRollRange(-180, 360);
  // Turned, the window is 12 wide and its top is on the right, so about the small face it goes
  // from x = 28 to 40 and has its middle at (34, 12). An upright box of 8 by 12 about this point
  // starts at (30, 6).
  EXPECT_EQ(foundBy(detector, turnedRight(twoTestFaces())),
            "(30 6 1) roll 90 0.905148  (12 28 2) roll 90 0.905148  ");
}

// Turned, features that are no squares need more room, which the last places do
// not have.
TEST(SatDetectorTest, TurnsFeaturesThatAreNoSquares) {
  ebs_ObjectArr features;
  features.append().set(rectFeature(
      8, 5, {{{{0, 0, 8, 5, 1}}, 0, {1}, 0}}));  // Sees every window.
  vpf_SatFeature feature;
  feature.mainFeatureRef.set(features);
  vpf_RollEstimator estimator;
  // Two of them look to the other side of 0, turned.
  for (int32 i = 0; i < 4; ++i) estimator.featureArr.append() = features[0];
  feature.rollEstimatorRef.set(estimator);
  vpf_SatDetector detector = detectorWith(feature);
  // With a threshold this high, neighbouring windows are not merged, so the number of results is
  // the number of places.
  detector.overlapThr = 1;
  detector.borderWidth = detector.borderHeight = 0;
  detector.maxDefScale = 1;
  const eim_ByteImage image = stripes(32, 24);
  vde_DetInfoArr upright, all;
  detector.process(image, {}, upright);
  detector.setRollRange(0, 90);
  detector.process(image, {}, all);
  // Without borders there are 32 - 8 - 1 = 23 columns and 24 - 5 - 1 = 18 rows of places.
  EXPECT_EQ(upright.size(), 23 * 18);
  // The range keeps the rolls 0 and 90. Turned, the feature is 8 rows high, and two of the 18 rows
  // of places have no room for it.
  EXPECT_EQ(all.size(), 23 * (18 + 16));
}

TEST(RollEstimatorTest, TellsTheRollOfAFace) {
  vpf_RollEstimator estimator;
  estimator.featureArr.append().set(faceFeature());
  vpf_SatScanner scanner;
  scanner.patchWidth = scanner.patchHeight = 8;
  scanner.assign(turnedRight(twoTestFaces()), {});
  EXPECT_EQ(scanner.roll(estimator, 32, 8, 0, 360), 90);
  // The answer stays near the roll that is asked about, even though the face is at 90.
  EXPECT_EQ(scanner.roll(estimator, 32, 8, 180, 90), -180);
  EXPECT_EQ(scanner.roll(estimator, 32, 8, 45, 90), 0);
}

TEST(SatDetectorTest, MeasuresFacesByTwoLandmarksInTheImage) {
  vpf_SatDetector detector = detectorWith(faceFeature());
  // There is no graph yet to measure in.
  EXPECT_THAT(errorOf([&] { detector.setRange(10, 20); }),
              HasSubstr("Could not determine reference distance"));
  egp_SpatialGraph graph;
  graph.addNode(0, {1, 3, 0});
  graph.addNode(1, {7, 3, 8});
  detector.graph.set(graph);
  // The landmarks are 6 apart in the image, their depth left out. Scales start at 12 / 6 = 2,
  // which leaves out the small face.
  detector.setRange(12, 20);
  EXPECT_EQ(foundBy(detector, twoTestFaces()), kLarge);
  // The feature has no graph, so index 0 falls back to that of the detector.
  EXPECT_EQ(&detector.refGraph(0), &detector.refGraph());
  EXPECT_THAT(errorOf([&] { detector.refGraph(1); }), EndsWith("out of range"));
}

TEST(SatDetectorTest, ReadsAllVersions) {
  const vpf_SatDetector detector = detectorWith(faceFeature());
  const std::string text = written(detector);
  EXPECT_EQ(written(readFrom<vpf_SatDetector>(text)), text);
  // The fields up to here are the same in all versions. What follows is put together by hand for
  // each of the old ones.
  const std::string start = text.substr(0, text.find("hit limit"));
  const std::string feature =
      text.substr(text.find("feature ="),
                  text.find("compact features") - text.find("feature ="));
  const auto read = [&](const std::string& versionA, const std::string& restA) {
    std::string old = start + restA;
    old.replace(old.find("1.06"), 4, versionA);
    return foundBy(readFrom<vpf_SatDetector>(old), twoTestFaces());
  };
  const std::string first =
      "pre filter = false pre scan stride = 1 pre scan activity = 0 ";
  const std::string none = written(ebs_ObjectRef());
  EXPECT_EQ(read("1.00", first + "pre feature = " + none + feature), kBoth);
  // A hit limit of 2 hides both faces, which shows that this version reads it.
  EXPECT_THAT(
      read("1.01", first + "hit limit = 2 pre feature = " + none + feature),
      EndsWith(kNone));
  EXPECT_EQ(read("1.03", "pre filter = false hit limit = 1 " + feature +
                             "feature r45 = " + none),
            kBoth);
  // Reading stops at the filter, so the text needs nothing after it.
  EXPECT_THAT(errorOf([&] { read("1.02", "pre filter = true"); }),
              HasSubstr("deprecated functionality"));
}

TEST(SumTableLibraryTest, CreatesItsClasses) {
  EXPECT_EQ(createdClasses(&vpf_create, 0x41C000, 0x41C016),
            "vpf_Sequence vpf_LogisticFeature vpf_Sample vpf_Scanner "
            "vpf_ScanDetector vpf_PixelFeature "
            "vpf_NdpFeature vpf_RectFeature vpf_FourierFeature vpf_GlpFeature "
            "vpf_SatScanner vpf_SatDetector vpf_SatFeature vpf_RollEstimator "
            "vpf_LocalScanner vpf_LocalDetector vpf_CompactRectFeature "
            "vpf_PyramidSatFeature "
            "vpf_PoseFeature vpf_PyramidSatDetector vpf_EigenShapeMap ");
}

// Whatever module files hold, it ends in an error or a result.
TEST(SatDetectorTest, SurvivesDamagedData) {
  const eim_ByteImage image = twoTestFaces();
  forDamagedData(detectorWith(rollFeature(0)), [&](const std::string& dataA,
                                                   esm_IOType typeA) {
    // Errors are caught and results not looked at, so what can fail here is a crash or a loop
    // without end.
    errorOf([&] { foundBy(readFrom<vpf_SatDetector>(dataA, typeA), image); });
  });
}

}  // namespace

FACE_NAMESPACE_END
