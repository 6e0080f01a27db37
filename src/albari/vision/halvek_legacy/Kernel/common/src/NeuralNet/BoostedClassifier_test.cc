/*
 * Trains votes of single neurons on nine points of a line and checks the error, the votes and the
 * weights left behind. Most tests share the same points and the parameter from boostParam, and
 * change only the rounds, the weights, the classes or the seed. Two use a very steep seed to reach
 * the limits of the error. The last test covers how the parameter is stored.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/BoostedClassifier.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Points on a line, of which the middle ones are the first class: no single
// neuron finds the two borders.
ets_FloatVecArr samples() {
  ets_FloatVecArr arr;
  for (const float x : {-4, -3, -2, -1, 0, 1, 2, 3, 4}) {
    arr.append(floatVec({x}));
  }
  return arr;
}

// Matches samples() by index, so -1, 0 and 1 are the first class. Both lists must keep the same
// length.
ebs_FloatArr references() { return floatVec({0, 0, 0, 1, 1, 1, 0, 0, 0}); }

// minWeight stays 0, so training may end before the given number of rounds, once a classifier is
// wrong for more than half of the weight.
enn_AdaBoostParam boostParam(int32 maxClassifiersA) {
  enn_MlpNode seed;
  seed.size(1);
  seed.init(2);
  enn_MlpLearnParam learnParam;
  learnParam.learnFactor = 3;
  enn_AdaBoostParam param;
  param.maxClassifiers = maxClassifiersA;
  param.seedNetwork.set(seed);
  param.seedLearnParam.set(learnParam);
  return param;
}

TEST(BoostedClassifierTest, VotesBetterThanOneOfItsClassifiers) {
  enn_BoostedClassifier one;
  // Points of the first class weigh 1/6 each and the others 1/12. The best single border leaves
  // three of the others wrong, which is 3/12 = 0.25.
  EXPECT_GT(one.batchLearn(samples(), references(), boostParam(1)), 0.25f);
  enn_BoostedClassifier many;
  // Can be compared exactly, as without mistakes nothing is added to the error.
  EXPECT_EQ(many.batchLearn(samples(), references(), boostParam(30)), 0);
  EXPECT_EQ(many.inNodes(), 1);
  EXPECT_NEAR(many.classifierWeights().sum(), 1, 1e-5);
  EXPECT_NEAR(many.sampleWeights().sum(), 1, 1e-5);

  // A copy can do the same. Files hold nothing of it.
  const ebs_ObjectPtr copy = many.clone();
  for (const ets_FloatVec& sample : samples()) {
    EXPECT_EQ(ebs_cast<enn_Net>(*copy)->activity(sample),
              many.activity(sample));
  }
  // Reading into the trained object itself shows that its old classifiers go, too.
  readFrom(written(many), many);
  EXPECT_EQ(many.inNodes(), 0);
}

TEST(BoostedClassifierTest, GoesOnWithTheWeightsThatItLeft) {
  enn_BoostedClassifier classifier;
  classifier.batchLearn(samples(), references(), boostParam(1));
  enn_BoostedClassifier copy = classifier;
  // A copy, as sampleWeights() returns a reference to the field that training replaces. The first
  // call below passes that very field, and has to give the same error as the second.
  const ebs_FloatArr weights = classifier.sampleWeights();
  EXPECT_EQ(classifier.batchLearn(samples(), references(),
                                  classifier.sampleWeights(), boostParam(2)),
            copy.batchLearn(samples(), references(), weights, boostParam(2)));
}

// Only their ratios tell how much each sample matters.
TEST(BoostedClassifierTest, TakesWeightsOfAnySum) {
  enn_BoostedClassifier classifier;
  // The sum is 12, so normalizing gives 1/12 and 1/6, the weights that balanced classes would get.
  EXPECT_EQ(classifier.batchLearn(samples(), references(),
                                  floatVec({1, 1, 1, 2, 2, 2, 1, 1, 1}),
                                  boostParam(30)),
            0);
  EXPECT_EQ(classifier.inNodes(), 1);
}

TEST(BoostedClassifierTest, EndsWithAFiniteVoteOfWhatIsAlwaysRight) {
  enn_BoostedClassifier classifier;
  const ebs_FloatArr isRight = floatVec({0, 0, 0, 0, 1, 1, 1, 1, 1});
  enn_AdaBoostParam param = boostParam(3);
  // The seed is a steep step between -1 and 0, just where these classes part.
  param.seedNetwork.object<enn_MlpNode>().weightArr[0] = 100;
  param.seedNetwork.object<enn_MlpNode>().threshold = -10;
  EXPECT_EQ(classifier.batchLearn(samples(), isRight, param), 0);
  // Without mistakes the error is clamped to 1e-6, so each vote weighs about 6.9 and none ends the
  // training. Normalizing makes them a third each.
  EXPECT_EQ(classifier.classifiers().size(), 3);
  EXPECT_NEAR(classifier.activity(floatVec({1})), 1, 1e-6);
}

TEST(BoostedClassifierTest, NormalizesNegativeVotes) {
  enn_BoostedClassifier classifier;
  const ebs_FloatArr isWrong = floatVec({1, 1, 1, 1, 0, 0, 0, 0, 0});
  enn_AdaBoostParam param = boostParam(1);
  // With the default of 0, the negative vote would end the training before it is stored.
  param.minWeight = -100;
  // Keeps the seed as it is, wrong for each sample.
  param.seedLearnParam.object<enn_MlpLearnParam>().learnFactor = 0;
  param.seedNetwork.object<enn_MlpNode>().weightArr[0] = 100;
  param.seedNetwork.object<enn_MlpNode>().threshold = -10;
  classifier.batchLearn(samples(), isWrong, param);
  EXPECT_EQ(classifier.classifierWeights().size(), 1);
  // The clamped error gives a vote of about -6.9, and dividing by the sum, which is the same
  // number, makes it 1.
  EXPECT_FLOAT_EQ(classifier.classifierWeights().sum(), 1);
}

// Without a round the vote is 0 for any input, so everything falls to the second class and the
// three firsts are wrong, at 1/6 each.
TEST(BoostedClassifierTest, KnowsNothingWithoutClassifiers) {
  enn_BoostedClassifier classifier;
  // Each class weighs one half.
  EXPECT_EQ(classifier.batchLearn(samples(), references(), boostParam(0)),
            0.5f);
  EXPECT_EQ(classifier.activity(floatVec({0})), 0);
}

TEST(BoostedClassifierTest, KeepsItsClassifiersIfATrainingFails) {
  enn_BoostedClassifier classifier;
  classifier.batchLearn(samples(), references(), boostParam(2));
  // The wrong parameter class already fails at the conversion, before any training.
  EXPECT_THAT(errorOf([&] {
                classifier.batchLearn(samples(), references(),
                                      enn_MlpLearnParam());
              }),
              testing::HasSubstr("cannot convert class 'enn_MlpLearnParam&' "
                                 "into 'enn_AdaBoostParam&'"));
  enn_AdaBoostParam param = boostParam(2);
  // An empty seed is noticed only within the first round, when the new result has been begun.
  param.seedNetwork = ebs_ObjectRef();
  EXPECT_NE(
      errorOf([&] { classifier.batchLearn(samples(), references(), param); }),
      "");
  // The input count comes from the first classifier, so 1 shows that the earlier ones are still
  // there.
  EXPECT_EQ(classifier.inNodes(), 1);
}

TEST(AdaBoostParamTest, IsStoredWithItsReferences) {
  const enn_AdaBoostParam param = boostParam(4);
  EXPECT_THAT(
      written(param),
      testing::StartsWith("enn_AdaBoostParam enn_AdaBoostParam version = 1.00\n"
                          "max classifiers =  4\n"
                          "min weight =       0\n"
                          "seed network =     ebs_ObjectRef to enn_MlpNode "
                          "1.01\n"));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    enn_AdaBoostParam other;
    readFrom(written(param, ioType), other, ioType);
    // Comparing the text of both needs no comparison of the objects, and covers the referenced
    // seed and its learning parameter.
    EXPECT_EQ(written(other), written(param));
  }
}

}  // namespace

FACE_NAMESPACE_END
