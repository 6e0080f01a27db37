/*
 * Checks for each test creator that pictures of one person are more alike than pictures of
 * different persons. All vectors are made first, then every pair is compared once, and the least
 * alike pair of one person must beat the most alike pair of two persons by a margin.
 */
#include <algorithm>
#include <string>

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_creators.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

class FeatureVectorPersonsTest : public testing::TestWithParam<TestCreator> {};

TEST_P(FeatureVectorPersonsTest, TellsPersonsApart) {
  const ebs_ObjectRef creator = readTestCreator(GetParam());
  constexpr int32 kPictures = 12;  // Two of each person.
  ets_FloatVec vecs[kPictures];
  for (uint32 i = 0; i < kPictures; ++i) {
    // Pictures 4 and 5, for example, are both of person 2, in variants 0 and 1.
    const TestPicture picture = drawTestPerson(i / 2, i % 2);
    creator.object<vcv_FeatureVectorCreator>().process(picture.image,
                                                       picture.graph, vecs[i]);
    // At length 1, the dot product below is the cosine of the angle between two vectors.
    vecs[i].normalize();
  }
  // These start at the opposite ends of the cosine range, so that real pairs replace them.
  float leastSame = 1, mostOther = -1;
  for (int32 i = 0; i < kPictures; ++i) {
    for (int32 j = 0; j < i; ++j) {
      const float sim = vecs[i].dotPrd(vecs[j]);
      if (i / 2 == j / 2) {
        leastSame = std::min(leastSame, sim);
      } else {
        mostOther = std::max(mostOther, sim);
      }
    }
  }
  EXPECT_GT(leastSame, mostOther + 0.05f);
}

INSTANTIATE_TEST_SUITE_P(FaceRec, FeatureVectorPersonsTest,
                         testing::ValuesIn(kTestCreators),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

}  // namespace

FACE_NAMESPACE_END
