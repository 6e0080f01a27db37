#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_TRAINPARAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_TRAINPARAM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// What every learning network is told. Each kind of network needs a class of
// its own, derived from this one.
class enn_LearnParam : public ebs_TmplRecord<enn_LearnParam> {
 public:
  FACE_CLASS_ID(enn_LearnParam)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME | ebs_REC_BLANK};
};

// For perceptrons.
class enn_MlpLearnParam
    : public ebs_TmplRecord<enn_MlpLearnParam, enn_LearnParam> {
 public:
  FACE_CLASS_ID(enn_MlpLearnParam)
  static constexpr ebs_RecordTraits kRecord{
      100, ebs_REC_NAME | ebs_REC_BLANK | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("learn factor =     ", selfA.learnFactor);
    visitA("decay factor =    ", selfA.decayFactor);
    visitA("momentum factor = ", selfA.momentumFactor);
  }

  float learnFactor = 0.01f;
  float decayFactor = 0;     // The part of each weight that a step takes away.
  float momentumFactor = 0;  // The part of the last step that is added again.
};

// How long a training runs. Nothing in this library reads it.
class enn_TrainParam : public ebs_TmplRecord<enn_TrainParam> {
 public:
  FACE_CLASS_ID(enn_TrainParam)
  static constexpr ebs_RecordTraits kRecord{101,
                                            ebs_REC_NAME | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("no improve epochs = ", selfA.noImproveEpochs);
    visitA("max epochs =        ", selfA.maxEpochs);
    visitA("min error =         ", selfA.minError);
    visitA("test fraction =     ", selfA.testFraction, 101);
    visitA("shuffle =           ", selfA.shuffle, 101);
  }

  int32 noImproveEpochs = 50;
  int32 maxEpochs = 100;
  float minError = 0;
  float testFraction = 0.25f;
  bool shuffle = true;
};

// Which activities a training asks for at which places of a picture. Nothing in
// this library reads it.
class enn_ActivityScheme : public ebs_TmplRecord<enn_ActivityScheme> {
 public:
  FACE_CLASS_ID(enn_ActivityScheme)
  static constexpr ebs_RecordTraits kRecord{100,
                                            ebs_REC_NAME | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("pos distance =    ", selfA.posDistance);
    visitA("neg distance =    ", selfA.negDistance);
    visitA("pattern type =    ", selfA.patternType);
    visitA("positions =        ", selfA.positions);
    visitA("border distance = ", selfA.borderDistance);
  }

  float posDistance = 0;
  float negDistance = 0;
  int32 patternType = 0;
  int32 positions = 0;
  float borderDistance = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_TRAINPARAM_H_
