/*
 * Runs a vcf_PrecisionDetector over small drawn faces and compares what it finds, written as text
 * by foundBy(), with the windows and rolls expected. The detector comes from faceDetector(), and a
 * test then changes its settings or its features, some of them by editing a feature's text and
 * reading it back. Other checks cover use within a module, the errors for unusable settings,
 * creation by class id, and reading of current, older and damaged data.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/PrecisionDetector.h"

#include <gmock/gmock.h>

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetectorModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Each entry gives left edge, top edge and scale of a window, then its roll and activity. The
// window has 8 x 8 pixels at scale 1, so the large face covers (32, 16) to (48, 32).
constexpr char kBoth[] = "(8 8 1) roll 0 0.925432  (32 16 2) roll 0 0.925432  ";
constexpr char kSmall[] = "(8 8 1) roll 0 0.925432  ";
constexpr char kLarge[] = "(32 16 2) roll 0 0.925432  ";
constexpr char kNone[] = "-1.000000  ";

TEST(PrecisionDetectorTest, FindsFacesOfBothSizes) {
  const eim_SegmLCByteImage image = colorImage(twoTestFaces());
  vcf_PrecisionDetector detector = faceDetector();
  EXPECT_EQ(foundBy(detector, image), kBoth);
  // This region lies to the right of the picture, which is 64 pixels wide, and the whole picture
  // is searched instead.
  EXPECT_EQ(foundBy(detector, image, {90, 0, 100, 10}), kBoth);
  EXPECT_EQ(foundBy(detector, image, {30, 14, 64, 48}), kLarge);
  // Neither face fits in here, so the strongest window is reported with an activity of -1; its
  // place is left open.
  EXPECT_THAT(foundBy(detector, image, {0, 0, 9, 9}), EndsWith(kNone));
  // In tiles that overlap, a face may be seen twice.
  detector.splitSize = 12;
  detector.borderWidth = detector.borderHeight = 3;
  EXPECT_THAT(foundBy(detector, image),
              AllOf(HasSubstr("(8 8 1)"), HasSubstr("(32 16 2)")));
}

// Enlarged for faces that are smaller than the window, it has more pixels than
// there is memory for.
TEST(PrecisionDetectorTest, LooksForSmallFacesInLargePhotos) {
  vcf_Specs specs = faceFeature().specs();
  specs.transDev = 400;  // Looks at a few places, and sees a face at each.
  std::string text = written(faceFeature());
  // The first such text is the rejection threshold, which becomes so low that any window passes.
  text.replace(text.find("( 0 )"), 5, "( -999999 )");
  auto feature = readFrom<vcf_QuadFeature>(text);
  feature.specs(specs);
  vcf_PrecisionDetector detector = faceDetector();
  detector.mainChannels.featureList.clear();
  detector.mainChannels.featureList.append(feature);
  // The landmarks are 6 pixels apart at scale 1, so 1.2 asks for scale 0.2. The photo grows to
  // 8500 x 8500 pixels, and a place 400 pixels in lies at 400 x 0.2 = 80 in the photo.
  detector.setRange(1.2f, 1.3f);
  detector.setMaxObjects(1);
  // One object times one window ends the search at the first hit.
  detector.detectionsPerObject = 1;
  eim_ByteImage photo(1700, 1700);
  photo.fill(140);
  EXPECT_EQ(foundBy(detector, colorImage(photo)),
            "(80 80 0.2) roll 0 1.000000  ");
}

TEST(PrecisionDetectorTest, FindsTurnedFacesWhenAsked) {
  const eim_SegmLCByteImage image = colorImage(turnedRight(twoTestFaces()));
  vcf_PrecisionDetector detector = faceDetector();
  EXPECT_THAT(foundBy(detector, image), EndsWith(kNone));
  // The arguments are the first roll and the span, so this covers the full circle.
  detector.setRollRange(-180, 360);
  // The turn makes a 48 x 64 picture of one with 64 x 48 pixels, and the small face moves from (8,
  // 8) to (48 - 8 - 8, 8) = (32, 8).
  EXPECT_EQ(foundBy(detector, image),
            "(32 8 1) roll 90 0.925432  (16 32 2) roll 90 0.925432  ");
  // Upside down, from both sides of the place where rolls begin anew.
  const eim_SegmLCByteImage turned =
      colorImage(turnedRight(turnedRight(twoTestFaces())));
  // The ranges, -180 to -175 and 175 to 180, both touch the upside-down pose at one end.
  for (const float start : {-180.f, 175.f}) {
    detector.setRollRange(start, 5);
    EXPECT_EQ(foundBy(detector, turned),
              "(48 32 1) roll 180 0.925432  (16 16 2) roll 180 0.925432  ")
        << start;
  }
}

// The box that is found has the middle of the window, which lies across.
TEST(PrecisionDetectorTest, FindsTurnedFacesInWindowsThatAreNoSquares) {
  std::string text = written(faceFeature());
  text.replace(text.find("8", text.find("patch height")), 1, "10");
  vcf_PrecisionDetector detector = faceDetector();
  detector.patchSize = {8, 10};
  detector.mainChannels.featureList.clear();
  detector.mainChannels.featureList.append(readFrom<vcf_QuadFeature>(text));
  detector.setRollRange(-180, 360);
  const eim_SegmLCByteImage image = colorImage(turnedRight(twoTestFaces()));
  // The small face's window lies across, from (30, 8) to (40, 16), with its middle at (35, 12). A
  // box of 8 x 10 about that point starts at (31, 7).
  EXPECT_EQ(foundBy(detector, image),
            "(31 7 1) roll 90 0.925432  (14 30 2) roll 90 0.925432  ");
  // Also where two tiles meet.
  detector.setRange(6, 7);
  for (int32 left = 20; left < 28; ++left) {
    // Half the region's width, rounded up, gives two tiles across. Their seam moves from 20 + 14 =
    // 34 to 27 + 11 = 38, within the turned window that spans 30 to 40.
    detector.splitSize = (image.width() - left + 1) / 2;
    EXPECT_THAT(foundBy(detector, image, {left, 0, image.width(), 64}),
                HasSubstr("(31 7 1) roll 90"))
        << left;
  }
}

// The features that look first skip what is excluded.
TEST(PrecisionDetectorTest, LetsOtherFeaturesLookFirst) {
  const eim_SegmLCByteImage image = colorImage(twoTestFaces());
  vcf_PrecisionDetector detector = faceDetector();
  detector.addRegion({10, 10, 12, 12});
  EXPECT_EQ(foundBy(detector, image), kBoth);
  detector.preChannels.featureList.append(faceFeature());
  EXPECT_EQ(foundBy(detector, image), kLarge);
  detector.clearRegions();
  EXPECT_EQ(foundBy(detector, image), kBoth);
  // A window may begin where a region ends, but not end where one begins.
  detector.addRegion({4, 8, 8, 16});
  EXPECT_EQ(foundBy(detector, image), kBoth);
  detector.addRegion({16, 8, 20, 16});
  EXPECT_EQ(foundBy(detector, image), kLarge);
  detector.clearRegions();
  // The variance of byte pixels is at most 127.5 squared, about 16256, so no window can open a
  // gate.
  detector.minVariance = 1e5f;
  EXPECT_THAT(foundBy(detector, image), EndsWith(kNone));
}

// Those that look first leave out the last places of each tile.
TEST(PrecisionDetectorTest, FindsFacesWhereTilesMeet) {
  std::string text = written(faceFeature());
  text.replace(text.find("( 0 )"), 5, "( -999999 )");  // Opens all.
  auto gate = readFrom<vcf_QuadFeature>(text);
  vcf_Specs specs = gate.specs();
  specs.transDev = 3;
  gate.specs(specs);
  vcf_PrecisionDetector detector = faceDetector();
  detector.preChannels.featureList.append(gate);
  detector.splitSize = 32;
  detector.setRange(6, 7);
  // The face spans x to x + 8, so it moves from before the tile edge at 32, across it, to behind
  // it.
  for (int32 x = 20; x < 36; ++x) {
    eim_ByteImage image(64, 24);
    image.fill(140);
    drawTestFace(image, x, 8, 2);
    EXPECT_THAT(foundBy(detector, colorImage(image)),
                StartsWith(ebs_format("(%i 8 1) roll 0 0.9", x).c_str()));
  }
}

TEST(PrecisionDetectorTest, TakesSensitivityAndLimits) {
  const eim_SegmLCByteImage image = colorImage(twoTestFaces());
  vcf_PrecisionDetector detector = faceDetector();
  detector.setSensitivity(5);  // Keeps the only stage.
  EXPECT_EQ(foundBy(detector, image), kBoth);
  // Added to the 5 set above, this would overflow an int32, but the only stage must still be kept.
  detector.internalSensitivity = std::numeric_limits<int32>::max();
  EXPECT_EQ(foundBy(detector, image), kBoth);
  detector.internalSensitivity = 0;
  detector.setSensitivity(-1);  // Asks for two windows.
  EXPECT_THAT(foundBy(detector, image), EndsWith(kNone));
  detector.setSensitivity(0);
  detector.setMaxObjects(1);
  EXPECT_EQ(foundBy(detector, image), kSmall);
  detector.detectionsPerObject = -1;  // No limit for the search.
  EXPECT_EQ(foundBy(detector, image), kSmall);
  detector.setMaxObjects(0);
  EXPECT_THAT(foundBy(detector, image), EndsWith(kNone));
  detector.setMaxObjects(-1);
  for (const float largest : {100.f, 12.f}) {
    // The large face has a distance of 2 x 6 = 12, so both ends of the range are inclusive, even
    // when they coincide.
    detector.setRange(12, largest);
    EXPECT_EQ(foundBy(detector, image), kLarge) << largest;
  }
}

TEST(PrecisionDetectorTest, WorksInAModule) {
  const eim_SegmLCByteImage image = colorImage(twoTestFaces());
  epi_CommonDCR carrier;
  carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE) = image.yImage();
  carrier.set<eim_UVByteImage>(epi_MAIN_UV_IMAGE) = image.uvImage();
  carrier.setTopFlag(true);
  vde_DetectorModule module;
  module.detector.set(faceDetector());
  module.passColorImage = true;
  module.in(carrier);
  const epi_CommonDCR face = module.out();
  // The activity, from -1 to 1, becomes a confidence from 0 to 1: (0.925432 + 1) / 2 = 0.962716.
  EXPECT_NEAR(face.confidence(), 0.962716, 1e-6);
  const auto& graph = face.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  // The landmarks of the large face are scaled and moved with its window: 32 + 2 x 1 = 34 and 16 +
  // 2 x 3 = 22.
  EXPECT_NEAR(graph.position(0).x, 34, 1e-4);
  EXPECT_NEAR(graph.position(0).y, 22, 1e-4);
  EXPECT_NEAR(graph.position(1).x, 46, 1e-4);
  EXPECT_NEAR(graph.position(1).y, 22, 1e-4);
}

TEST(PrecisionDetectorTest, RefusesWhatLeadsNowhere) {
  const eim_SegmLCByteImage image = colorImage(twoTestFaces());
  const auto errorWith = [&](void (*spoilA)(vcf_PrecisionDetector&)) {
    vcf_PrecisionDetector detector = faceDetector();
    spoilA(detector);
    const std::string error = errorOf([&] { foundBy(detector, image); });
    // Also when it is asked again.
    EXPECT_EQ(errorOf([&] { foundBy(detector, image); }), error);
    return error;
  };
  using Detector = vcf_PrecisionDetector;
  EXPECT_THAT(errorWith([](Detector& d) { d.scaleStep = 1.001f; }),
              EndsWith("scale step must be at least 1.01"));
  EXPECT_THAT(errorWith([](Detector& d) { d.refDistance = 0; }),
              EndsWith("ref distance must be above 0"));
  EXPECT_THAT(errorWith([](Detector& d) {
                d.patchSize = {8, 9};
              }),
              EndsWith("patch size mismatch"));
  // The range is 100 to 120 degrees, which the feature, with its roll deviation of 10, covers
  // neither from 90 nor from 180.
  EXPECT_THAT(errorWith([](Detector& d) { d.setRollRange(100, 20); }),
              EndsWith("no active channels"));
  EXPECT_THAT(errorWith([](Detector& d) {
                vcf_QuadFeature feature = faceFeature();
                vcf_Specs specs = feature.specs();
                specs.transDev = 0.4f;
                feature.specs(specs);
                d.preChannels.featureList.append(feature);
              }),
              EndsWith("trans dev must be at least 0.5"));
  EXPECT_THAT(
      errorOf([&] { foundBy(faceDetector(), image.yImage()); }),
      EndsWith("Input image (eim_ByteImage) must be eim_SegmLCByteImage"));
  eim_SegmLCByteImage reduced = image;
  reduced.log2SizeRatio(1, eim_UV_SAMPLE_FAST);
  // The first range starts at scale 1, the second at scale 2, where halved images come into use;
  // both must refuse.
  for (const float smallest : {6.f, 12.f}) {
    vcf_PrecisionDetector detector = faceDetector();
    detector.setRange(smallest, 100);
    EXPECT_THAT(errorOf([&] { foundBy(detector, reduced); }),
                EndsWith("log2SizeRatio != 0"));
  }
}

TEST(PrecisionLibraryTest, CreatesItsClasses) {
  EXPECT_EQ(createdClasses(&vcf_create, 0x427000, 0x427011),
            "vcf_Patch vcf_Opinion vcf_Sequence vcf_Specs vcf_RectFeature "
            "vcf_QuadFeature vcf_WaveFeature vcf_PatchSize vcf_ChannelArr "
            "vcf_AngleMap vcf_PatchBuf vcf_PrecisionDetector vcf_Image3C ");
}

TEST(PrecisionDetectorTest, IsReadAsItWasWritten) {
  const vcf_PrecisionDetector detector = faceDetector();
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(
        written(readFrom<vcf_PrecisionDetector>(written(detector, type), type)),
        written(detector));
  }
  // Fields marked 101 are missing from such older data. They must take their defaults, which
  // faceDetector() leaves unchanged.
  std::string old = written(detector);
  old.replace(old.find("1.01"), 4, "1.00");
  old.resize(old.find("max objects"));
  EXPECT_EQ(written(readFrom<vcf_PrecisionDetector>(old)), written(detector));
}

// Whatever module files hold, it ends in an error or a result.
TEST(PrecisionDetectorTest, SurvivesDamagedData) {
  const eim_SegmLCByteImage image = colorImage(twoTestFaces());
  forDamagedData(
      faceDetector(), [&](const std::string& dataA, esm_IOType typeA) {
        errorOf([&] {
          foundBy(readFrom<vcf_PrecisionDetector>(dataA, typeA), image);
        });
      });
}

}  // namespace

FACE_NAMESPACE_END
