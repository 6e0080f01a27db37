/*
 * Runs the creator on a drawn person with three patches. The tests look at the size and length of
 * what each patch adds, the confidence that the profile gives, the widths that are refused, and
 * the defaults for older files.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/HighResFeatureVectorCreator.h"

#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

constexpr int32 kPatches = 12;

vfr_HighResFeatureVectorCreator makeCreator() {
  egp_SpatialGraph graph = testPersonLandmarks();
  // Three nodes join the group that patchBit selects by default.
  for (int32 i = 2; i < 5; ++i) graph.node(i).groups.setBit(kPatches, true);
  vfr_HighResFeatureVectorCreator creator;
  creator.refGraph.set(graph);
  creator.eyeDistance = 40;
  return creator;
}

class HighResFeatureVectorCreatorTest : public testing::Test {
 protected:
  float process(const vfr_HighResFeatureVectorCreator& creatorA) {
    return creatorA.process(pictureE.image, pictureE.graph, vecE);
  }

  const TestPicture pictureE = drawTestPerson(1, 0);
  ets_FloatVec vecE;
};

TEST_F(HighResFeatureVectorCreatorTest, DescribesABandOfEachPatch) {
  vfr_HighResFeatureVectorCreator creator = makeCreator();
  // The points of half a ring with radii from 2.55 to 7.64. By rows from the centre: 10 + 12 + 15
  // + 13 + 11 + 9 + 7.
  EXPECT_EQ(creator.bandSize(), 77);
  // Otherwise each of the three parts would have length 0.58.
  creator.normalizeVector = false;
  for (const bool warps : {true, false}) {
    creator.warpImage = warps;
    EXPECT_EQ(process(creator), 1);
    ASSERT_EQ(vecE.size(), 3 * 77);
    for (int32 i = 0; i < 3; ++i) {
      EXPECT_NEAR(vecE.part(77, 77 * i).norm(), 1, 1e-5);
    }
  }
}

TEST_F(HighResFeatureVectorCreatorTest, CountsByItsProfile) {
  vfr_HighResFeatureVectorCreator creator = makeCreator();
  // With one range, both profiles become the single number 1, so the similarity is 1 whatever the
  // picture.
  creator.frqProfile.append(3);  // All frequencies in one.
  creator.confFermiFactor = 2;
  EXPECT_NEAR(process(creator), 1 / (1 + std::exp(-2.0)), 1e-6);
  creator.patchBit = 32;  // No group.
  // Without patches the sums stay 0, and so does the similarity.
  EXPECT_EQ(process(creator), 0.5f);
  EXPECT_EQ(vecE.size(), 0);
  creator = makeCreator();
  creator.frqProfile.append(0);
  EXPECT_EQ(process(creator), 0.5f);
}

TEST_F(HighResFeatureVectorCreatorTest, RefusesPatchesWithoutSpectrum) {
  vfr_HighResFeatureVectorCreator creator = makeCreator();
  // 24 is within the range that process checks, so its error has to come from a later step.
  for (const int32 width : {-32, 0, 4, 24, 0x7fffffff}) {
    creator.patchWidth = width;
    EXPECT_NE(errorOf([&] { process(creator); }), "") << width;
  }
}

TEST_F(HighResFeatureVectorCreatorTest, ReadsOldFiles) {
  // Version 1.00 has no entries for warping or the profile, so these keep their defaults.
  const auto creator = readFrom<vfr_HighResFeatureVectorCreator>(
      "vfr_HighResFeatureVectorCreator 1.00\nref graph = NULL\n"
      "eye distance = 90\npatch width = 16\npatch bit = 3\nf min = 0.4\n"
      "f max = 1.4\nnormalize vector = false\nvector map = NULL\n");
  EXPECT_TRUE(creator.warpImage);
  EXPECT_EQ(creator.confFermiFactor, 1);
  EXPECT_EQ(creator.fMax, 1.4f);
  EXPECT_EQ(written(readFrom<vfr_HighResFeatureVectorCreator>(
                written(creator, esm_IO_BINARY), esm_IO_BINARY)),
            written(creator));
}

}  // namespace

FACE_NAMESPACE_END
