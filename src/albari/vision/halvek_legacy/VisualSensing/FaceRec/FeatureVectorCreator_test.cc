/*
 * Tests the centring of reference graphs, the direct creator that turns pixels into features, and
 * the array that joins several creators. The direct creator is set up so that the face already
 * lies where the reference has it, which lets the expected numbers be worked out from the pixel
 * values by hand. Reading and error cases check older file versions and input that has to be
 * refused.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/DirectFeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreatorArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Eyes 50 apart are scaled by 2, which puts the nodes at (0, 0), (100, 0) and (50, 60). Their mean
// (50, 20) moves to (64, 64), as 129 / 2 is 64, so the shift is (14, 44) and the last node ends at
// y = 60 + 44 = 104.
TEST(CenteredReferenceTest, ScalesAboutTheCentre) {
  egp_SpatialGraph graph;
  graph.addNode(0, {0, 0, 0});
  graph.addNode(1, {50, 0, 0});
  graph.addNode(2, {25, 30, 0});
  const egp_SpatialGraph reference =
      vfr_centeredReference(ebs_ObjectRef(graph), 100, 129, "");
  EXPECT_NEAR(reference.position(0).x, 14, 1e-4);
  EXPECT_NEAR(reference.position(0).y, 44, 1e-4);
  EXPECT_NEAR(reference.position(2).y, 104, 1e-4);
}

// As it is, so that its features are the pixels without their mean.
vfr_DirectFeatureVectorCreator pixelCreator(int32 widthA) {
  egp_SpatialGraph graph;
  graph.addNode(0, {0, 0, 0});
  graph.addNode(1, {2, 0, 0});
  vfr_DirectFeatureVectorCreator creator;
  creator.refGraph.set(graph);
  // Equal to the distance of the two nodes above, so the reference is not scaled.
  creator.eyeDistance = 2;
  creator.imageWidth = widthA;
  creator.normalizeVector = false;
  return creator;
}

// Runs a creator on a square image of its own working width, with the eyes placed exactly where
// the centred reference has them.
class DirectFeatureVectorCreatorTest : public testing::Test {
 protected:
  // Pixels tell their place: 10 * y + x.
  ets_FloatVec process(const vfr_DirectFeatureVectorCreator& creatorA) {
    const int32 width = creatorA.imageWidth;
    eim_ByteImage image(width, width);
    for (int32 i = 0; i < width * width; ++i) {
      image.data[i] = static_cast<uint8>(10 * (i / width) + i % width);
    }
    egp_SpatialGraph graph;
    // The reference nodes 0 and 2 have their centre at 1, which moves to the middle, so the eyes
    // belong one pixel to either side of it.
    const auto middle = static_cast<float>(width / 2);
    graph.addNode(0, {middle - 1, middle, 0});
    graph.addNode(1, {middle + 1, middle, 0});
    ets_FloatVec vec;
    EXPECT_EQ(creatorA.process(image, graph, vec), 1);
    return vec;
  }
};

// The mean of 10 * y + x over 5 x 5 pixels is 20 + 2 = 22. The first pixel gives 0 - 22, the first
// of the second row 10 - 22, and the last 44 - 22.
TEST_F(DirectFeatureVectorCreatorTest, GivesPixelsRowByRow) {
  const ets_FloatVec vec = process(pixelCreator(5));
  ASSERT_EQ(vec.size(), 25);
  EXPECT_NEAR(vec[0], -22, 1e-4);
  EXPECT_NEAR(vec[5], -12, 1e-4);
  EXPECT_NEAR(vec[24], 22, 1e-4);
}

TEST_F(DirectFeatureVectorCreatorTest, SeparatesTheHalvesOfAFace) {
  vfr_DirectFeatureVectorCreator creator = pixelCreator(4);
  creator.separateSymmetricHalves = true;
  ets_FloatVec vec = process(creator);
  // Adds back the mean of the 4 x 4 pixels, 15 + 1.5, and rounds to get whole pixel values again.
  for (float& value : vec) value = std::round(value + 16.5f);
  // The left half comes first, row by row. The right half follows mirrored, from the outer column
  // inwards, so that matching places of both halves have the same order.
  EXPECT_THAT(vec, ElementsAre(0, 1, 10, 11, 20, 21, 30, 31,  //
                               3, 2, 13, 12, 23, 22, 33, 32));
  // An odd width cannot be split into two equal halves.
  creator.imageWidth = 5;
  EXPECT_THAT(errorOf([&] { process(creator); }),
              HasSubstr("width of working image (imageWidthE) must be even"));
}

TEST_F(DirectFeatureVectorCreatorTest, RefusesWhatItCannotDescribe) {
  const TestPicture picture = drawTestPerson(1, 0);
  ets_FloatVec vec;
  // The same creator is used throughout: each step mends what the last one failed on, so that the
  // next check is reached.
  vfr_DirectFeatureVectorCreator creator;
  const auto error = [&](const eim_Image& imageA) {
    return errorOf([&] { creator.process(imageA, picture.graph, vec); });
  };
  EXPECT_NE(error(picture.image), "");  // Without a reference.
  egp_SpatialGraph blind;
  // A single node, so the second eye, node 1, is missing.
  blind.addNode(0, {});
  creator.refGraph.set(blind);
  EXPECT_THAT(error(picture.image),
              HasSubstr("reference graph has no eye nodes"));
  creator.refGraph.set(testPersonLandmarks());
  EXPECT_THAT(error(eim_FloatImage()),
              HasSubstr("imageA must be eim_ByteImage"));
  creator.imageWidth = 0;
  EXPECT_THAT(error(picture.image), HasSubstr("array is empty"));
}

TEST_F(DirectFeatureVectorCreatorTest, ReadsFilesWithoutHalves) {
  // Version 1.00 has no line for the halves. It has to read as false, and writing gives 1.01 with
  // that line added.
  const auto creator = readFrom<vfr_DirectFeatureVectorCreator>(
      "vfr_DirectFeatureVectorCreator 1.00\nref graph = NULL\n"
      "eye distance = 16\nimage width = 32\nnormalize landmarks = true\n"
      "normalize vector = false\nvector map = NULL\n");
  EXPECT_EQ(written(creator),
            "vfr_DirectFeatureVectorCreator 1.01\n"
            "ref graph =           ebs_ObjectRef to NULL \n"
            "eye distance =        16\nimage width =         32\n"
            "normalize landmarks = true\nseparate symmetric halves = false\n"
            "normalize vector = false\n"
            "vector map =      ebs_ObjectRef to NULL \n");
}

TEST(FeatureVectorCreatorArrTest, JoinsVectorsByTheirLength) {
  vfx_TestFvc longOne, shortOne;
  longOne.features = floatVec({1, 2, 3});
  shortOne.features = floatVec({5});
  shortOne.weight = 0.2f;
  vfr_FeatureVectorCreatorArr arr;
  arr.normalizeVector = false;
  const auto process = [&](ets_FloatVec& vecA) {
    return arr.process(eim_ByteImage(), egp_SpatialGraph(), vecA);
  };
  ets_FloatVec vec;
  // Without creators the vector is empty and the result is 0, not a division by 0.
  EXPECT_EQ(process(vec), 0);
  EXPECT_EQ(vec.size(), 0);

  arr.creators.append().set(longOne);
  arr.creators.append().set(shortOne);
  // The three numbers of weight 1 and the one of weight 0.2 give (3 + 0.2) / 4.
  EXPECT_FLOAT_EQ(process(vec), 0.8f);
  EXPECT_EQ(vec, floatVec({1, 2, 3, 5}));
  arr.weightByConfidence = true;
  process(vec);
  // Only the short vector changes: 5 * 0.2 = 1.
  EXPECT_EQ(vec, floatVec({1, 2, 3, 1}));
  // An entry with no creator set has to raise an error instead of being skipped.
  arr.creators.append();
  EXPECT_NE(errorOf([&] { process(vec); }), "");
}

TEST(FeatureVectorCreatorArrTest, ReadsFilesWithoutWeights) {
  // Version 1.00 lacks the weight line, so the field keeps its default.
  const auto arr = readFrom<vfr_FeatureVectorCreatorArr>(
      "vfr_FeatureVectorCreatorArr 1.00\narr = ebs_ObjectArr { }\n"
      "normalize vector = false\nvector map = NULL\n");
  EXPECT_FALSE(arr.weightByConfidence);
  EXPECT_FALSE(arr.normalizeVector);
}

}  // namespace

FACE_NAMESPACE_END
