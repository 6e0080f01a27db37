/*
 * Tests the two creators that build on vfr_JetCreator with drawn waves whose directions and
 * lengths are known. The graph and the settings leave the face where it is, so the expected phases
 * can be worked out from the formula of the picture. Several tests compare a cheek with its
 * mirrored counterpart, and others check the order of the numbers, the errors and the reading of
 * older files.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/JetCreator.h"

#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GaborFeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GradPhaseFeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr int32 kLeft = 3;
constexpr int32 kRight = 4;

// Eyes, and a cheek on each side.
egp_SpatialGraph makeGraph() {
  egp_SpatialGraph graph;
  // The eyes are 40 apart, just as eyeDistance asks, with x = 64 in the middle. The cheeks are 24
  // to the left and right of it, so makeEvenFace looks the same around both, but mirrored.
  graph.addNode(0, {44, 52, 0});
  graph.addNode(1, {84, 52, 0});
  graph.addNode(2, {40, 76, 0}).groups.setBit(kLeft, true);
  graph.addNode(3, {88, 76, 0}).groups.setBit(kRight, true);
  return graph;
}

// Looks at the face as it is in an image of 128 x 128 pixels.
template <typename Creator>
Creator makeCreator() {
  Creator creator;
  // Two levels of 8 directions, 16 kernels in all. The waves of the first level turn by pi / 4 per
  // pixel, which makes them 8 pixels long, and those of the second are longer by the square root
  // of 2.
  creator.gaborParam.init(2, 8, M_PI / 4, M_SQRT1_2, 2 * M_PI, 2);
  creator.refGraph.set(makeGraph());
  creator.eyeDistance = 40;
  return creator;
}

// 128 x 128 pixels of 128 + 60 * valueA( x, y ).
template <typename Value>
eim_ByteImage makePicture(const Value& valueA) {
  eim_ByteImage picture(128, 128);
  for (int32 y = 0; y < 128; ++y) {
    for (int32 x = 0; x < 128; ++x) {
      // The value may go from -2 to 2, which gives 8 to 248 and fits into a byte.
      picture.pixel(x, y) =
          static_cast<uint8>(std::lrint(128 + 60 * valueA(x, y)));
    }
  }
  return picture;
}

// Waves on the left that the right mirrors: one goes down to the right, the
// other, a longer one, to the side.
eim_ByteImage makeEvenFace() {
  return makePicture([](int32 xA, int32 yA) {
    const int32 x = std::abs(xA - 64);
    // ( 0.8, 0.6 ) has length 1, so this wave is as long as those of the first level. The other
    // one matches the second level.
    return std::cos(M_PI / 4 * (0.8 * x - 0.6 * yA)) +
           std::cos(M_PI / 4 * M_SQRT1_2 * x + 1);
  });
}

template <typename Creator>
ets_FloatVec describe(const Creator& creatorA, const eim_ByteImage& imageA) {
  ets_FloatVec vec;
  // Neither creator doubts its result, not even for a graph without nodes to look at.
  EXPECT_EQ(creatorA.process(imageA, makeGraph(), vec), 1);
  return vec;
}

TEST(GaborFeatureVectorCreatorTest, GivesMagnitudesAndPhasesInAnyOrder) {
  auto creator = makeCreator<vfr_GaborFeatureVectorCreator>();
  // Normalizing would scale magnitudes and phases together, and the parts could not be compared
  // with the separate vectors.
  creator.normalizeVector = false;
  EXPECT_EQ(creator.kernelCount(), 16);
  const eim_ByteImage face = makeEvenFace();
  const ets_FloatVec magnitudes = describe(creator, face);
  ASSERT_EQ(magnitudes.size(), 4 * 16);
  creator.dataType = vfr_PHS_ONLY;
  const ets_FloatVec phases = describe(creator, face);
  EXPECT_LE(phases.max(), M_PI);
  EXPECT_GT(phases.max(), 1);
  creator.dataType = vfr_ABS_PHS_CONCAT;
  ets_FloatVec both = describe(creator, face);
  // The first argument is the size of the part, the second its start.
  EXPECT_EQ(both.part(64, 0), magnitudes);
  EXPECT_EQ(both.part(64, 64), phases);
  creator.dataType = vfr_ABS_PHS_INTERL;
  both = describe(creator, face);
  ASSERT_EQ(both.size(), 128);
  // Magnitude 37 is at 74 and its phase right after it, at 75.
  EXPECT_EQ(both[2 * 37], magnitudes[37]);
  EXPECT_EQ(both[2 * 37 + 1], phases[37]);
  creator.dataType = static_cast<vfr_CmplVecDataType>(4);
  EXPECT_NE(errorOf([&] { describe(creator, face); }), "");
}

// As complex numbers, because weak responses have any phase.
ets_FloatVec responses(vfr_GaborFeatureVectorCreator creatorA,
                       const eim_ByteImage& imageA) {
  creatorA.dataType = vfr_ABS_PHS_INTERL;
  creatorA.normalizeVector = false;
  ets_FloatVec vec = describe(creatorA, imageA);
  for (int32 i = 0; i < vec.size(); i += 2) {
    // Phases of 3.1 and -3.1 are far apart as numbers but nearly the same direction. Both
    // coordinates are computed before vec[ i ] is overwritten, since both need the magnitude.
    const ets_Float2DVec response(vec[i] * std::cos(vec[i + 1]),
                                  vec[i] * std::sin(vec[i + 1]));
    vec[i] = response.x;
    vec[i + 1] = response.y;
  }
  return vec;
}

TEST(GaborFeatureVectorCreatorTest, MirrorsTheNodesOfOneSide) {
  auto creator = makeCreator<vfr_GaborFeatureVectorCreator>();
  const eim_ByteImage face = makeEvenFace();
  creator.filterBit = kLeft;
  const ets_FloatVec left = responses(creator, face);
  creator.filterBit = kRight;
  // Shows that the cheeks do differ without mirroring. Otherwise the next comparison would prove
  // nothing.
  EXPECT_GT((responses(creator, face) - left).norm(), 1);
  creator.mirrorBit = kRight;
  EXPECT_LT((responses(creator, face) - left).norm(), 0.2);
  creator.filterBit = 32;  // No group.
  EXPECT_EQ(describe(creator, face).size(), 0);

  // A kernel that is set by itself does not belong to a regular set of levels and directions,
  // which this creator needs.
  creator.gaborParam.size(1);
  creator.gaborParam.set(0, {0.5f, 0}, 6, 2);
  EXPECT_THAT(errorOf([&] { describe(creator, face); }),
              HasSubstr("gabor param need to be compact"));
}

TEST(GradPhaseFeatureVectorCreatorTest, MirrorsTheNodesOfOneSide) {
  auto creator = makeCreator<vfr_GradPhaseFeatureVectorCreator>();
  creator.radius = 0.5f;
  creator.displacements = 3;
  creator.triangles = true;
  const eim_ByteImage face = makeEvenFace();
  creator.filterBit = kLeft;
  const ets_FloatVec left = describe(creator, face);
  // 2 levels, 8 directions and 3 displacements, twice because of the triangles.
  ASSERT_EQ(left.size(), 2 * 8 * 3 * 2);
  creator.filterBit = kRight;
  creator.mirrorBit = kRight;
  const ets_FloatVec right = describe(creator, face);
  // Direction 6 of the first level looks along the wave, or nearly so.
  for (int32 i = 6; i < 8 * 3 * 2; i += 8) {
    // Directions are 22.5 degrees apart, so this one is at 135. On the left, the wave goes down by
    // 36.9 degrees, which is 143.1 when y counts upwards. The other directions answer more weakly,
    // and their phases say less.
    EXPECT_GT(std::abs(left[i]), 0.1) << i;
    EXPECT_NEAR(right[i], left[i], 0.05) << i;
  }
}

// Along its own wave, a phase turns as expected.
TEST(GradPhaseFeatureVectorCreatorTest, TellsWhatAWaveDoesNotExplain) {
  auto creator = makeCreator<vfr_GradPhaseFeatureVectorCreator>();
  creator.radius = 0.3f;
  creator.displacements = 4;
  creator.filterBit = kLeft;
  // Of the third direction, 45 degrees. Directions count y upwards.
  const eim_ByteImage wave = makePicture([](int32 xA, int32 yA) {
    // The wave vector has the length pi / 4, like the first level. As y grows downwards in the
    // image, the minus makes it point up to the right.
    return std::cos(M_PI / 4 * M_SQRT1_2 * (xA - yA));
  });
  const ets_FloatVec rests = describe(creator, wave);
  for (int32 point = 0; point < 4; ++point) {
    // Each displacement has 8 numbers in a row, one for each direction, and the third has index 2.
    EXPECT_NEAR(rests[8 * point + 2], 0, 0.05) << point;
  }
}

TEST(GradPhaseFeatureVectorCreatorTest, RefusesWhatMakesNoRing) {
  const auto creator = makeCreator<vfr_GradPhaseFeatureVectorCreator>();
  const auto errorWith = [&](const auto& changeA) {
    // Each change starts from a fresh copy of the working creator, so none affects the next.
    auto changed = creator;
    changeA(changed);
    return errorOf([&] { describe(changed, makeEvenFace()); });
  };
  // Without a change there is no error, so those below come from the changes.
  EXPECT_EQ(errorWith([](auto&) {}), "");
  EXPECT_THAT(errorWith([](auto& creatorA) { creatorA.gaborParam.size(1); }),
              HasSubstr("gabor parameters must be specified in compact form"));
  // With 16 kernels, this many displacements would need 2^34 numbers for a node, more than an
  // int32 can count.
  EXPECT_THAT(
      errorWith([](auto& creatorA) { creatorA.displacements = 1 << 30; }),
      HasSubstr("displacements are out of range"));
  // The factor between levels is 0, so the second level has frequency 0 and its waves are
  // infinitely long.
  EXPECT_THAT(errorWith([](auto& creatorA) {
                creatorA.gaborParam.init(2, 8, M_PI / 4, 0, 2 * M_PI, 2);
              }),
              HasSubstr("waves without end"));
}

TEST(JetCreatorTest, ReadsOldFiles) {
  // The text has no entry for the mirror bit, so it stays -1. The parameters are written by the
  // current code, so only the creator's own format is old.
  const auto gabor = readFrom<vfr_GaborFeatureVectorCreator>(
      "vfr_GaborFeatureVectorCreator 1.01\ngabor param = " +
      written(egc_GaborParam()) +
      "ref graph = NULL\neye distance = 90\nwork width = 64\n"
      "hist equalization = true\ncmpl vec data type = vfr_PHS_ONLY\n"
      "normalize vector = false\nvector map = NULL\n");
  EXPECT_EQ(gabor.mirrorBit, -1);
  EXPECT_EQ(gabor.dataType, vfr_PHS_ONLY);
  const auto gradPhase = readFrom<vfr_GradPhaseFeatureVectorCreator>(
      "vfr_GradPhaseFeatureVectorCreator 1.00\ngabor param = " +
      written(egc_GaborParam()) +
      "ref graph = NULL\nfilter bit = 3\nmirror bit = 4\n"
      "eye distance = 90\nwork width = 64\nhist equalization = true\n"
      "radius = 0.5\ndisplacements = 6\nvector map = NULL\n");
  // The old text does not mention triangles, so they stay off.
  EXPECT_FALSE(gradPhase.triangles);
  EXPECT_EQ(gradPhase.displacements, 6);
}

}  // namespace

FACE_NAMESPACE_END
