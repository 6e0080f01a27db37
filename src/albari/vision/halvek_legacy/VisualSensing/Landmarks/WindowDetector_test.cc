// Detectors that move a window over an image.

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WindowDetector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AdvancedDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AngleMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ChannelDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Sequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

TEST(AngleMapTest, GoesStraightBetweenAnchors) {
  vlf_AngleMap map;
  // Without anchors, angles are mapped to themselves.
  EXPECT_EQ(map.map(12), 12);
  map = readFrom<vlf_AngleMap>(
      "vlf_AngleMap 1.00 anchor list: 30 -> 20 end_of_list");
  // Up to the anchor the factor is 20 / 30, mirrored for negative angles. 60 lies halfway from 30
  // to 90 and 55 halfway from 20 to 90, so beyond the last anchor the line heads for 90 -> 90.
  for (const auto& [angle, mapped] :
       {std::pair(15, 10), std::pair(-15, -10), std::pair(30, 20),
        std::pair(60, 55), std::pair(0, 0)}) {
    EXPECT_EQ(map.map(static_cast<float>(angle)), mapped) << angle;
  }
  EXPECT_EQ(written(readFrom<vlf_AngleMap>(written(map))), written(map));
  // With the anchor at 90 itself, no stretch is left between it and that end.
  map.srcArr[0] = 90;
  map.dstArr[0] = 85;
  EXPECT_EQ(map.map(90), 85);
  // What is mapped beyond 0 changes its side.
  map.dstArr[0] = -9;
  // 30 * -9 / 90 is -3.
  EXPECT_EQ(map.map(30), -3);
  EXPECT_EQ(map.map(-30), 3);
  // Now there are two sources for one target. Reading that fails and leaves the map without
  // anchors: 12 stays 12, where the old anchor would have given -1.2.
  map.srcArr.append(1);
  const std::string unequal = written(map);
  EXPECT_NE(errorOf([&] { readFrom(unequal, map); }), "");
  EXPECT_EQ(map.map(12), 12);
}

vlf_ScanSettings scanSettings(int32 sizeA) {
  vlf_ScanSettings settings;
  settings.patchSize = {sizeA, sizeA};
  settings.scaleStep = 1.5f;
  return settings;
}

// Lists the scales that a pyramid goes through on an image of 100 by 100. It stands at its first
// scale from the start, so the list has at least one entry.
std::vector<float> scales(const vlf_ScanSettings& settingsA, float minA,
                          float maxA) {
  vlf_ScanPyramid pyramid(settingsA, ground(100, 100), minA, maxA);
  std::vector<float> scales;
  do {
    scales.push_back(pyramid.scale());
  } while (pyramid.nextScale());
  return scales;
}

// After 3.375 would come 5.06, which is above the limit of about 4.76. A given maximum of 2 stops
// before 2.25, and a minimum above the maximum still gives its one scale.
TEST(ScanPyramidTest, EndsWhereTheWindowNoLongerFits) {
  vlf_ScanSettings settings = scanSettings(20);
  // The limit is 100 / 21.
  EXPECT_THAT(scales(settings, 1, -1), ElementsAre(1, 1.5f, 2.25f, 3.375f));
  EXPECT_THAT(scales(settings, 1, 2), ElementsAre(1, 1.5f));
  EXPECT_THAT(scales(settings, 3, 2), ElementsAre(3));
  // Now it is 100 / 13.
  settings.borderWidth = settings.borderHeight = 4;
  settings.useBorderInEffMaxScale = true;
  // The borders take 4 from both sides of the window, hence 20 - 8 + 1 = 13. The limit of 7.69
  // lets 5.06 and 7.59 in as well.
  EXPECT_EQ(scales(settings, 1, -1).size(), 6u);
}

TEST(ScanPyramidTest, HasRoomForWideBorders) {
  vlf_ScanSettings settings = scanSettings(20);
  const vlf_ScanPyramid plain(settings, ground(100, 100), 1, -1);
  settings.borderWidth = 40;
  const vlf_ScanPyramid pyramid(settings, ground(100, 100), 1, -1);
  // The border is added on the left and on the right, so there are 80 more places for the window,
  // though the border is twice as wide as the window itself.
  EXPECT_EQ(pyramid.maxX(), plain.maxX() + 2 * 40);
}

