#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_MLPNET_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_MLPNET_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Net.h"

FACE_NAMESPACE_BEGIN

// A logistic neuron:
//
//   activity = fermi( sum of weight * input - threshold )
//
// Copies get its weights and threshold, not what it remembers of its training.
class enn_MlpNode : public ebs_TmplRecord<enn_MlpNode, enn_Node> {
 public:
  FACE_CLASS_ID(enn_MlpNode)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("threshold =      ", selfA.threshold);
    visitA("weight arr =     ", selfA.weightArr);
  }

  esm_InStream& read(esm_InStream& inA) override;

  int32 inNodes() const override { return weightArr.size(); }
  int32 outNodes() const override { return 1; }
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  // The scales make bars of weights and threshold comparable between nodes.
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA, float weightScaleA, float thresholdScaleA) const;

  // Takes more inputs than there are weights, and leaves out the last ones.
  float recall(const ebs_FloatArr& inArrA) const override;
  using enn_Node::recall;
  float learn(const ebs_Object& inObjA, float refActivityA,
              const enn_LearnParam& learnParamA) override;
  using enn_Node::learn;
  float batchLearn(const ebs_Object& inObjA,
                   const ebs_FloatArr& refActivityArrA,
                   const ebs_FloatArr& weightArrA,
                   const enn_LearnParam& learnParamA) override;
  using enn_Node::batchLearn;

  // New weights are 0.
  void size(int32 inNodesA);
  // Gives it the weights that follow from a seed, and returns the next seed.
  uint16 init(uint16 seedA);
  // A step against an error of the last activity, which came from the same
  // input. Adds the share of each input in that error to backArrA, unless that
  // is null.
  void adapt(const ebs_FloatArr& inArrA, float errorA,
             const enn_MlpLearnParam& paramA, ebs_FloatArr* backArrA = nullptr);

  float threshold = 0;
  ebs_FloatArr weightArr;

 private:
  struct Memory {
    float activity = 0;
    ebs_FloatArr stepArr;  // Only with momentum.
    float thresholdStep = 0;
  };

  mutable ebs_Temporary<Memory> memoryE;
};

// Logistic neurons that share their inputs. A layer may have no more than its
// shape: then its neurons are born when they are first needed, always with the
// same weights.
class enn_MlpLayer : public enn_Layer {
 public:
  FACE_CLASS_ID(enn_MlpLayer)

  enn_MlpLayer() = default;
  enn_MlpLayer(const enn_MlpLayer&) = default;

  enn_MlpLayer& operator=(const enn_MlpLayer&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  // Keeps the shape.
  void free() override { nodesE.clear(); }

  int32 inNodes() const override { return inNodesE; }
  int32 outNodes() const override { return outNodesE; }
  // Another number leaves only the shape.
  void inNodes(int32 inNodesA);
  void outNodes(int32 outNodesA);
  bool isBorn() const { return !nodesE.empty(); }
  // These let it be born.
  const std::vector<enn_MlpNode>& nodes() const;
  std::vector<enn_MlpNode>& nodes();

  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  using enn_Layer::paint;

  const ebs_FloatArr& recall(const ebs_FloatArr& inArrA) const override;
  // A step against the errors of the last outputs. Returns those of the inputs.
  const ebs_FloatArr& adapt(const ebs_FloatArr& inArrA,
                            const ebs_FloatArr& errorArrA,
                            const enn_MlpLearnParam& paramA);
  // Gives it new weights, see enn_MlpNode.
  uint16 init(uint16 seedA);

 private:
  friend class enn_MlpNet;

  uint16 createNodes(uint16 seedA) const;

  int32 inNodesE = 0;
  int32 outNodesE = 0;
  mutable std::vector<enn_MlpNode> nodesE;
  mutable ebs_FloatArr outArrE;
  ebs_FloatArr backArrE;
};

// A multi-layer perceptron:
//
//   enn_MlpNet net;
//   net.append(8);  // Neurons.
//   net.append(1);
//   for (...) net.learn(features, isFace ? 1 : 0, enn_MlpLearnParam());
//
// The first input it sees decides how many inputs it has, and the first outputs
// that it learns how many neurons its last layer has, unless it was told.
class enn_MlpNet : public enn_Net {
 public:
  FACE_CLASS_ID(enn_MlpNet)

  enn_MlpNet() = default;
  enn_MlpNet(const enn_MlpNet&) = default;

  enn_MlpNet& operator=(const enn_MlpNet&) = default;
  // Takes an enn_FastMlpNet, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  int32 inNodes() const override { return inNodesE; }
  int32 outNodes() const override;
  void inNodes(int32 inNodesA) { setInNodes(inNodesA); }

  const ert_TmplList<enn_MlpLayer>& layers() const { return layersE; }
  // Behind the last one. Without neurons, it gets them when it learns.
  enn_MlpLayer& append(int32 outNodesA = 0);

  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;

  const ebs_FloatArr& recall(const ebs_Object& inObjA) const override;
  const ebs_FloatArr& learn(const ebs_Object& inObjA,
                            const ebs_FloatArr& refArrA,
                            const enn_LearnParam& learnParamA) override;
  float learn(const ebs_Object& inObjA, float refActivityA,
              const enn_LearnParam& learnParamA) override;
  float batchLearn(const ebs_Object& inObjA, const ebs_FloatArrArr& refArrArrA,
                   const ebs_FloatArr& weightArrA,
                   const enn_LearnParam& learnParamA) override;
  float batchLearn(const ebs_Object& inObjA,
                   const ebs_FloatArr& refActivityArrA,
                   const ebs_FloatArr& weightArrA,
                   const enn_LearnParam& learnParamA) override;
  using enn_Net::batchLearn;

  // A step against the errors of the last outputs, or the only one, which came
  // from the same input. Returns those of the inputs.
  const ebs_FloatArr& adapt(const ebs_FloatArr& inArrA,
                            const ebs_FloatArr& errorArrA,
                            const enn_LearnParam& learnParamA);
  const ebs_FloatArr& adapt(const ebs_FloatArr& inArrA, float errorA,
                            const enn_LearnParam& learnParamA);

 private:
  void setInNodes(int32 inNodesA) const;

  // The first recall settles these.
  mutable int32 inNodesE = 0;
  mutable ert_TmplList<enn_MlpLayer> layersE;
};

// The generator behind the first weights: 16 bits from 16 bits.
uint16 enn_random16(uint16 valueA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_MLPNET_H_
