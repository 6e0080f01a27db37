#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_BOOSTEDCLASSIFIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_BOOSTEDCLASSIFIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Net.h"

FACE_NAMESPACE_BEGIN

// How an enn_BoostedClassifier learns.
class enn_AdaBoostParam
    : public ebs_TmplRecord<enn_AdaBoostParam, enn_LearnParam> {
 public:
  FACE_CLASS_ID(enn_AdaBoostParam)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("max classifiers =  ", selfA.maxClassifiers);
    visitA("min weight =       ", selfA.minWeight);
    visitA("seed network =     ", selfA.seedNetwork);
    visitA("seed learn param = ", selfA.seedLearnParam);
  }

  // Without what its C++ base would add.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  int32 maxClassifiers = 0;
  float minWeight = 0;           // Training ends below it.
  ebs_ObjectRef seedNetwork;     // An enn_Net, which each classifier starts as.
  ebs_ObjectRef seedLearnParam;  // An enn_LearnParam, for the classifiers.
};

// Tells two classes apart by the vote of many weak classifiers, each trained
// for what those before it got wrong (AdaBoost):
//
//   enn_AdaBoostParam param;
//   param.maxClassifiers = 20;
//   param.seedNetwork.set(net);
//   param.seedLearnParam.set(enn_MlpLearnParam());
//   classifier.batchLearn(features, isFaceArr, param);
//   if (classifier.activity(feature) > 0.5f) ...
//
// Files do not hold what it learnt.
class enn_BoostedClassifier
    : public ebs_TmplRecord<enn_BoostedClassifier, enn_Net> {
 public:
  FACE_CLASS_ID(enn_BoostedClassifier)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};

  esm_InStream& read(esm_InStream& inA) override;

  int32 inNodes() const override;
  int32 outNodes() const override { return 1; }
  float activity(const ebs_Object& inObjA) const override;

  // The parameter is an enn_AdaBoostParam. References above 0.5 mark the first
  // class. Without weights both classes count the same. If one raises, the old
  // classifiers stay.
  float batchLearn(const ebs_Object& inObjA,
                   const ebs_FloatArr& refActivityArrA,
                   const enn_LearnParam& learnParamA) override;
  float batchLearn(const ebs_Object& inObjA,
                   const ebs_FloatArr& refActivityArrA,
                   const ebs_FloatArr& weightArrA,
                   const enn_LearnParam& learnParamA) override;
  using enn_Net::batchLearn;

  const ebs_ObjectArr& classifiers() const { return classifierArrE; }
  const ebs_FloatArr& classifierWeights() const { return weightArrE; }
  // Of the inputs, as the last training left them.
  const ebs_FloatArr& sampleWeights() const { return sampleWeightArrE; }

 private:
  ebs_ObjectArr classifierArrE;
  ebs_FloatArr weightArrE;
  ebs_FloatArr sampleWeightArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_BOOSTEDCLASSIFIER_H_