TEST(ScanPyramidTest, RefusesSettingsThatNeverEnd) {
  // Spoils one setting at a time, so that an error can come from that one alone. The lambdas
  // passed in capture nothing, as they have to turn into plain function pointers.
  const auto errorWith = [](void (*spoilA)(vlf_ScanSettings&), float minA) {
    vlf_ScanSettings settings = scanSettings(20);
    spoilA(settings);
    return errorOf([&] { scales(settings, minA, -1); });
  };
  EXPECT_NE(errorWith([](vlf_ScanSettings& s) { s.scaleStep = 1.001f; }, 1),
            "");
  EXPECT_NE(errorWith([](vlf_ScanSettings& s) { s.borderHeight = 32; }, 1), "");
  // A scale of 0 would stay 0 however often it is multiplied by the step.
  EXPECT_NE(errorWith([](vlf_ScanSettings&) {}, 0), "");
}

// An uneven pattern that is the same in each run, so that sums can be compared. The cast keeps the
// low 8 bits. In the largest image used here, 30 by 600, i * i stays near 324 million and fits an
// int32.
eim_ByteImage texture(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    image.data[i] = static_cast<uint8>(i * i / 7);
  }
  return image;
}

// The sums of all windows, in all sizes.
std::vector<uint32> windowSums(const vlf_ScanSettings& settingsA) {
  // The image is tall, so that low sections have to move down many times. At the first scale of
  // 0.7 it is enlarged to about 857 rows.
  vlf_ScanPyramid pyramid(settingsA, texture(30, 600), 0.7f, -1);
  std::vector<uint32> sums;
  do {
    for (int32 y = 0; y <= pyramid.maxY(); y += 3) {
      // Rows must be provided before a patch is taken from them, as a section may hold just a part
      // of the image.
      pyramid.provideRows(y, y);
      for (int32 x = 0; x <= pyramid.maxX(); x += 5) {
        const vlf_Patch patch = pyramid.patch(x, y);
        sums.push_back(patch.window().sum(0, 0, patch.width, patch.height));
        sums.push_back(patch.window().sqSum(0, 0, patch.width, patch.height));
      }
    }
  } while (pyramid.nextScale());
  return sums;
}

// How the image is cut into sections must not show in the sums. 12 is just the height of the
// window, 17 is no multiple of it, and 5000 exceeds the enlarged image. At 11 a window no longer
// fits.
TEST(ScanPyramidTest, SumsSectionsLikeTheWhole) {
  vlf_ScanSettings settings = scanSettings(12);
  const std::vector<uint32> expected = windowSums(settings);
  EXPECT_GT(expected.size(), 1000u);
  for (const int32 section : {12, 17, 500, 5000}) {
    settings.sectionHeight = section;
    EXPECT_EQ(windowSums(settings), expected) << section;
  }
  settings.sectionHeight = 11;
  EXPECT_THAT(errorOf([&] { windowSums(settings); }),
              EndsWith("sectionHeightE (11) too low"));
}

TEST(ScanPyramidTest, FadesIntoItsBorder) {
  vlf_ScanSettings settings = scanSettings(4);
  settings.borderWidth = settings.borderHeight = 2;
  eim_ByteImage bright(8, 8);
  bright.fill(228);
  // The values follow 128 + 100 * softening ^ distance: at 0.5 one pixel outside the image has 128
  // + 50 = 178, and two pixels outside 128 + 25 = 153. At 0 the border is flat, at 1 it is as
  // bright as the image.
  for (const auto& [softening, next, last] :
       {std::tuple(0.0f, 128, 128), std::tuple(0.5f, 178, 153),
        std::tuple(1.0f, 228, 228)}) {
    settings.borderSoftening = softening;
    vlf_ScanPyramid pyramid(settings, bright, 1, -1);
    // With a border of 2, the patch at (2, 2) starts on the first pixel of the image. Those at 1
    // start one pixel outside, and those at 0 two, which is why the corner below is -2.
    EXPECT_EQ(*pyramid.patch(2, 2).pixels, 228);
    EXPECT_EQ(*pyramid.patch(1, 4).pixels, next);
    EXPECT_EQ(*pyramid.patch(4, 1).pixels, next);
    EXPECT_EQ(*pyramid.patch(0, 4).pixels, last);
    EXPECT_EQ(pyramid.corner(pyramid.patch(0, 4)).x, -2);
  }
}

