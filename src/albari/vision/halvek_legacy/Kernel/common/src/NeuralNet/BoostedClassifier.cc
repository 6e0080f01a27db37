/*
 * Trains a weighted vote of nets with AdaBoost and evaluates it. Each round trains a net from the
 * seed, turns its weighted error into the weight of its vote, and shifts the sample weights
 * towards what it got wrong. The finished vote is judged by the same code as a single net, through
 * activity. Training works on a local result that replaces the object only at the end, so an
 * exception leaves the old state.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/BoostedClassifier.h"

#include <algorithm>
#include <cmath>
#include <vector>

FACE_NAMESPACE_BEGIN

namespace {

// A classifier that is always right, or always wrong, would outweigh all others
// without end.
constexpr double kMinError = 1e-6;

// To a sum of 1, unless it is 0.
void normalize(ebs_FloatArr& arrA) {
  double sum = 0;
  for (const float element : arrA) sum += element;
  if (sum != 0) arrA *= 1 / static_cast<float>(sum);
}

// For each sample, whether the net puts it into the wrong class.
std::vector<bool> mistakes(const enn_Net& netA, const ebs_Object& inObjA,
                           const ebs_FloatArr& refActivityArrA) {
  std::vector<bool> wrong(refActivityArrA.size());
  for (int32 i = 0; i < refActivityArrA.size(); ++i) {
    // Both sides are cut at 0.5, and exactly 0.5 means the second class.
    const bool isFirst = netA.activity(enn_getElement(inObjA, i)) > 0.5f;
    wrong[i] = isFirst != (refActivityArrA[i] > 0.5f);
  }
  return wrong;
}

float weightedError(const std::vector<bool>& wrongA,
                    const ebs_FloatArr& weightArrA) {
  float error = 0;
  for (int32 i = 0; i < weightArrA.size(); ++i) {
    if (wrongA[i]) error += weightArrA[i];
  }
  return error;
}

}  // namespace

esm_OutStream& enn_AdaBoostParam::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  writeOwn(outA);
  return outA;
}

esm_InStream& enn_AdaBoostParam::read(esm_InStream& inA) {
  // Has to take the same parts in the same order as write.
  ebs_Object::read(inA);
  readOwn(inA);
  return inA;
}

esm_InStream& enn_BoostedClassifier::read(esm_InStream& inA) {
  // Moves the stream on first; the reset after it drops whatever was learnt before.
  ebs_TmplRecord::read(inA);
  *this = enn_BoostedClassifier();
  return inA;
}

int32 enn_BoostedClassifier::inNodes() const {
  if (classifierArrE.size() == 0) return 0;
  return classifierArrE.elementAs<enn_Net>(0).inNodes();
}

float enn_BoostedClassifier::activity(const ebs_Object& inObjA) const {
  float sum = 0;
  for (int32 i = 0; i < classifierArrE.size(); ++i) {
    const auto& net = classifierArrE.elementAs<enn_Net>(i);
    // A net votes with its whole weight or not at all. With weights of 0.5, 0.3 and 0.2, votes of
    // the first and third give 0.7.
    if (net.activity(inObjA) > 0.5f) sum += weightArrE[i];
  }
  return sum;
}

float enn_BoostedClassifier::batchLearn(const ebs_Object& inObjA,
                                        const ebs_FloatArr& refActivityArrA,
                                        const enn_LearnParam& learnParamA) {
  const int32 size = refActivityArrA.size();
  const int32 firsts = refActivityArrA.countGreater(0.5f);
  ebs_FloatArr weightArr;
  for (const float reference : refActivityArrA) {
    // Each class present sums to one half: of 6 samples, 2 firsts get 0.25 each and the other 4
    // get 0.125. The divisor counts the sample itself, so it is never 0.
    const int32 likeIt = reference > 0.5f ? firsts : size - firsts;
    weightArr.append(static_cast<float>(0.5 / likeIt));
  }
  return batchLearn(inObjA, refActivityArrA, weightArr, learnParamA);
}

float enn_BoostedClassifier::batchLearn(const ebs_Object& inObjA,
                                        const ebs_FloatArr& refActivityArrA,
                                        const ebs_FloatArr& weightArrA,
                                        const enn_LearnParam& learnParamA) {
  const auto& param = ebs_convert<enn_AdaBoostParam>(learnParamA);
  if (refActivityArrA.size() != weightArrA.size()) {
    throw ert_Error(
        "float enn_BoostedClassifier::batchLearn( ... ): '%i' references have "
        "'%i' weights",
        refActivityArrA.size(), weightArrA.size());
  }
  enn_BoostedClassifier result;
  ebs_FloatArr& sampleWeightArr = result.sampleWeightArrE;
  sampleWeightArr = weightArrA;
  // An error above 1 would have no vote.
  if (sampleWeightArr.sum() > 1) normalize(sampleWeightArr);
  for (int32 round = 0; round < param.maxClassifiers; ++round) {
    // Each round starts from the seed again, not from the net of the round before.
    ebs_ObjectRef classifier = param.seedNetwork;
    auto& net = classifier.object<enn_Net>();
    net.batchLearn(inObjA, refActivityArrA, sampleWeightArr,
                   param.seedLearnParam.object<enn_LearnParam>());
    const std::vector<bool> wrong = mistakes(net, inObjA, refActivityArrA);
    const double error = std::clamp<double>(
        weightedError(wrong, sampleWeightArr), kMinError, 1 - kMinError);
    // Positive below an error of one half, 0 at it and negative above. An error of 0.25 gives
    // 0.55, and the clamping keeps the weight within about 6.9 of 0.
    const float weight =
        static_cast<float>(0.5 * std::log((1 - error) / error));
    // The net that falls short is not stored, and the sample weights stay as they were.
    if (param.minWeight > weight) break;

    // The net must not be used after this, as its reference has been moved from.
    result.classifierArrE.append() = std::move(classifier);
    result.weightArrE.append(weight);
    for (int32 i = 0; i < sampleWeightArr.size(); ++i) {
      // After normalizing, the wrong samples together weigh as much as the right ones, unless the
      // error was clamped. At an error of 0.25 the factors are 1.73 and 0.58, which turn 0.25 and
      // 0.75 into 0.43 each.
      sampleWeightArr[i] *= std::exp(wrong[i] ? weight : -weight);
    }
    normalize(sampleWeightArr);
  }
  normalize(result.weightArrE);
  // First, because the weights may be those that the last training left here.
  const float error =
      weightedError(mistakes(result, inObjA, refActivityArrA), weightArrA);
  *this = result;
  // Counted with the weights as given, so it can exceed 1 if their sum does.
  return error;
}

FACE_NAMESPACE_END
