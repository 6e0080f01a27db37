#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_NET_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_NET_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArrArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Graphics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/TrainParam.h"

FACE_NAMESPACE_BEGIN

// A network that turns an array of floats into another one, and learns to:
//
//   net.learn(features, 1, enn_MlpLearnParam());
//   if (net.activity(features) > 0.5f) ...
//
// What a network cannot do raises. Networks keep their last results, so one
// serves one thread at a time, even where an operation is const.
class enn_Net : public ebs_Object {
 public:
  FACE_CLASS_ID(enn_Net)

  // Takes any network, and nothing from it.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  virtual int32 inNodes() const = 0;
  virtual int32 outNodes() const = 0;

  // For inspection. The first one chooses the size itself.
  virtual void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const;
  virtual void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                     int32 widthA, int32 heightA) const;

  // The outputs, which the next call overwrites.
  virtual const ebs_FloatArr& recall(const ebs_Object& inObjA) const;
  // The first one alone.
  virtual float activity(const ebs_Object& inObjA) const;

  // One step towards the outputs, or the only output, that the input should
  // have. Both return what it had before.
  virtual const ebs_FloatArr& learn(const ebs_Object& inObjA,
                                    const ebs_FloatArr& refArrA,
                                    const enn_LearnParam& learnParamA);
  virtual float learn(const ebs_Object& inObjA, float refActivityA,
                      const enn_LearnParam& learnParamA);

  // Learn a set of inputs, see enn_getElement(). Without weights all count the
  // same. They return the weighted error that is left.
  virtual float batchLearn(const ebs_Object& inObjA,
                           const ebs_FloatArrArr& refArrArrA,
                           const enn_LearnParam& learnParamA);
  virtual float batchLearn(const ebs_Object& inObjA,
                           const ebs_FloatArr& refActivityArrA,
                           const enn_LearnParam& learnParamA);
  virtual float batchLearn(const ebs_Object& inObjA,
                           const ebs_FloatArrArr& refArrArrA,
                           const ebs_FloatArr& weightArrA,
                           const enn_LearnParam& learnParamA);
  virtual float batchLearn(const ebs_Object& inObjA,
                           const ebs_FloatArr& refActivityArrA,
                           const ebs_FloatArr& weightArrA,
                           const enn_LearnParam& learnParamA);
};

// A single neuron, which is a network with one output.
class enn_Node : public enn_Net {
 public:
  FACE_CLASS_ID(enn_Node)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Only the header: nodes have no version of the network's kind.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  using enn_Net::recall;
  virtual float recall(const ebs_FloatArr& inArrA) const = 0;
  float activity(const ebs_Object& inObjA) const override;
};

// Neurons that share their inputs.
class enn_Layer : public ebs_Object {
 public:
  FACE_CLASS_ID(enn_Layer)

  ebs_Object& operator=(const ebs_Object& objectA) override;

  virtual int32 inNodes() const = 0;
  virtual int32 outNodes() const = 0;
  // For inspection. The first one takes what is left of the picture.
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const;
  virtual void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                     int32 widthA, int32 heightA) const = 0;
  virtual const ebs_FloatArr& recall(const ebs_FloatArr& inArrA) const = 0;
};

// One of a set of inputs to learn: of an ebs_FloatArrArr, ets_FloatVecArr,
// ebs_ObjectList or ebs_ObjectArr. Raises if there is no such element.
const ebs_Object& enn_getElement(const ebs_Object& arrA, int32 indexA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_NET_H_