// Both detectors know upright marks only. These look the same upside down. How
// far the landmarks are apart in the image tells the size.
egp_SpatialGraph twoNodes() {
  egp_SpatialGraph graph;
  // The nodes are 10 apart in the image. Their depths differ by 20, which would make it 22.4 in
  // space, so tests that expect scale 1 for a range from 10 notice if depth is counted.
  graph.addNode(0, {3, 8, 20});
  graph.addNode(1, {13, 8, 0});
  return graph;
}

// Settings that both detectors share. refId1 keeps its default of 0, which with refId2 names the
// two nodes of the graph. Refinement is off, so that tests can expect exact rolls.
template <typename Detector>
Detector withSettings() {
  Detector detector;
  detector.patchSize = {16, 16};
  detector.scaleStep = 1.2f;
  detector.overlapThr = 0.5f;
  detector.rollRefinement = false;
  detector.graph.set(twoNodes());
  detector.refId2 = 1;
  return detector;
}

// Gives the mark fresh specs in which just rollDev is set, so pan and roll have their defaults.
vlf_CompactQuadFeature markWithRollDev(float rollDevA = 10) {
  vlf_CompactQuadFeature feature = markFeature();
  vlf_Specs specs;
  specs.rollDev = rollDevA;
  feature.specs(specs);
  return feature;
}

// Builds the detector through its text form: everything from the feature list up to the pan map is
// replaced by a feature table and a channel table, then read back. Errors in the tables thus show
// up while reading or later in process.
vlf_ChannelDetector channelDetector(const std::string& featuresA,
                                    const std::string& wordsA) {
  auto detector = withSettings<vlf_ChannelDetector>();
  std::string text = written(detector);
  text.replace(text.find("feature list ="),
               text.find("pan map =") - text.find("feature list ="),
               "feature table: \"mark\" = ( " + featuresA +
                   ") end_of_table channel table: \"mark\" : ( " + wordsA +
                   " ) end_of_table ");
  readFrom(text, detector);
  // The scale step is 1.2, so from scale 1 the next one is already too large and a single scale is
  // searched.
  detector.maxDefaultScale = 1.1f;
  return detector;
}

vlf_AdvancedDetector advancedDetector() {
  auto detector = withSettings<vlf_AdvancedDetector>();
  detector.mainChannels.featureList.append(markWithRollDev());
  // The nodes are 10 apart, so this range means scales from 1 to 1.1.
  detector.setRange(10, 11);
  return detector;
}

// Writes one entry for each detection: the upper left corner and scale, the roll and the activity.
// As process reports the strongest window when it has no hit, the text is not empty then either.
// An empty region searches the whole image.
std::string found(const vde_Detector& detectorA, const eim_ByteImage& imageA,
                  const ets_IntRect& regionA = {}) {
  vde_DetInfoArr infos;
  detectorA.process(imageA, regionA, infos);
  std::string text;
  for (const vde_DetInfo& info : infos) {
    text += ebs_format("(%.4g %.4g %.4g) roll %g %.4f  ", info.uls.x,
                       info.uls.y, info.uls.z, info.roll, info.act);
  }
  return text;
}

eim_ByteImage markAt(int32 xA, int32 yA) {
  eim_ByteImage image = ground(64, 64);
  drawMark(image, xA, yA);
  return image;
}

constexpr char kFound[] = "(24 24 1) roll 0 0.0032  ";
// Compared with the end of the text, since where the strongest window lies does not matter in
// those tests.
constexpr char kNothing[] = "-1.0000  ";

std::string feature() { return written(ebs_ObjectRef(markWithRollDev())); }

TEST(ChannelDetectorTest, FindsTheMark) {
  const vlf_ChannelDetector detector =
      channelDetector(feature(), "\"reference;\"");
  EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
  EXPECT_THAT(found(detector, ground(64, 64)), EndsWith(kNothing));
  // Places are those of the image, also without a face.
  EXPECT_EQ(found(detector, markAt(24, 24), {10, 12, 64, 64}), kFound);
  // On plain ground the first window of the region is reported, and its (0, 0) is (10, 12) in the
  // image.
  EXPECT_EQ(found(detector, ground(64, 64), {10, 12, 64, 64}),
            "(10 12 1) roll 0 -1.0000  ");
}

