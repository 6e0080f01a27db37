/*
 * Runs the filter on drawn pictures of 64 x 64 pixels and checks parts of its result. The
 * reference in filter() is the same square that squareFace() puts in the picture, with scale 1 and
 * equal width, so a place in the drawing is also its place in the aligned face. measure() puts
 * picture and landmarks in a carrier and works on its own copy of the filter, so a test can use
 * one filter for several pictures.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/QualityFilter.h"

#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kSide = 64;

// Its outline is a square from 8 to 56. There are two landmarks inside.
egp_SpatialGraph squareFace() {
  egp_SpatialGraph graph;
  int32 id = 0;
  for (const auto& [x, y] :
       {std::pair(8, 8), {56, 8}, {56, 56}, {8, 56}, {20, 20}, {40, 40}}) {
    graph.addNode(id++, {static_cast<float>(x), static_cast<float>(y), 0});
  }
  return graph;
}

// Faces stay where they are.
vfr_QualityFilter filter() {
  vfr_QualityFilter filter;
  filter.refGraph.set(squareFace());
  filter.scaleFactor = 1;
  filter.workWidth = kSide;
  // One entry for each node of squareFace(): the corners are off and the two inner landmarks on,
  // which makes 18 pixels to measure.
  for (const int32 on : {0, 0, 0, 0, 1, 1}) filter.featureNodeOnOff.append(on);
  return filter;
}

// Greys must lie between 0 and 255, as the cast to uint8 wraps: 256 would become 0.
template <typename GreyAt>
eim_ByteImage imageOf(const GreyAt& greyAtA) {
  eim_ByteImage image(kSide, kSide);
  for (int32 y = 0; y < kSide; ++y) {
    for (int32 x = 0; x < kSide; ++x) {
      image.pixel(x, y) = static_cast<uint8>(greyAtA(x, y));
    }
  }
  return image;
}

vfr_FaceQuality measure(vfr_QualityFilter filterA, const eim_ByteImage& imageA,
                        const egp_SpatialGraph& faceA = squareFace()) {
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE, imageA);
  carrier.set(epi_MAIN_SPATIAL_GRAPH, faceA);
  // markSaturation marks only pixels within this box, so the spot checked at 18, 18 below has to
  // lie in it.
  carrier.set(epi_TOOLKIT_BOUNDING_BOX, ets_FloatRect(-10, -10, 30, 1000));
  carrier.setTopFlag(true);
  // A copy has all settings.
  const vfr_QualityFilter original = filterA;
  filterA = original;
  filterA.in(carrier);
  return filterA.result();
}

TEST(QualityFilterTest, ReadsTextWithoutTabs) {
  std::string text = written(filter());
  // The written labels have tabs after their equals sign. Reading without them works because
  // read() cuts each label there.
  text.erase(std::remove(text.begin(), text.end(), '\t'), text.end());
  EXPECT_EQ(written(readFrom<vfr_QualityFilter>(text)), written(filter()));
}

TEST(QualityFilterTest, CountsGreyLevels) {
  const vfr_FaceQuality quality =
      measure(filter(), imageOf([](int32, int32 y) { return 100 + y % 33; }));
  EXPECT_EQ(quality.minGrey, 100);
  EXPECT_EQ(quality.maxGrey, 132);
  // Rows 8 to 56 hold all 33 greys from 100 to 132, each on far more than 10 pixels. Both the 33
  // levels and the range of 32 take 6 bits.
  EXPECT_EQ(quality.greyLevelBits, 6);
  EXPECT_EQ(quality.rangeBits, 6);
  // Many pixels are close to the maximum, but 132 is not above the intensity threshold of 200.
  EXPECT_FALSE(quality.isSaturated);
  // The landmarks are in rows 20 and 40, and 40 % 33 is 7. The rows above and below each even out,
  // so the mean is 113.5.
  EXPECT_NEAR(quality.featureMean, (100 + 20 + 100 + 7) / 2.0, 1e-3);
}

TEST(QualityFilterTest, PrefersFacesInTheirBandOfFrequencies) {
  // A period p repeats 64 / p times across the picture and shows up that far from the middle. So
  // 64 / 26 falls in the default band between 20 and 60, and 16, with 4 repeats, below it.
  const auto stripes = [](double periodA) {
    return measure(filter(), imageOf([&](int32 x, int32) {
                     return 128 +
                            std::lround(60 * std::sin(2 * M_PI * x / periodA));
                   }));
  };
  // At 26, 16 and 4 from the middle of the spectrum.
  vfr_FaceQuality inside = stripes(64.0 / 26);
  EXPECT_GT(inside.frequencyRatio, 1);
  EXPECT_GT(inside.quality, 0);
  EXPECT_LT(stripes(16).frequencyRatio, 0.5f);
}

TEST(QualityFilterTest, GivesPlainFacesNoQuality) {
  // With one grey, the cut out face is all 0 and rangeBits is 0, so the divisions fall back to 0.
  EXPECT_EQ(measure(filter(), imageOf([](int32, int32) { return 90; })).quality,
            0);
  vfr_QualityFilter withoutNodes = filter();
  // Now the picture has contrast, but no landmark counts. The variance stays 0, and the quality
  // with it.
  withoutNodes.featureNodeOnOff.clear();
  EXPECT_EQ(
      measure(withoutNodes, imageOf([](int32 x, int32) { return x; })).quality,
      0);
}

TEST(QualityFilterTest, SeesWhereFacesAreTooBright) {
  const auto withSpot = [](int32 heightA) {
    return imageOf([=](int32 x, int32 y) {
      // Five columns wide, so a height of 5 gives 25 bright pixels and one of 4 gives 20. The
      // landmark at 20, 20 is inside, the one at 40, 40 is not.
      return x >= 18 && x < 23 && y >= 18 && y < 18 + heightA ? 230 : 100;
    });
  };
  vfr_QualityFilter curious = filter();
  curious.outputFurtherInfo = true;
  const vfr_FaceQuality bright = measure(curious, withSpot(5));
  EXPECT_TRUE(bright.isSaturated);
  EXPECT_EQ(bright.nearSaturatedCount, 25);
  EXPECT_THAT(
      std::vector<int32>(bright.usableNodes.begin(), bright.usableNodes.end()),
      testing::ElementsAre(1, 1, 1, 1, 0, 1));
  EXPECT_EQ(bright.saturationMask.pixel(18, 18), 0);
  EXPECT_EQ(bright.saturationMask.pixel(23, 18), 1);
  EXPECT_NEAR(bright.fittedGraph.position(5).x, 40, 1e-3);

  // Saturation takes more than 20 pixels, so exactly 20 are not enough.
  const vfr_FaceQuality fair = measure(curious, withSpot(4));
  EXPECT_FALSE(fair.isSaturated);
  EXPECT_EQ(fair.usableNodes[4], 1);
  EXPECT_EQ(fair.saturationMask.pixel(18, 18), 1);
}

// Detectors place landmarks in an order of their own, and not always all.
TEST(QualityFilterTest, FindsTooBrightLandmarksByTheirIds) {
  const eim_ByteImage image = imageOf([](int32 x, int32 y) {
    return std::abs(x - 20) < 3 && std::abs(y - 20) < 3 ? 230 : 100;
  });
  egp_SpatialGraph face;
  for (const int32 id : {4, 2, 0, 1}) {
    // Landmark 4 comes first here, and 3 and 5 are missing. The 0 is still expected in place 4,
    // that of the reference; pairing by position would put it in place 0.
    face.addNode(id, squareFace().position(id));
  }
  const ebs_IntArr usable = measure(filter(), image, face).usableNodes;
  EXPECT_THAT(std::vector<int32>(usable.begin(), usable.end()),
              testing::ElementsAre(1, 1, 1, 1, 0, 1));
}

TEST(QualityFilterTest, LooksOnlyInsideTheOutline) {
  egp_SpatialGraph face;
  int32 id = 0;
  for (const auto& [x, y] : {std::pair(30, 2), {61, 25}, {40, 60}, {6, 41}}) {
    face.addNode(id++, {static_cast<float>(x), static_cast<float>(y), 0});
  }
  const ets_FloatPolygon outline = face.convexHull();
  // Pixels outside are 200, so a single one taken in would raise the maximum. The corners at y = 2
  // and y = 60 are mere points, so rows 3 and 59 give the limits 103 and 159.
  const vfr_FaceQuality quality = measure(
      filter(), imageOf([&](int32 x, int32 y) {
        return outline.contains(static_cast<float>(x), static_cast<float>(y))
                   ? 100 + y
                   : 200;
      }),
      face);
  EXPECT_EQ(quality.minGrey, 103);
  EXPECT_EQ(quality.maxGrey, 159);
}

// Some detectors place no more.
TEST(QualityFilterTest, KnowsTheOutlineFromTheEyes) {
  const egp_SpatialGraph face = squareFace();
  egp_SpatialGraph eyes;
  // With two nodes the filter maps the outline of the reference back into the picture, which here
  // must give the same square as all six landmarks.
  for (const int32 id : {4, 5}) eyes.addNode(id, face.position(id));
  const auto greyAt = [](int32 x, int32 y) { return 200 - 2 * x + y % 9; };
  const vfr_FaceQuality expected = measure(filter(), imageOf(greyAt), face);
  const vfr_FaceQuality quality = measure(filter(), imageOf(greyAt), eyes);
  EXPECT_GT(expected.quality, 0);
  EXPECT_NEAR(quality.quality, expected.quality, 1e-3);
  EXPECT_EQ(quality.minGrey, expected.minGrey);
  EXPECT_EQ(quality.maxGrey, expected.maxGrey);
}

TEST(QualityFilterTest, LooksOnlyAtThePicture) {
  vfr_QualityFilter curious = filter();
  curious.outputFurtherInfo = true;
  // Even a count of 0 is more than -1, so a white face partly in the picture is saturated, and the
  // scans of landmarks and mask also run for places outside.
  curious.saturationAreaThreshold = -1;
  const eim_ByteImage white = imageOf([](int32, int32) { return 255; });
  // The last distance is beyond the range of int32, which puts the conversion of places to the
  // test too.
  for (const float distance : {-50.f, 50.f, 1e12f}) {
    egp_SpatialGraph face = squareFace();
    face.translate({distance, distance});
    const vfr_FaceQuality quality = measure(curious, white, face);
    EXPECT_TRUE(std::isfinite(quality.quality)) << distance;
  }
}

}  // namespace

FACE_NAMESPACE_END
