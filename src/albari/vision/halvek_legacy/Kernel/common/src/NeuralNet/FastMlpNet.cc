/*
 * Packs a trained two-layer perceptron into one float array and recalls from it without node or
 * layer objects. Assigning or reading an enn_MlpNet copies its weights neuron by neuron;
 * toMlpNet() walks the same order back, which is also how painting works. The order in weightArrE
 * is therefore a contract between operator=, toMlpNet() and recallLayer(). recall() writes to
 * mutable buffers, so its result lasts only until the next recall, and one object cannot serve two
 * threads at once.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/FastMlpNet.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"

FACE_NAMESPACE_BEGIN

namespace {

// The outputs of one layer. Returns the weights of the next one.
const float* recallLayer(const float* weightsA, const float* inA, int32 inSizeA,
                         int32 outSizeA, ebs_FloatArr& outArrA) {
  outArrA.size(outSizeA, false);
  for (float& out : outArrA) {
    const float threshold = weightsA[inSizeA];
    out = ert_fermi(ebs_dotProduct(weightsA, inA, inSizeA) - threshold);
    // Steps over the weights and the threshold behind them. With 3 inputs and 2 neurons, the
    // thresholds are at 3 and 7, and the returned pointer is 8 floats on.
    weightsA += inSizeA + 1;
  }
  return weightsA;
}

}  // namespace

enn_FastMlpNet& enn_FastMlpNet::operator=(const enn_MlpNet& mlpNetA) {
  const int32 layers = mlpNetA.layers().size();
  if (layers != 2) {
    throw ert_Error(
        "enn_FastMlpNet& enn_FastMlpNet::operator=( const enn_MlpNet& mlpNetA "
        "): cannot copy from network with %i layers (exactly 2 layers are "
        "required)",
        layers);
  }
  // Filled aside and assigned last, so that an error on the way leaves this net as it was.
  enn_FastMlpNet net;
  net.inNodesE = mlpNetA.inNodes();
  net.hiddenNodesE = mlpNetA.layers()[0].outNodes();
  net.outNodesE = mlpNetA.outNodes();
  for (const enn_MlpLayer& layer : mlpNetA.layers()) {
    // nodes() creates the neurons of a layer that has none yet, so an untrained net is copied with
    // its first random weights.
    for (const enn_MlpNode& node : layer.nodes()) {
      net.weightArrE.append(node.weightArr);
      net.weightArrE.append(node.threshold);
    }
  }
  return *this = net;
}

ebs_Object& enn_FastMlpNet::operator=(const ebs_Object& objectA) {
  const auto* const mlpNet = ebs_cast<enn_MlpNet>(objectA);
  if (mlpNet != nullptr) return *this = *mlpNet;
  // Picks the copy assignment of this class, not this method again.
  return *this = ebs_convert<enn_FastMlpNet>(objectA);
}

esm_InStream& enn_FastMlpNet::read(esm_InStream& inA) {
  ebs_ClassId stored;
  stored.peek(inA);
  // An enn_MlpNet in the stream is read whole and then packed by the assignment above, which
  // raises unless it has two layers.
  if (stored.isDerivedFrom(enn_MlpNet::staticClassId())) {
    enn_MlpNet mlpNet;
    inA >> mlpNet;
    *this = mlpNet;
    return inA;
  }
  if (!stored.isDerivedFrom(staticClassId())) {
    throw ert_Error(
        "esm_InStream& enn_FastMlpNet::read( esm_InStream& inA ): cannot read "
        "object '%s'",
        stored.name);
  }
  enn_FastMlpNet net;
  net.ebs_TmplRecord::read(inA);
  // Widened before the products below. 3 inputs, 2 hidden and 1 output node need 2 * 4 + 1 * 3 =
  // 11 weights, thresholds included.
  const int64 in = net.inNodesE, hidden = net.hiddenNodesE, out = net.outNodesE;
  // The first three keep the products within 64 bits.
  if (std::min({in, hidden, out}) < 0 || hidden > net.weightArrE.size() ||
      out > net.weightArrE.size() ||
      hidden * (in + 1) + out * (hidden + 1) != net.weightArrE.size()) {
    inA.raiseParseError("%i weights for %i, %i and %i nodes",
                        net.weightArrE.size(), net.inNodesE, net.hiddenNodesE,
                        net.outNodesE);
  }
  *this = net;
  return inA;
}

void enn_FastMlpNet::free() { *this = enn_FastMlpNet(); }

enn_MlpNet enn_FastMlpNet::toMlpNet() const {
  enn_MlpNet mlpNet;
  // A layer cannot create neurons without inputs or outputs, so such a net becomes an empty one.
  if (inNodesE == 0 || hiddenNodesE == 0 || outNodesE == 0) return mlpNet;
  // Has to precede append(), which takes the inputs of the first layer from it.
  mlpNet.inNodes(inNodesE);
  const float* weights = weightArrE.data;
  for (const int32 nodes : {hiddenNodesE, outNodesE}) {
    for (enn_MlpNode& node : mlpNet.append(nodes).nodes()) {
      std::copy_n(weights, node.inNodes(), node.weightArr.data);
      weights += node.inNodes();
      node.threshold = *weights++;
    }
  }
  return mlpNet;
}

void enn_FastMlpNet::paint(const egr_Graphics& graphicsA, int32 xA,
                           int32 yA) const {
  toMlpNet().paint(graphicsA, xA, yA);
}

void enn_FastMlpNet::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                           int32 widthA, int32 heightA) const {
  toMlpNet().paint(graphicsA, xA, yA, widthA, heightA);
}

const ebs_FloatArr& enn_FastMlpNet::recall(const ebs_Object& inObjA) const {
  constexpr char kFunction[] =
      "const ebs_FloatArr& enn_FastMlpNet::recall( const ebs_Object& inObjA ) "
      "const";
  const auto& inArr = ebs_convert<ebs_FloatArr>(inObjA, kFunction);
  // recallLayer() gets bare pointers and could not notice a short array.
  if (inArr.size() < inNodesE) {
    throw ert_Error("%s: '%i' inputs in place of '%i'", kFunction, inArr.size(),
                    inNodesE);
  }
  // The weights of the output layer start where those of the hidden layer end.
  const float* const outWeights = recallLayer(
      weightArrE.data, inArr.data, inNodesE, hiddenNodesE, hiddenArrE);
  recallLayer(outWeights, hiddenArrE.data, hiddenNodesE, outNodesE, outArrE);
  return outArrE;
}

const ebs_FloatArr& enn_FastMlpNet::learn(const ebs_Object&,
                                          const ebs_FloatArr&,
                                          const enn_LearnParam&) {
  throw ert_NotImplementedError(
      "enn_FastMlpNet::learn( const ebs_Object& inObjA const ebs_FloatArr& "
      "refArrA, const enn_LearnParam& learnParamA )this network cannot be "
      "trained");
}

float enn_FastMlpNet::learn(const ebs_Object&, float, const enn_LearnParam&) {
  throw ert_NotImplementedError(
      "enn_FastMlpNet::learn( const ebs_Object& inObjA float refActivityA, "
      "const enn_LearnParam& learnParamA ): this network cannot be trained");
}

FACE_NAMESPACE_END