TEST(ChannelDetectorTest, BuildsTheVariantsThatItIsAskedFor) {
  eim_ByteImage turned = markAt(24, 24);
  turned.mirrorX();  // The mark as it is when turned by 90 degrees.
  vlf_ChannelDetector detector =
      channelDetector(feature(), "\"reference;\", \"roll 90;\"");
  EXPECT_THAT(found(detector, turned), EndsWith(kNothing));
  // The range goes from 60 to 120 and takes in the roll of 90 but not the reference, so afterwards
  // the upright mark is missed.
  detector.setRollRange(60, 60);
  EXPECT_EQ(found(detector, turned), "(24 24 1) roll 90 0.0032  ");
  EXPECT_THAT(found(detector, markAt(24, 24)), EndsWith(kNothing));
  // From 180 to 190, neither channel with its deviation of 10 is left, which process reports as an
  // error.
  detector.setRollRange(180, 10);
  EXPECT_THAT(errorOf([&] { found(detector, turned); }),
              EndsWith("no active channels"));
}

// The first half of the features looks ahead of the second half, so their numbers have to be
// equal. Two features make one such pair, while three cannot be split.
TEST(ChannelDetectorTest, LetsOtherFeaturesLookFirst) {
  EXPECT_EQ(found(channelDetector(feature() + ", " + feature(),
                                  "\"reference;\", \"roll 90;\""),
                  markAt(24, 24)),
            kFound);
  EXPECT_THAT(
      errorOf([] {
        found(channelDetector(feature() + ", " + feature() + ", " + feature(),
                              "\"reference;\""),
              markAt(24, 24));
      }),
      EndsWith("numbers of prescan features and main features differ"));
  EXPECT_THAT(errorOf([] {
                vlf_ChannelDetector detector =
                    channelDetector(feature(), "\"reference;\"");
                ebs_StringListObj unknown;
                unknown.list.append(ebs_String("eye"));
                // The instruction asks for a name that is not in the feature table, which holds
                // just "mark".
                detector.channelInstructions.append(unknown);
                found(detector, markAt(24, 24));
              }),
              EndsWith("could not find feature of name 'eye'"));
  // No search is needed here: reading the table already refuses an object that is no feature.
  EXPECT_THAT(errorOf([] {
                channelDetector(written(ebs_ObjectRef(ebs_StringObj())),
                                "\"reference;\"");
              }),
              EndsWith("invalid feature (ebs_StringObj)"));
}

// Quick features often see more than those behind them, or less.
TEST(ChannelDetectorTest, TakesRollsFromTheLastFeature) {
  eim_ByteImage turned = markAt(24, 24);
  turned.mirrorX();
  for (const float rollDev : {5.0f, 45.0f, 180.0f}) {
    SCOPED_TRACE(rollDev);
    vlf_ChannelDetector detector = channelDetector(
        written(ebs_ObjectRef(markWithRollDev(rollDev))) + ", " + feature(),
        "\"reference;\", \"roll 90;\"");
    // The last feature has a rollDev of 10, so turned by 90 it covers 80 to 100 and lies outside
    // -50 to 50. A first feature with 45 covers 45 to 135 and would reach in, but must not open
    // the channel.
    detector.setRollRange(-50, 100);
    EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
    EXPECT_THAT(found(detector, turned), EndsWith(kNothing));
    // Up to 82, the last feature reaches in with 80 to 82. The channel opens even if the first
    // feature has a rollDev of 5 and covers just 85 to 95.
    detector.setRollRange(-82, 164);
    EXPECT_EQ(found(detector, turned), "(24 24 1) roll 90 0.0032  ");
  }
}

// Features may look at less than the window.
TEST(ChannelDetectorTest, SumsWholeWindowsInSections) {
  vlf_ChannelDetector detector =
      channelDetector(feature() + ", " + feature(), "\"reference;\"");
  detector.patchSize = {16, 20};
  // A section holds exactly one window, though the features are just 16 high. The five places put
  // the mark at different rows relative to the sections.
  detector.sectionHeight = 20;
  for (int32 y = 20; y < 25; ++y) {
    EXPECT_EQ(found(detector, markAt(24, y)),
              ebs_format("(24 %i 1) roll 0 0.0032  ", y));
  }
}

