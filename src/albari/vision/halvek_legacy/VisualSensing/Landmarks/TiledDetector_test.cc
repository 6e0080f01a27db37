/*
 * Runs the detector on black images with white squares and compares what it reports, often as text
 * made by found(). spotDetector() gives the common settings, which a test then changes, and
 * spotAt() the common image. Tracers derived from vpe_SpotTracer record where they are called or
 * alter the way point, to show what the scan hands them. The other tests cover settings that are
 * refused, copies, files and the mapping of activities.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_spots.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

const auto* const spotLibrary = startBeforeTests(&vpe_initLib);

// For spots of 56 x 56 pixels.
vlf_TiledDetector spotDetector() {
  vlf_TiledDetector detector;
  detector.scanTracer.set(vpe_SpotTracer());
  detector.localTracer.set(vpe_SpotTracer());
  detector.tileSize = {10, 10};
  detector.localLogger.collectDistance = 10;
  detector.globalLogger.collectDistance = 10;
  // Equal bounds leave one level to scan. Its scale is 4, so that a patch of 28 pixels is reported
  // with an extent of 112.
  detector.setScaleRange(40, 40);
  // The mode begins as vde_isForTracking; left on, a detector without proposals would scan
  // nothing.
  detector.setEnsembleMode(false);
  return detector;
}

// The square must lie within the image: xA from 0 to 264 and yA from 0 to 184, as it takes 56
// pixels from there.
eim_ByteImage spotAt(int32 xA, int32 yA) {
  eim_ByteImage image(320, 240);
  image.fill(0);
  for (int32 y = yA; y < yA + 56; ++y) {
    std::fill_n(&image.pixel(xA, y), 56, uint8{255});
  }
  return image;
}

// Each detection becomes its upper left corner, scale and activity. As all of them are written,
// comparing the text with one entry also checks that there is only one. The empty default region
// stands for the whole image.
std::string found(const vlf_TiledDetector& detectorA, const eim_Image& imageA,
                  const ets_IntRect& regionA = {}) {
  vde_DetInfoArr infos;
  detectorA.process(imageA, regionA, infos);
  std::string text;
  for (const vde_DetInfo& info : infos) {
    text += ebs_format("(%.4g %.4g %.4g) %.3g  ", info.uls.x, info.uls.y,
                       info.uls.z, info.act);
  }
  return text;
}

TEST(TiledDetectorTest, FindsTheSpot) {
  vlf_TiledDetector detector = spotDetector();
  const eim_ByteImage image = spotAt(140, 96);
  // The centre of the spot is (168, 124); less half the extent of 112, this is the corner (112,
  // 68). An activity of 0.5 is a certainty of 1, which takes a weight of 2 at stage base 2.
  EXPECT_EQ(found(detector, image), "(112 68 4) 0.5  ");
  // Cutting off 80 and 40 pixels moves a level of scale 4 by 20 and 10, which are whole tiles, so
  // that the tracer starts at the same places of the image.
  EXPECT_EQ(found(detector, eim_SegmLCByteImage(image), {80, 40, 320, 240}),
            "(112 68 4) 0.5  ");
  // Weighs a face by what the local tracer says of it, not by its cluster: 0.75 is a certainty of
  // 3, a weight of 8.
  detector.tiledMethod = 2;
  EXPECT_EQ(found(detector, image), "(112 68 4) 0.75  ");
  // addLocal() logs hits for methods 1 and 2 only, so that there is nothing to cluster.
  detector.tiledMethod = 3;
  EXPECT_THAT(found(detector, image), HasSubstr(") -1  "));
}

TEST(TiledDetectorTest, LooksOnlyWhereItIsToldInEnsembleMode) {
  vlf_TiledDetector detector = spotDetector();
  detector.setEnsembleMode(true);
  const eim_ByteImage image = spotAt(140, 96);
  // No tile is scanned, so that the place is still the one that the scan begins with: the middle
  // (160, 120) at scale 1, less half a patch, 14.
  EXPECT_EQ(found(detector, image), "(146 106 1) -1  ");
  ert_TmplArr<ets_IntRect> rects;
  rects.append({140, 96, 196, 152});
  ebs_IntArr rolls;
  rolls.append(0);
  detector.setProposals(rects, rolls, 320, 240);
  EXPECT_EQ(found(detector, image), "(112 68 4) 0.5  ");
  // Proposals are places in the image, not in the region.
  EXPECT_EQ(found(detector, image, {80, 40, 320, 240}), "(112 68 4) 0.5  ");
  // Even at twice its size it ends at 60 in both directions, before the spot begins.
  rects[0] = {0, 0, 40, 40};
  detector.setProposals(rects, rolls, 320, 240);
  EXPECT_THAT(found(detector, image), HasSubstr(") -1  "));
  // Two rolls for one rectangle are an error: the lists must be equally long.
  rolls.append(0);
  EXPECT_NE(errorOf([&] { detector.setProposals(rects, rolls, 320, 240); }),
            "");
}

// Remembers where a detector looks. Copies share it.
class WatchedTracer : public TestObject<WatchedTracer, vpe_SpotTracer> {
 public:
  struct Log {
    std::vector<ets_IntRect> regions;
    std::vector<float> firstRow;
  };

  // The log belongs to the test and must outlive the detector, whose copy of the tracer writes to
  // it.
  explicit WatchedTracer(Log* logA) : logE(logA) {}
  int32 evaluate(const eim_ByteImage& imageA,
                 vlf_WayPoint& wayPointA) const override {
    // The first row is at y = 0 only while the height of the level leaves a remainder of 0 or 1 to
    // that of the tile, which makes the upper margin 0.
    if (wayPointA.pos.y == 0) logE->firstRow.push_back(wayPointA.pos.x);
    return vpe_SpotTracer::evaluate(imageA, wayPointA);
  }
  // Keeps the regions of the last call only.
  void initTiling(const eim_ByteImage&, int32, int32, int32, int32, int32,
                  int32, vlf_WayPoint&,
                  const ert_TmplArr<ets_IntRect>* regionsA) const override {
    logE->regions.assign(regionsA->begin(), regionsA->end());
  }

 private:
  Log* const logE;
};

// Corrects the size and the roll that it is told.
class CorrectingTracer : public TestObject<CorrectingTracer, vpe_SpotTracer> {
 public:
  int32 evaluate(const eim_ByteImage&, vlf_WayPoint& wayPointA) const override {
    wayPointA.lScale += 0.1f;
    wayPointA.roll += 20;
    return wayPointA.status;
  }
};

TEST(TiledDetectorTest, MeasuresEachFaceByItself) {
  vlf_TiledDetector detector = spotDetector();
  // It adds to what it is given, so that a way point carried over from one cluster to the next
  // would give the second face a roll of 40.
  detector.localTracer.set(CorrectingTracer());
  eim_ByteImage image = spotAt(20, 96);
  vde_DetInfoArr alone;
  ASSERT_EQ(detector.process(image, alone), 1);
  EXPECT_NEAR(alone[0].roll, 20, 0.01);
  for (int32 y = 96; y < 152; ++y) {
    std::fill_n(&image.pixel(200, y), 56, uint8{255});
  }
  vde_DetInfoArr both;
  ASSERT_EQ(detector.process(image, both), 2);
  for (const vde_DetInfo& info : both) {
    EXPECT_EQ(info.uls.z, alone[0].uls.z);
    EXPECT_EQ(info.roll, alone[0].roll);
  }
}

// Corrects the size that it is told, too, but does not know faces of quite
// another one.
class TrainedTracer : public TestObject<TrainedTracer, vpe_SpotTracer> {
 public:
  int32 evaluate(const eim_ByteImage& imageA,
                 vlf_WayPoint& wayPointA) const override {
    // A difference of 0.15 in the decimal logarithm is a factor of 1.41.
    const float told = wayPointA.lScale;
    vpe_SpotTracer::evaluate(imageA, wayPointA);
    if (std::abs(wayPointA.lScale - told) < 0.15f) return wayPointA.status;
    wayPointA.lScale = told;
    return wayPointA.status = -1;
  }
};

TEST(TiledDetectorTest, FindsFacesOfOtherSizesThanTheLast) {
  vlf_TiledDetector detector = spotDetector();
  detector.scanTracer.set(TrainedTracer());
  detector.localTracer.set(TrainedTracer());
  eim_ByteImage image(320, 240);
  image.fill(0);
  // In decimal logarithms these are 0.10 below and 0.11 above a spot of 56, which the tracer
  // accepts, but 0.21 from each other. Starting one face with the size of the other would make it
  // refuse.
  constexpr int32 kSizes[] = {44, 72};
  for (const int32 size : kSizes) {
    for (int32 y = 80; y < 80 + size; ++y) {
      // Starts at x = 24 for the size 44 and at 136 for 72, so that the squares do not touch.
      std::fill_n(&image.pixel(4 * size - 152, y), size, uint8{255});
    }
  }
  for (const int32 method : {1, 2}) {
    detector.tiledMethod = method;
    vde_DetInfoArr infos;
    ASSERT_EQ(detector.process(image, infos), 2) << method;
    for (int32 i = 0; i < 2; ++i) {
      // A square of 56 has scale 4, so that the product is four times the side: 176 and 288.
      EXPECT_NEAR(56 * infos[i].uls.z, 4 * kSizes[i], 1) << method;
    }
  }
}

TEST(TiledDetectorTest, TellsTheTracerWhereProposalsAre) {
  // The proposal doubles to (83, 42, 163, 122), a quarter of which is (20.75, 10.5, 40.75, 30.5),
  // cut to whole pixels. For a roll of 90 it is first turned to (42, 157, 122, 237) in the image
  // 320 wide, which gives (10.5, 39.25, 30.5, 59.25).
  for (const auto& [roll, region] :
       {std::pair(0, ets_IntRect(20, 10, 40, 30)),
        std::pair(90, ets_IntRect(10, 39, 30, 59))}) {
    WatchedTracer::Log log;
    vlf_TiledDetector detector = spotDetector();
    detector.scanTracer.set(WatchedTracer(&log));
    detector.setRollRange(-180, 360);
    detector.setEnsembleMode(true);
    ert_TmplArr<ets_IntRect> rects;
    rects.append({103, 62, 143, 102});
    ebs_IntArr rolls;
    rolls.append(roll);
    detector.setProposals(rects, rolls, 320, 240);
    found(detector, spotAt(140, 96));
    ASSERT_EQ(log.regions.size(), 1) << roll;
    EXPECT_EQ(written(log.regions[0]), written(region)) << roll;
  }
}

struct RegionCase {
  ets_IntRect region;
  const char* found;
};

TEST(TiledDetectorTest, ScansARegion) {
  const vlf_TiledDetector detector = spotDetector();
  const eim_ByteImage image = spotAt(140, 96);
  // The first region is cut to the image and starts at (25, 15) of the level, half a tile off, so
  // that other corners meet the spot and its weight is 8 instead of 2. The second is empty and
  // stands for the whole image; the third ends before the spot begins.
  for (const auto& [region, expected] :
       {RegionCase{{100, 60, 500, 500}, "(112 68 4) 0.75  "},
        RegionCase{{50, 50, 50, 90}, "(112 68 4) 0.5  "},
        RegionCase{{0, 0, 130, 240}, ""}}) {
    const std::string result = found(detector, image, region);
    if (*expected != 0) {
      EXPECT_EQ(result, expected);
    } else {
      EXPECT_THAT(result, HasSubstr(") -1  "));
    }
  }
}

TEST(TiledDetectorTest, FindsNoFaceOfEndlessSize) {
  vlf_TiledDetector detector = spotDetector();
  constexpr float kEndless = std::numeric_limits<float>::infinity();
  // The smallest level comes out above the largest one that the image allows, so that run()
  // returns before its loops.
  detector.setScaleRange(kEndless, kEndless);
  EXPECT_THAT(found(detector, spotAt(140, 96)), HasSubstr(") -1  "));
}

// Of these photos, the smallest faces are searched in an image twice as large.
// One four times as large would need too much memory, and is left out.
TEST(TiledDetectorTest, SearchesLargePhotosForSmallFaces) {
  vlf_TiledDetector detector = spotDetector();
  detector.tileSize = {14, 14};
  // With one scale per octave all levels share a phase, in which run() goes on to the next octave
  // when an image would be too large: from 16800 x 16400 to 8400 x 8200 pixels.
  detector.scalesPerOctave = 1;
  detector.setScaleRange(2.5f, 5);
  eim_ByteImage photo(4200, 4100);
  photo.fill(0);
  for (int32 y = 4000; y < 4007; ++y) {
    std::fill_n(&photo.pixel(3000, y), 7, uint8{255});
  }
  // The centre of the spot is (3003.5, 4003.5), and half the extent is 14 * 0.4643 = 6.5.
  EXPECT_EQ(found(detector, photo), "(2997 3997 0.4643) 0.5  ");
}

TEST(TiledDetectorTest, LeavesRegionsOut) {
  vlf_TiledDetector detector = spotDetector();
  const eim_ByteImage image = spotAt(140, 96);
  detector.addRegion({100, 60, 240, 180});
  EXPECT_THAT(found(detector, image), HasSubstr(") -1  "));
  // A copy takes the settings, but not the regions.
  EXPECT_EQ(found(vlf_TiledDetector(detector), image), "(112 68 4) 0.5  ");
  detector.clearRegions();
  EXPECT_EQ(found(detector, image), "(112 68 4) 0.5  ");
}

TEST(TiledDetectorTest, LeavesRegionsOutOfTurnedImages) {
  WatchedTracer::Log log;
  vlf_TiledDetector detector = spotDetector();
  detector.scanTracer.set(WatchedTracer(&log));
  detector.setRollRange(-120, 60);
  // At scale 4 its height is 9.5, rounded to 10. Turned in a level 60 pixels high, it spans x from
  // 50 to 60, which takes out the corner at 50 but not the one at 60. Turning it before shrinking
  // would give 50.75, rounded to 51, and leave the corner at 50 in.
  detector.addRegion({0, 0, 320, 38});
  eim_ByteImage image(320, 241);
  image.fill(0);
  found(detector, image);
  EXPECT_THAT(log.firstRow, testing::ElementsAre(0, 10, 20, 30, 40, 60));
}

// The spot looks the same from all sides, so that each quadrant finds it, with
// a roll of its own.
TEST(TiledDetectorTest, ReportsTheRollOfTheQuadrant) {
  const eim_ByteImage image = spotAt(140, 96);
  // Each range reaches 30 degrees to both sides of one quadrant, as 150 to 210 does for the one at
  // 180.
  for (const auto& [start, roll] :
       {std::pair(-30, 0.0f), std::pair(60, 90.0f), std::pair(-120, -90.0f),
        std::pair(150, 180.0f)}) {
    vlf_TiledDetector detector = spotDetector();
    detector.setRollRange(static_cast<float>(start), 60);
    vde_DetInfoArr infos;
    ASSERT_EQ(detector.process(image, infos), 1) << start;
    // The remainder makes 180 and -180 degrees the same.
    EXPECT_NEAR(std::remainder(infos[0].roll - roll, 360), 0, 0.01) << start;
    EXPECT_NEAR(infos[0].uls.x, 112, 0.01) << start;
    EXPECT_NEAR(infos[0].uls.y, 68, 0.01) << start;
    EXPECT_EQ(infos[0].extent.x, 112);
  }
}

TEST(TiledDetectorTest, PutsTheTracersGraphOnADetection) {
  const vlf_TiledDetector detector = spotDetector();
  egp_SpatialGraph graph;
  ASSERT_TRUE(
      detector.createGraph(vde_DetInfo({112, 68, 4}, 1, 0, 0, 90), graph));
  ASSERT_EQ(graph.nodeCount(), 3);
  // The patch is centred on (168, 124). At a roll of 90 degrees this node lies 20 pixels straight
  // above or below; which of the two is left open.
  EXPECT_NEAR(graph.position(1).x, 168, 1e-3);
  EXPECT_NEAR(std::abs(graph.position(1).y - 124), 20, 1e-3);
}

TEST(TiledDetectorTest, RefusesSettingsThatLeadNowhere) {
  // Each function spoils one setting, and the error is awaited from process(). checkSettings()
  // refuses the first four; the last one sets an object that is no vlf_Tracer.
  for (void (*const spoil)(vlf_TiledDetector&) :
       std::initializer_list<void (*)(vlf_TiledDetector&)>{
           [](vlf_TiledDetector& detectorA) {
             detectorA.tileSize = {10, 0};
           },
           [](vlf_TiledDetector& detectorA) { detectorA.scalesPerOctave = 0; },
           [](vlf_TiledDetector& detectorA) {
             detectorA.scalesPerOctave = 100;
           },
           [](vlf_TiledDetector& detectorA) { detectorA.stageBase = 1; },
           [](vlf_TiledDetector& detectorA) {
             detectorA.localTracer.set(vlf_Specs());
           }}) {
    vlf_TiledDetector detector = spotDetector();
    spoil(detector);
    EXPECT_NE(errorOf([&] { found(detector, spotAt(0, 0)); }), "");
  }
}

TEST(TiledDetectorTest, KeepsItsModesInACopy) {
  vlf_TiledDetector detector = spotDetector();
  detector.sharedData.set(ebs_makeObj<ebs_IntObj>(7));
  const vlf_TiledDetector copy = detector;
  EXPECT_EQ(copy.ensembleMode, false);
  // The tracer of the copy has to point to the data that the copy itself holds.
  EXPECT_EQ(copy.scanTracer.object<vpe_SpotTracer>().sharedData,
            copy.sharedData.object());
}

TEST(TiledDetectorTest, ReadsOldAndUnorderedData) {
  const vlf_TiledDetector detector = spotDetector();
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy =
        readFrom<vlf_TiledDetector>(written(detector, ioType), ioType);
    EXPECT_EQ(written(copy), written(detector));
  }
  // Fields that are left out keep their defaults, such as the patch width.
  const auto read = readFrom<vlf_TiledDetector>(
      "vlf_TiledDetector 1.03 { tiled method = 2 tile size = ( 3, 4 ) "
      "min distance = 5 }");
  EXPECT_EQ(read.tiledMethod, 2);
  EXPECT_EQ(read.tileSize.height, 4);
  EXPECT_EQ(read.minDistance, 5);
  EXPECT_EQ(read.patchWidth, 28);
}

class HalfOp : public ets_ScalarOperator {
 public:
  float map(float valueA) const override { return valueA / 2; }
  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr ptr;
    ptr.adopt(new HalfOp);
    return ptr;
  }
};

TEST(TiledDetectorTest, TakesActivitiesToAnotherSensitivity) {
  vlf_TiledDetector detector;
  EXPECT_EQ(detector.mapActivity(0.5f, 3, 1), 0.5f);
  detector.sensSclOp.set(HalfOp());
  EXPECT_EQ(detector.mapActivity(0.5f, 1, 1), 0.5f);
  // HalfOp makes 1.5 and 0.5 of the sensitivities 3 and 1, a shift of 1. The activity 0.5 is a
  // certainty of 1; shifted to 2, it becomes 2 / (2 + 1).
  EXPECT_NEAR(detector.mapActivity(0.5f, 3, 1), 2.0 / 3, 1e-6);
  // A negative activity is shifted as it is: -0.5 - 1 = -1.5.
  EXPECT_NEAR(detector.mapActivity(-0.5f, 1, 3), -1.5, 1e-6);
}

// Whatever module files hold, it ends in an error or a result.
TEST(TiledDetectorTest, SurvivesDamagedData) {
  eim_ByteImage image(64, 48);
  image.fill(0);
  forDamagedData(spotDetector(), [&](const std::string& dataA,
                                     esm_IOType typeA) {
    errorOf([&] { found(readFrom<vlf_TiledDetector>(dataA, typeA), image); });
  });
}

}  // namespace

FACE_NAMESPACE_END
