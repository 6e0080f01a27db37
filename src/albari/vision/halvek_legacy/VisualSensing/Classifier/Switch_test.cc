/*
 * Tests how switches and combined classifiers decide, how they are stored and which classes the
 * library creates. Small test classes give answers known in advance: CountSwitch returns the
 * number of landmarks and Judge a fixed score. The tests of vcl_BinSwitch put one of them into
 * processor and compare its answer with decision.
 */
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifierModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinSwitch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiBinClassifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;

// Chooses the way with the number of landmarks.
class CountSwitch : public TestObject<CountSwitch, vcl_Switch> {
 public:
  int32 process(const egp_SpatialGraph& graphA) const override {
    return graphA.nodeCount();
  }
  using vcl_Switch::process;
};

class Judge : public TestObject<Judge, vcl_BinClassifier> {
 public:
  explicit Judge(float scoreA) : scoreE(scoreA) {}
  const char* classTag() const override { return ""; }
  float process(const eim_Image&, const egp_SpatialGraph&) const override {
    return scoreE;
  }

 private:
  const float scoreE;
};

egp_SpatialGraph faceWith(int32 nodeCountA) {
  egp_SpatialGraph face;
  for (int32 i = 0; i < nodeCountA; ++i) face.addNode();
  return face;
}

TEST(BinSwitchTest, LooksForOneWayOfAnotherSwitch) {
  vcl_BinSwitch decider;
  decider.processor.set(CountSwitch());
  EXPECT_EQ(decider.numberOfCases(), 2);
  // The decision is rounded to the nearest number, halves to the even one: 0.5 looks for way 0,
  // 1.5 for way 2 and -0.4 for way 0.
  for (const auto& [decision, way] :
       {std::pair(0.5f, 0), {1.5f, 2}, {-0.4f, 0}, {1.0f, 1}}) {
    decider.decision = decision;
    for (int32 i = 0; i < 4; ++i) {
      // At 1.5 the faces with 0, 1 and 3 landmarks give 0, and the one with 2 gives 1.
      EXPECT_EQ(decider.process(faceWith(i)), i == way) << decision;
      EXPECT_EQ(decider.process(eim_ByteImage(), faceWith(i)), i == way);
    }
  }
}

TEST(BinSwitchTest, ComparesTheScoreOfAClassifier) {
  constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
  vcl_BinSwitch decider;
  decider.decision = 0.5f;
  // A score equal to the decision counts as yes. NaN isn't greater than or equal to any number, so
  // it gives 0.
  for (const auto& [score, answer] :
       {std::pair(0.5f, 1), {0.75f, 1}, {0.25f, 0}, {kNaN, 0}}) {
    decider.processor.set(Judge(score));
    EXPECT_EQ(decider.process(eim_ByteImage(), faceWith(0)), answer) << score;
  }
}

TEST(BinSwitchTest, NeedsSomethingThatDecides) {
  vcl_BinSwitch decider;
  // Takes decider by reference, so the same call can be tried again after processor has changed.
  const auto errorOfFace = [&] {
    return errorOf([&] { decider.process(faceWith(0)); });
  };
  const auto errorOfImage = [&] {
    return errorOf([&] { decider.process(eim_ByteImage(), faceWith(0)); });
  };
  EXPECT_THAT(errorOfFace(), EndsWith("const:\nprocessor is missing"));
  EXPECT_THAT(errorOfImage(), EndsWith("const:\nprocessor is missing"));
  // A classifier needs the image, so it can't decide in the call without one.
  decider.processor.set(Judge(1));
  EXPECT_THAT(errorOfFace(),
              EndsWith("unhandled processor 'vcl_BinClassifier'"));
  // An image is neither a switch nor a classifier, so it is refused in the call with an image too.
  decider.processor.set(eim_ByteImage());
  EXPECT_THAT(errorOfImage(), EndsWith("unhandled processor 'eim_ByteImage'"));
}

TEST(BinSwitchTest, IsStored) {
  vcl_BinSwitch decider;
  decider.decision = 1.5f;
  EXPECT_EQ(written(decider),
            "vcl_BinSwitch 1.00\n"
            "processor = ebs_ObjectRef to NULL \n"
            "decision =  1.5\n");
  EXPECT_EQ(readFrom<vcl_BinSwitch>(written(decider)).decision, 1.5f);
}

TEST(MultiBinClassifierTest, MakesOneScoreOfSeveral) {
  vcl_MultiBinClassifier classifier;
  const eim_ByteImage image;
  // Raises because scalarMap isn't set yet.
  EXPECT_NE(errorOf([&] { classifier.process(image, faceWith(0)); }), "");
  classifier.scalarMap.set(SumMap());
  EXPECT_EQ(classifier.process(image, faceWith(0)), 0);
  classifier.classifierArr.append().set(Judge(0.25f));
  classifier.classifierArr.append().set(Judge(0.5f));
  // These fractions are exact in binary, so the sum of 0.25 and 0.5 can be compared without a
  // tolerance.
  EXPECT_EQ(classifier.process(image, faceWith(0)), 0.75f);
  classifier.classifierArr.append().set(image);
  EXPECT_NE(errorOf([&] { classifier.process(image, faceWith(0)); }), "");
}

TEST(MultiBinClassifierTest, TakesClassifiersOutOfModules) {
  vcl_MultiBinClassifier inner;
  inner.tag = "smile";
  vcl_BinClassifierModule module;
  module.classifier.set(inner);
  vcl_MultiBinClassifier outer;
  // This element is a module around inner, the next one inner itself. After reading, both have to
  // answer as classifiers with the tag of inner.
  outer.classifierArr.append().set(module);
  outer.classifierArr.append().set(inner);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read =
        readFrom<vcl_MultiBinClassifier>(written(outer, ioType), ioType);
    ASSERT_EQ(read.classifierArr.size(), 2);
    for (int32 i = 0; i < 2; ++i) {
      EXPECT_STREQ(
          read.classifierArr.elementAs<vcl_BinClassifier>(i).classTag(),
          "smile");
    }
  }
}

TEST(ClassifierLibraryTest, CreatesWhatFilesMayHold) {
  // A class added to vcl_create has to be added here too, if its id is in this range.
  EXPECT_EQ(createdClasses(&vcl_create, 0x42A000, 0x42A008),
            "vcl_BinClassifierModule vcl_MultiClassifierModule vcl_BinSwitch "
            "vcl_ScorerModule vcl_MultiBinClassifier ");
  // In decimal 0x42AFFF is 4370431, the number in the message.
  EXPECT_THAT(errorOf([] { vcl_create(0x42AFFF); }),
              EndsWith("type number '4370431' class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