TEST(ChannelDetectorTest, RefinesTheRollInWholeWindows) {
  std::string glance = written(markFeature());  // Sees all that is smaller.
  const auto replace = [&glance](const std::string& oldA,
                                 const std::string& newA) {
    // The search goes on at the place just replaced, so the loop ends only if the new text does
    // not contain the old one.
    for (size_t at = 0; (at = glance.find(oldA, at)) != std::string::npos;) {
      glance.replace(at, oldA.size(), newA);
    }
  };
  replace("16", "8");
  replace("= 4", "= 2");
  replace("-64", "64");
  vlf_Sequence sequence;
  // The small feature comes first and gives the sequence its patch width of 8, while the second
  // one needs 16.
  sequence.append(readFrom<vlf_CompactQuadFeature>(glance));
  sequence.append(markWithRollDev());
  ASSERT_EQ(sequence.patchWidth(), 8);
  vlf_ChannelDetector detector =
      channelDetector(written(ebs_ObjectRef(sequence)), "\"reference;\"");
  // The refinement has to cut out the full 16 by 16 window of the detector, or the second feature
  // would look beyond the patch. The roll may change, so just the place is compared.
  detector.rollRefinement = true;
  EXPECT_THAT(found(detector, markAt(24, 24)), StartsWith("(24 24 1) "));
}

TEST(ChannelDetectorTest, TakesRangeAndSensitivity) {
  vlf_ChannelDetector detector = channelDetector(feature(), "\"reference;\"");
  // With nodes 10 apart this asks for scales from 2 to 3.
  detector.setRange(20, 30);  // The mark is half as large.
  EXPECT_THAT(found(detector, markAt(24, 24)), EndsWith(kNothing));
  detector.setRange(10, 11);
  detector.setSensitivity(9);  // Never clips the last stage.
  EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
  detector.setSensitivity(-1);  // Asks for two windows.
  EXPECT_THAT(found(detector, markAt(24, 24)), EndsWith(kNothing));
  // The graph has no node 7, so the range cannot be turned into scales.
  detector.refId2 = 7;
  EXPECT_THAT(errorOf([&] { detector.setRange(10, 11); }),
              HasSubstr("Could not determine reference distance"));
}

TEST(ChannelDetectorTest, IsReadAsItWasWritten) {
  const vlf_ChannelDetector detector =
      channelDetector(feature(), "\"reference;\"");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    vlf_ChannelDetector copy;
    // Something left over from before, which reading has to replace and not extend.
    copy.featureList.append(ebs_StringObj());
    readFrom(written(detector, ioType), copy, ioType);
    EXPECT_EQ(written(copy), written(detector));
  }
}

TEST(AdvancedDetectorTest, FindsTheMark) {
  vlf_AdvancedDetector detector = advancedDetector();
  detector.setSensitivity(0);
  EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
  EXPECT_EQ(found(detector, markAt(24, 24), {10, 12, 64, 64}), kFound);
  // The same feature looking first must not change what is found.
  detector.preChannels.featureList.append(markWithRollDev());
  EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
  eim_ByteImage turned = markAt(24, 24);
  turned.mirrorX();
  EXPECT_THAT(found(detector, turned), EndsWith(kNothing));
  // From 45 to 135 the upright feature does not fit, so the detector has to turn it by 90 degrees
  // itself.
  detector.setRollRange(45, 90);
  EXPECT_EQ(found(detector, turned), "(24 24 1) roll 90 0.0032  ");
}

