#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/MultiClassifier.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/MclRegSclMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_classifier.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;

ets_FloatVec vec(std::initializer_list<float> elementsA) {
  ets_FloatVec vec;
  for (const float element : elementsA) vec.append(element);
  return vec;
}

vlf_MclRegSclMap regression() {
  vlf_MclRegSclMap map;
  map.order = 2;
  map.vec = vec({1, 0.5f});
  map.maxOut = 10;
  return map;
}

TEST(MclRegSclMapTest, AddsPolynomials) {
  vlf_MclRegSclMap map = regression();
  EXPECT_EQ(map.map(vec({2})), 4);
  map.maxOut = 3;
  EXPECT_EQ(map.map(vec({2})), 3);
  map.maxOut = 1e9f;
  map.mapOffs = -4;
  map.useExp = true;
  map.fixOffs = 0.25f;
  EXPECT_EQ(map.map(vec({2})), 0.75f);
  EXPECT_THAT(errorOf([&] {
                map.map(vec({2, 3}));
              }),
              EndsWith("refVecA has incorrect size"));
  EXPECT_EQ(written(readFrom<vlf_MclRegSclMap>(written(map))), written(map));
}

// The mark, and the mark turned by 90 degrees.
vlf_MultiClassifier classifier() {
  vlf_MultiClassifier classifier;
  classifier.patchSize = {16, 16};
  classifier.patchTrafo.set(CutTrafo());
  vlf_CompactQuadFeature turned = markFeature();
  turned.roll(90);
  ebs_ObjectArr features;
  features.append().set(turned);
  features.append().set(markFeature());
  classifier.featureArr.set(features);
  classifier.confFactor = 1.0f / 32;
  classifier.tagList.append(ebs_String("turned"));
  classifier.tagList.append(ebs_String("upright"));
  return classifier;
}

TEST(MultiClassifierTest, NamesTheWinner) {
  vlf_MultiClassifier marks = classifier();
  ebs_FloatArr scores;
  int32 winner = -1;
  float score = -9;
  const float sure =
      marks.process(markImage(0), egp_SpatialGraph(), scores, &winner, &score);
  EXPECT_STREQ(marks.classTag(winner), "upright");
  EXPECT_NEAR(sure, std::tanh(1), 1e-6);
  EXPECT_EQ(scores[0], 0);
  EXPECT_EQ(score, -9);  // Only a map tells it.

  vlf_MclRegSclMap map;
  map.order = 1;
  map.vec = vec({0, 2});
  map.maxOut = 10;
  marks.classValMap.set(map);
  marks.confMap.set(map);
  EXPECT_EQ(
      marks.process(markImage(0), egp_SpatialGraph(), scores, nullptr, nullptr),
      sure);
  EXPECT_NEAR(
      marks.process(markImage(0), egp_SpatialGraph(), scores, nullptr, &score),
      2 * sure, 1e-6);
  EXPECT_NEAR(score, 2 * sure, 1e-6);
}

TEST(MultiClassifierTest, NeedsANameForEachScore) {
  vlf_MultiClassifier marks = classifier();
  EXPECT_THAT(errorOf([&] { marks.classTag(2); }), EndsWith("no class 2"));
  marks.tagList.append(ebs_String("none"));
  ebs_FloatArr scores;
  EXPECT_THAT(errorOf([&] {
                marks.process(markImage(0), egp_SpatialGraph(), scores, nullptr,
                              nullptr);
              }),
              EndsWith("number of tags mismatch"));
}

TEST(MultiClassifierTest, IsReadAsItWasWritten) {
  vlf_MultiClassifier marks = classifier();
  marks.patchTrafo = ebs_ObjectRef();
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy =
        readFrom<vlf_MultiClassifier>(written(marks, ioType), ioType);
    EXPECT_EQ(written(copy), written(marks));
  }
}

}  // namespace

FACE_NAMESPACE_END
