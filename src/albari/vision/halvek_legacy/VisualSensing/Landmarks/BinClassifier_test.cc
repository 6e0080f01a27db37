/*
 * Checks how the classifiers score an image, using a drawn mark that one feature knows.
 * markClassifier() builds the usual fixture, and the tests then exchange one part at a time, so
 * what an earlier step of a test has set still holds in the later ones. Failures are compared by
 * the end of the message from errorOf(). The last test reads text of version 1.00 and looks at the
 * operator that comes out of it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/BinClassifier.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Switch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_classifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LogitSclOp.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

vlf_BinClassifier markClassifier() {
  vlf_BinClassifier classifier;
  classifier.tag = "mark";
  classifier.patchSize = {16, 16};
  classifier.patchTrafo.set(CutTrafo());
  classifier.feature.set(markFeature());
  return classifier;
}

TEST(BinClassifierTest, AveragesOverShiftedWindows) {
  vlf_BinClassifier classifier = markClassifier();
  const egp_SpatialGraph face;
  EXPECT_STREQ(classifier.classTag(), "mark");
  EXPECT_EQ(classifier.process(markImage(0), face), 64);
  // A border of 1 shifts the window by -1, 0 and 1 in x and in y, which makes 3 x 3 = 9 windows.
  // The middle one alone scores, so the average is 64 / 9, about 7.11.
  classifier.border = 1;
  // The windows beside it are rejected, and have no confidence.
  EXPECT_NEAR(classifier.process(markImage(1), face), 64.0 / 9, 1e-5);
  // With an operator the result is its output, here halfway between 2 and 4, and no longer the
  // plain average.
  classifier.confOperator.set(vop_LogitSclOp(0, 0, 2, 4));
  EXPECT_EQ(classifier.process(markImage(1), face), 3);
}

// Gives the same choice for every graph. The using declaration keeps the other process() overloads
// of the base, which the override would hide.
class SecondSwitch : public TestObject<SecondSwitch, vcl_Switch> {
 public:
  explicit SecondSwitch(int32 caseA) : caseE(caseA) {}
  int32 process(const egp_SpatialGraph&) const override { return caseE; }
  using vcl_Switch::process;

 private:
  const int32 caseE;
};

TEST(BinClassifierTest, LetsASwitchChooseTheFeature) {
  vlf_BinClassifier classifier = markClassifier();
  vlf_CompactQuadFeature turned = markFeature();
  turned.roll(90);
  ebs_ObjectArr features;
  // The choice is an index into this array: 0 takes the turned feature, which scores 0 on the
  // upright mark, and 1 takes the matching one.
  features.append().set(turned);
  features.append().set(markFeature());
  classifier.feature.set(features);
  for (const auto& [choice, score] : {std::pair(0, 0), std::pair(1, 64)}) {
    classifier.featureSwitch.set(SecondSwitch(choice));
    EXPECT_EQ(classifier.process(markImage(0), egp_SpatialGraph()), score);
  }
  for (const int32 choice : {-1, 2}) {
    classifier.featureSwitch.set(SecondSwitch(choice));
    EXPECT_THAT(
        errorOf([&] { classifier.process(markImage(0), egp_SpatialGraph()); }),
        EndsWith("out of range"));
  }
}

TEST(BinClassifierTest, NeedsATransformThatFits) {
  vlf_BinClassifier classifier = markClassifier();
  const egp_SpatialGraph face;
  EXPECT_THAT(errorOf([&] { classifier.process(eim_FloatImage(), face); }),
              EndsWith("imageA must be eim_ByteImage"));
  // Twice the largest border does not fit into int32, so the size check must also hold where
  // adding the border on both sides would overflow.
  for (const int32 border : {-1, 1 << 13, 0x7fffffff}) {
    classifier.border = border;
    EXPECT_THAT(errorOf([&] { classifier.process(markImage(0), face); }),
                EndsWith("invalid patch size"))
        << border;
  }
  // The border is still the last invalid one, so this also shows that a missing transform is
  // reported before the size.
  classifier.patchTrafo = ebs_ObjectRef();
  EXPECT_THAT(errorOf([&] { classifier.process(markImage(0), face); }),
              EndsWith("patch trafo missing"));
}

TEST(BinClassifierTest, TellsWhichPartIsWrong) {
  vlf_BinClassifier classifier = markClassifier();
  const auto error = [&classifier] {
    return errorOf(
        [&] { classifier.process(markImage(0), egp_SpatialGraph()); });
  };
  classifier.featureSwitch.set(CutTrafo());
  EXPECT_THAT(error(), EndsWith("invalid switch vde_ImageTrafo"));
  classifier.featureSwitch.set(SecondSwitch(0));
  EXPECT_THAT(error(), EndsWith("required when switchE is defined)"));
  classifier.featureSwitch = ebs_ObjectRef();
  classifier.feature.set(CutTrafo());
  EXPECT_THAT(error(), EndsWith("invalid feature"));
  classifier.feature = ebs_ObjectRef();
  EXPECT_THAT(error(), EndsWith("feature missing"));
}

TEST(BinSymClassifierTest, TakesOneFeatureFromTheOther) {
  vlf_BinSymClassifier classifier;
  classifier.patchSize = {16, 16};
  classifier.patchTrafo.set(CutTrafo());
  vlf_CompactQuadFeature turned = markFeature();
  turned.roll(90);
  classifier.posFeature.set(turned);
  EXPECT_THAT(
      errorOf([&] { classifier.process(markImage(0), egp_SpatialGraph()); }),
      EndsWith("negative feature missing"));
  // The mark scores 0 with the turned feature and 64 with the negative one, and 0 - 64 = -64.
  classifier.negFeature.set(markFeature());
  EXPECT_EQ(classifier.process(markImage(0), egp_SpatialGraph()), -64);
  classifier.posFeature.set(markFeature());
  EXPECT_EQ(classifier.process(markImage(0), egp_SpatialGraph()), 0);
}

// Reads a classifier from old text and returns what its operator makes of 0. The labels in
// featureA must be those of the Classifier.
template <typename Classifier>
float oldScoreOfZero(const std::string& featureA) {
  const auto classifier = readFrom<Classifier>(
      std::string(Classifier::staticClassId().name) +
      " 1.00 tag = \"smile\" patch size = ( 16, 16 ) border = 0 ref graph = " +
      written(ebs_ObjectRef(egp_SpatialGraph())) + " ref distance = 12 " +
      featureA + " stage base = 0.5 conf factor = 2 conf offset = 1");
  EXPECT_THAT(written(classifier.patchTrafo), HasSubstr("value = 12"));
  EXPECT_EQ(written(readFrom<Classifier>(written(classifier))),
            written(classifier));
  return classifier.confOperator.template object<ets_ScalarOperator>().map(0);
}

// Their old offsets differ.
TEST(BinClassifierTest, ReadsOldData) {
  const std::string none = written(ebs_ObjectRef());
  // 0.5 is the logistic function 1 / (1 + exp(-x)) at 0, and 0.731059 is the same function at 1.
  EXPECT_EQ(oldScoreOfZero<vlf_BinClassifier>("feature = " + none), 0.5f);
  EXPECT_NEAR(oldScoreOfZero<vlf_BinSymClassifier>("pos feature = " + none +
                                                   " neg feature = " + none),
              0.731059, 1e-5);
}

}  // namespace

FACE_NAMESPACE_END