// The mark lies at the upper left end of such a window. The box that is found
// has its middle.
TEST(AdvancedDetectorTest, FindsTurnedMarksInWindowsThatAreNoSquares) {
  eim_ByteImage turned = markAt(24, 24);
  turned.mirrorX();
  const auto finds = [&turned](int32 widthA, int32 heightA, float rollA) {
    std::string text = written(markWithRollDev());
    // The first 16 in the text is the width; the height is looked up behind its own name, as the
    // width may still be 16.
    text.replace(text.find("16"), 2, std::to_string(widthA));
    text.replace(text.find("16", text.find("patch height")), 2,
                 std::to_string(heightA));
    auto detector = withSettings<vlf_AdvancedDetector>();
    detector.patchSize = {widthA, heightA};
    // Enough for the windows that lie across: turned by 90 degrees, one of 22 by 16 is 22 rows
    // high.
    detector.sectionHeight = 24;
    detector.mainChannels.featureList.append(
        readFrom<vlf_CompactQuadFeature>(text));
    detector.setRange(10, 11);
    detector.setSensitivity(0);
    detector.setRollRange(rollA - 20, 40);
    const std::string mark = found(detector, turned);
    // With the same features looking first, place, roll and activity have to stay the same.
    detector.preChannels = detector.mainChannels;
    EXPECT_EQ(found(detector, turned), mark);
    detector.rollRefinement = true;
    // The refinement may choose another roll, so the comparison ends before it.
    EXPECT_THAT(found(detector, turned),
                StartsWith(mark.substr(0, mark.find("roll"))));
    return mark;
  };
  // The box at (22, 22) has its middle at (30, 32). Turned, it is 20 wide and 16 high and covers
  // 20 to 40 by 24 to 40, with the mark in its right part. At -90 the middle is (34, 32), and the
  // mark is on the left.
  EXPECT_EQ(finds(16, 20, 90), "(22 22 1) roll 90 0.0032  ");
  EXPECT_EQ(finds(16, 20, -90), "(26 22 1) roll -90 0.0032  ");
  EXPECT_EQ(finds(22, 16, 90), "(21 27 1) roll 90 0.0032  ");
  EXPECT_EQ(finds(22, 16, -90), "(21 21 1) roll -90 0.0032  ");
}

// Features that look first may lie across, too. Those that open nothing do not
// look.
TEST(AdvancedDetectorTest, NeedsHigherSectionsForWindowsThatLieAcross) {
  std::string text = written(markWithRollDev(50));
  text.replace(text.find("16"), 2, "22");
  auto feature = readFrom<vlf_CompactQuadFeature>(text);
  auto detector = withSettings<vlf_AdvancedDetector>();
  detector.patchSize = {22, 16};
  detector.preChannels.featureList.append(feature);
  vlf_Specs specs = feature.specs();
  specs.rollDev = 10;
  feature.specs(specs);
  detector.mainChannels.featureList.append(feature);
  detector.setRange(10, 11);
  detector.setSensitivity(0);
  // In the main channels just the upright feature fits this range. The first feature turned by 90
  // covers 40 to 140 and would fit as well, but it has nothing to open, so a section height of 16
  // is enough.
  detector.setRollRange(-50, 100);
  detector.sectionHeight = 16;
  EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
  // Changes what the feature claims to see, not its pattern. It still answers to the upright mark,
  // which is then reported with a roll of 45.
  specs.roll = 45;
  feature.specs(specs);
  detector.mainChannels.featureList.append(feature);
  // From 40 to 60 the new feature fits with 35 to 55, and so does the first feature turned by 90.
  // That one lies across and needs 22 rows.
  detector.setRollRange(40, 20);
  EXPECT_THAT(errorOf([&] { found(detector, markAt(24, 24)); }),
              EndsWith("sectionHeightE (16) too low"));
  detector.sectionHeight = 22;
  EXPECT_EQ(found(detector, markAt(24, 24)), "(24 24 1) roll 45 0.0032  ");
}

TEST(AdvancedDetectorTest, LeavesRegionsOut) {
  vlf_AdvancedDetector detector = advancedDetector();
  detector.setSensitivity(0);
  // Lies inside the window around the mark at (24, 24), which reaches to 40, but left of the
  // window at (40, 24).
  detector.addRegion({30, 30, 34, 34});
  // Only features that look first can leave something out.
  EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
  detector.preChannels.featureList.append(markWithRollDev());
  EXPECT_THAT(found(detector, markAt(24, 24)), EndsWith(kNothing));
  // A copy does not take the regions along and finds the mark again.
  EXPECT_EQ(found(vlf_AdvancedDetector(detector), markAt(24, 24)), kFound);
  EXPECT_EQ(found(detector, markAt(40, 24)), "(40 24 1) roll 0 0.0032  ");
  detector.clearRegions();
  EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
}

TEST(AdvancedDetectorTest, UsesAllStagesOfItsFeatures) {
  std::string text = written(markWithRollDev());
  // Finds the number of active stages behind its name and sets it to 0.
  const size_t stages = text.find_first_of("1", text.find("active stages ="));
  text.replace(stages, 1, "0");
  const auto clipped = readFrom<vlf_CompactQuadFeature>(text);
  ASSERT_EQ(clipped.activeStages(), 0);  // That sees faces everywhere.
  auto detector = withSettings<vlf_AdvancedDetector>();
  detector.mainChannels.featureList.append(clipped);
  detector.setRange(10, 11);
  detector.setSensitivity(0);
  // A single hit at the right place shows that the detector does not keep to the clipped number of
  // stages.
  EXPECT_EQ(found(detector, markAt(24, 24)), kFound);
}

