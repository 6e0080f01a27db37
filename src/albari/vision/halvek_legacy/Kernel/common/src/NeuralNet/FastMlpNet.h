#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_FASTMLPNET_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_FASTMLPNET_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Net.h"

FACE_NAMESPACE_BEGIN

class enn_MlpNet;

// A trained perceptron of two layers, packed: it recalls the same outputs as
// the enn_MlpNet it was made from, but faster, and learns nothing more.
class enn_FastMlpNet : public ebs_TmplRecord<enn_FastMlpNet, enn_Net> {
 public:
  FACE_CLASS_ID(enn_FastMlpNet)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME | ebs_REC_BLANK};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("in nodes =     ", selfA.inNodesE);
    visitA("hidden nodes = ", selfA.hiddenNodesE);
    visitA("out nodes =    ", selfA.outNodesE);
    visitA("weight arr =   ", selfA.weightArrE);
  }

  // Raises unless the other one has two layers.
  enn_FastMlpNet& operator=(const enn_MlpNet& mlpNetA);
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Reads an enn_MlpNet, too.
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;
  enn_MlpNet toMlpNet() const;

  int32 inNodes() const override { return inNodesE; }
  int32 outNodes() const override { return outNodesE; }
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;

  // Takes more inputs than it needs, and leaves out the last ones.
  const ebs_FloatArr& recall(const ebs_Object& inObjA) const override;
  const ebs_FloatArr& learn(const ebs_Object& inObjA,
                            const ebs_FloatArr& refArrA,
                            const enn_LearnParam& learnParamA) override;
  float learn(const ebs_Object& inObjA, float refActivityA,
              const enn_LearnParam& learnParamA) override;

 private:
  int32 inNodesE = 0;
  int32 hiddenNodesE = 0;
  int32 outNodesE = 0;
  // Neuron by neuron, first the hidden ones: its weights, then its threshold.
  ebs_FloatArr weightArrE;
  mutable ebs_FloatArr hiddenArrE;
  mutable ebs_FloatArr outArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_FASTMLPNET_H_