TEST(AdvancedDetectorTest, ReadsOldSensitivity) {
  const vlf_AdvancedDetector detector = advancedDetector();
  std::string text = written(detector);
  EXPECT_EQ(written(readFrom<vlf_AdvancedDetector>(text)), text);
  // Turns the text into the older form: one sensitivity in place of the fields up to the minimal
  // variance, and version 1.01. The reader has to take the value for the external sensitivity.
  const size_t start = text.find("internal sensitivity");
  text.replace(start, text.find("min variance") - start, "sensitivity = 2 ");
  text.replace(text.find("1.02"), 4, "1.01");
  EXPECT_EQ(readFrom<vlf_AdvancedDetector>(text).externalSensitivity, 2);
}

TEST(AdvancedDetectorTest, PlacesItsGraphOnADetection) {
  const vlf_AdvancedDetector detector = advancedDetector();
  egp_SpatialGraph graph;
  float confidence = 0;
  // The window is 16 * 2 = 32 wide, with its middle at (36, 46). Node 0 at (3, 8) comes to (26,
  // 46) when upright, and the half turn takes it to (46, 46). The image may be empty, and the
  // activity is returned as confidence.
  detector.createGraph(vde_DetInfo({20, 30, 2}, 0.5f, 0, 0, 180),
                       eim_ByteImage(), graph, &confidence);
  EXPECT_EQ(confidence, 0.5f);
  EXPECT_NEAR(graph.position(0).x, 46, 1e-3);
  EXPECT_NEAR(graph.position(0).y, 46, 1e-3);
}

struct ChannelCase {
  float pan, rollDev, start, extent;
  std::vector<float> rolls;
};

TEST(ChannelArrTest, MakesTheFeaturesForARangeOfRolls) {
  // A rollDev of 20 covers 70 to 110 after a quarter turn, so -30 to 30 needs just the upright
  // feature, and a full circle needs four. With a pan there are twice as many. A rollDev of 0
  // gives none, while a range of no extent at 5 still lies within 10 of 0.
  for (const ChannelCase& c :
       {ChannelCase{0, 20, -30, 60, {0}},
        ChannelCase{0, 20, -180, 360, {0, 90, 180, -90}},
        ChannelCase{30, 20, -180, 360, {0, 90, 180, -90, 0, 90, 180, -90}},
        ChannelCase{0, 0, -180, 360, {}}, ChannelCase{0, 10, 5, 0, {0}}}) {
    vlf_Specs specs;
    specs.pan = c.pan;
    specs.rollDev = c.rollDev;
    vlf_CompactQuadFeature feature = markFeature();
    feature.specs(specs);
    vlf_ChannelArr arr;
    arr.featureList.append(feature);
    std::vector<float> rolls;
    for (const vlf_FeaturePtr& channel :
         arr.channels(c.start, c.extent, 16, 16)) {
      // Adding 0 turns -0 into 0. The two compare equal, so this matters just for what a failure
      // prints.
      rolls.push_back(channel->specs().roll + 0.0f);
    }
    EXPECT_EQ(rolls, c.rolls);
    // The feature is 16 wide, so a window of 20 is refused.
    EXPECT_THAT(errorOf([&] { arr.channels(0, 0, 20, 16); }),
                EndsWith("patch size mismatch"));
  }
}

// Reads the detector from damaged text and binary data and lets it search. errorOf takes up what
// is raised and its text is dropped, as is the result: the test fails only if something else goes
// wrong, such as a crash.
template <typename Detector>
void runDamaged(const Detector& detectorA) {
  const eim_ByteImage image = markAt(24, 24);
  forDamagedData(detectorA, [&](const std::string& dataA, esm_IOType typeA) {
    errorOf([&] { found(readFrom<Detector>(dataA, typeA), image); });
  });
}

// Whatever module files hold, it ends in an error or a result.
TEST(WindowDetectorTest, SurvivesDamagedData) {
  runDamaged(channelDetector(feature(), "\"reference;\""));
  runDamaged(advancedDetector());
}

}  // namespace

FACE_NAMESPACE_END
