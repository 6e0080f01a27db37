/*
 * Recalls, trains and stores perceptrons on three levels: a node weighs its inputs, a layer runs
 * its nodes on the same inputs, and a net hands the outputs of one layer to the next. Recall runs
 * forward and leaves activities and outputs in mutable members; adapt() runs backward and works
 * from them, so it needs a recall of the same input just before. learn() does both for one sample,
 * and batchLearn() repeats it over many. Layers create their nodes on first use and are stored as
 * "prenatal" until then.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/ActivatorType.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/FastMlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kLayerVersion = 102;
constexpr int32 kNetVersion = 101;

// Nodes that are created on first use start from this, so layers of the same shape get the same
// weights in any run.
constexpr uint16 kFirstSeed = 0x1234;

// A file tells the shape of a layer in a few bytes. More than this is no
// perceptron, but would take all memory.
constexpr int64 kMaxNodes = 1 << 16;
// 65536 neurons of 1024 inputs just reach this; their weights alone take 256 MiB.
constexpr int64 kMaxWeights = 1 << 26;

// Teaches all samples, over and over, for as long as each epoch lowers the
// error. Each sample has its share of the learn factor. learnA teaches one and
// returns its squared error before.
template <typename Learn>
float learnInEpochs(int32 referencesA, const ebs_FloatArr& weightArrA,
                    const enn_LearnParam& learnParamA, const Learn& learnA) {
  if (referencesA != weightArrA.size()) {
    throw ert_Error(
        "float enn_Net::batchLearn( ... ): '%i' references have '%i' weights",
        referencesA, weightArrA.size());
  }
  // A copy, since the learn factor changes from sample to sample below.
  enn_MlpLearnParam param = ebs_convert<enn_MlpLearnParam>(learnParamA);
  // Scaled by the number of samples, so that even weights that add up to 1 leave the factor as it
  // was: 4 samples of weight 0.25 get 4 * 0.25 = 1 times the factor.
  const float learnFactor = param.learnFactor * static_cast<float>(referencesA);
  // Lets the first epoch pass as an improvement over none.
  float error = std::numeric_limits<float>::max();
  float lastError;
  do {
    lastError = error;
    error = 0;
    for (int32 i = 0; i < weightArrA.size(); ++i) {
      param.learnFactor = learnFactor * weightArrA[i];
      error += weightArrA[i] * learnA(i, param);
    }
  } while (error < lastError);
  return error;
}

// Serves nodes and nets alike: both have a learn() that takes a single reference and returns the
// activity from before the change.
template <typename Net>
float learnActivities(Net& netA, const ebs_Object& inObjA,
                      const ebs_FloatArr& refActivityArrA,
                      const ebs_FloatArr& weightArrA,
                      const enn_LearnParam& learnParamA) {
  return learnInEpochs(refActivityArrA.size(), weightArrA, learnParamA,
                       [&](int32 indexA, const enn_MlpLearnParam& paramA) {
                         const float reference = refActivityArrA[indexA];
                         const float error =
                             netA.learn(enn_getElement(inObjA, indexA),
                                        reference, paramA) -
                             reference;
                         return error * error;
                       });
}

}  // namespace

esm_InStream& enn_MlpNode::read(esm_InStream& inA) {
  enn_Node::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  // Older nodes have an activator type ahead of their fields. It has to be consumed first, or the
  // fields would be read from the wrong place.
  if (version < 101) enn_skipActivatorType(inA);
  forFields(*this, ebs_FieldReader{inA, version});
  return inA;
}

// Inputs beyond the number of weights are ignored; fewer raise an error.
float enn_MlpNode::recall(const ebs_FloatArr& inArrA) const {
  if (inArrA.size() < weightArr.size()) {
    throw ert_Error(
        "float enn_MlpNode::recall( const ebs_FloatArr& inArrA ) const: '%i' "
        "inputs for '%i' weights",
        inArrA.size(), weightArr.size());
  }
  const float sum =
      ebs_dotProduct(weightArr.data, inArrA.data, weightArr.size());
  // adapt() reads the activity kept here. Weights 1 and 2, inputs 0.5 and 0.25 and threshold 1
  // give ert_fermi(1 - 1) = 0.5.
  return memoryE.activity = ert_fermi(sum - threshold);
}

float enn_MlpNode::learn(const ebs_Object& inObjA, float refActivityA,
                         const enn_LearnParam& learnParamA) {
  const auto& param = ebs_convert<enn_MlpLearnParam>(learnParamA);
  const float activity = this->activity(inObjA);
  adapt(*ebs_cast<ebs_FloatArr>(inObjA), refActivityA - activity, param);
  // The activity from before the change, from which learnActivities() takes the error.
  return activity;
}

float enn_MlpNode::batchLearn(const ebs_Object& inObjA,
                              const ebs_FloatArr& refActivityArrA,
                              const ebs_FloatArr& weightArrA,
                              const enn_LearnParam& learnParamA) {
  return learnActivities(*this, inObjA, refActivityArrA, weightArrA,
                         learnParamA);
}

void enn_MlpNode::size(int32 inNodesA) {
  // The same size keeps the weights; another one sets them all to 0, and init() has to follow for
  // random ones.
  if (inNodesA == weightArr.size()) return;
  weightArr.size(inNodesA, false);
  weightArr.fill(0);
}

uint16 enn_MlpNode::init(uint16 seedA) {
  for (float& weight : weightArr) {
    seedA = enn_random16(seedA);
    // Maps the 16 bits to the range from -1 to 1: 49152 becomes 16384 / 32768 = 0.5.
    weight = static_cast<float>(seedA - 32768) / 32768;
  }
  threshold = 0;
  // Steps of an earlier training must not push the new weights.
  memoryE.stepArr.clear();
  memoryE.thresholdStep = 0;
  // Handed on to the next node, which would otherwise start with the same weights.
  return seedA;
}

void enn_MlpNode::adapt(const ebs_FloatArr& inArrA, float errorA,
                        const enn_MlpLearnParam& paramA,
                        ebs_FloatArr* backArrA) {
  const float activity = memoryE.activity;
  // The error times the slope of the logistic function, which is activity * (1 - activity). An
  // activity of 0.5 and an error of 0.4 give 0.1; near 0 or 1 a node hardly learns.
  const float delta =
      static_cast<float>((1.0 - activity) * (activity * errorA));
  const float thresholdStep = paramA.learnFactor * delta;
  const float decay = paramA.decayFactor;
  const float momentum = paramA.momentumFactor;
  ebs_FloatArr& stepArr = memoryE.stepArr;
  // Steps are only kept for momentum. They start at zero on first use, after init() and when the
  // number of weights has changed.
  if (momentum != 0 && stepArr.size() != weightArr.size()) {
    stepArr.size(weightArr.size(), false);
    stepArr.fill(0);
    memoryE.thresholdStep = 0;
  }

  for (int32 i = 0; i < weightArr.size(); ++i) {
    float& weight = weightArr[i];
    // Adds this node's share to the error of input i. It has to use the weight from before the
    // change below.
    if (backArrA != nullptr) (*backArrA)[i] += weight * delta;
    const float step = thresholdStep * inArrA[i];
    float change = step - decay * weight;
    if (momentum != 0) {
      change += momentum * stepArr[i];
      // Keeps the bare step, without decay or momentum, so momentum reaches back one step only.
      // With a momentum of 0.5 and no decay, steps of 0.2 and then 0.1 make the second change 0.1
      // + 0.5 * 0.2 = 0.2.
      stepArr[i] = step;
    }
    weight += change;
  }

  float change = thresholdStep;
  if (momentum != 0) {
    change += momentum * memoryE.thresholdStep;
    memoryE.thresholdStep = thresholdStep;
  }
  // Recall subtracts the threshold, so it moves against the weights: a positive error lowers it.
  // The decay draws it towards zero, as it does the weights.
  threshold -= change + decay * threshold;
}

ebs_Object& enn_MlpLayer::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<enn_MlpLayer>(objectA);
}

esm_OutStream& enn_MlpLayer::write(esm_OutStream& outA) const {
  enn_Layer::write(outA);
  outA << ebs_Version(kLayerVersion);
  // 0 if the nodes have not been created. The binary form stores it beside outNodesE, so that a
  // reader can tell such a layer.
  const int32 size = static_cast<int32>(nodesE.size());
  if (!outA.isText()) {
    outA << inNodesE << outNodesE << size;
    for (const enn_MlpNode& node : nodesE) outA << node;
    return outA;
  }
  outA << " innodes = " << inNodesE << " outnodes = " << outNodesE;
  if (!isBorn()) return outA << " prenatal\n";
  outA << "\n";
  for (int32 i = 0; i < size; ++i) {
    outA << "node " << i << ": " << nodesE[i] << "\n";
  }
  return outA;
}

esm_InStream& enn_MlpLayer::read(esm_InStream& inA) {
  // Read aside, so that a parse error leaves this layer untouched.
  enn_MlpLayer layer;
  layer.enn_Layer::read(inA);
  ebs_Version version;
  inA >> version;
  ebs_Version(kLayerVersion).checkNewer(version, staticClassId());
  ebs_readField(inA, "innodes =", layer.inNodesE);
  ebs_readField(inA, "outnodes =", layer.outNodesE);
  if (layer.inNodesE < 0 || layer.outNodesE < 0) {
    inA.raiseParseError("%i inputs and %i neurons", layer.inNodesE,
                        layer.outNodesE);
  }
  // Version 101 has an activator type between the counts and the nodes; it is dropped.
  if (version.value == 101) enn_skipActivatorType(inA);
  // Text does not give the number of nodes: it is that of the outputs, unless "prenatal" stands in
  // their place.
  int32 size = layer.outNodesE;
  if (!inA.isText()) {
    size = inA.readCount(ebs_minElementSize<enn_MlpNode>);
  } else if (inA.accept("prenatal")) {
    size = 0;
  }
  if (size != 0 && size != layer.outNodesE) {
    inA.raiseParseError("%i neurons in place of %i", size, layer.outNodesE);
  }
  for (int32 i = 0; i < size; ++i) {
    if (inA.isText()) inA.expect(ebs_format("node %i:", i).c_str());
    inA >> layer.nodesE.emplace_back();
    // adapt() runs over the weights of a node and uses the same index for arrays of inNodesE
    // elements, so the two numbers must agree.
    if (layer.nodesE.back().inNodes() != layer.inNodesE) {
      inA.raiseParseError("%i weights for %i inputs",
                          layer.nodesE.back().inNodes(), layer.inNodesE);
    }
  }
  *this = layer;
  return inA;
}

void enn_MlpLayer::inNodes(int32 inNodesA) {
  // Setting the same number again keeps the nodes and what they have learned. Another number ends
  // in free(), since the old weights no longer fit.
  if (inNodesA == inNodesE) return;
  if (inNodesA <= 0) {
    throw ert_Error(
        "void enn_MlpLayer::inNodes( int32 inNodesA ): inNodesA = '%i' need to "
        "be larger than zero",
        inNodesA);
  }
  inNodesE = inNodesA;
  free();
}

void enn_MlpLayer::outNodes(int32 outNodesA) {
  if (outNodesA == outNodesE) return;
  if (outNodesA <= 0) {
    throw ert_Error(
        "void enn_MlpLayer::outNodes( int32 outNodesA ): outNodesA = '%i' need "
        "to be larger than zero",
        outNodesA);
  }
  outNodesE = outNodesA;
  free();
}

const std::vector<enn_MlpNode>& enn_MlpLayer::nodes() const {
  // Even a const layer creates its nodes here, so that an untrained net can be recalled. Raises if
  // the shape is empty or too large.
  if (!isBorn()) createNodes(kFirstSeed);
  return nodesE;
}

std::vector<enn_MlpNode>& enn_MlpLayer::nodes() {
  if (!isBorn()) createNodes(kFirstSeed);
  return nodesE;
}

const ebs_FloatArr& enn_MlpLayer::recall(const ebs_FloatArr& inArrA) const {
  // Stricter than a node, which ignores surplus inputs.
  if (inArrA.size() != inNodesE) {
    throw ert_Error(
        "const ebs_FloatArr& enn_MlpLayer::recall( const ebs_FloatArr& inArrA "
        ") const:size inArrA '%i' differs from inNodesE '%i'",
        inArrA.size(), inNodesE);
  }
  const std::vector<enn_MlpNode>& neurons = nodes();  // Refuses giants.
  outArrE.size(outNodesE, false);
  float* out = outArrE.data;
  for (const enn_MlpNode& node : neurons) *out++ = node.recall(inArrA);
  // Kept in the layer: enn_MlpNet::adapt() takes it as the input of the next layer.
  return outArrE;
}

const ebs_FloatArr& enn_MlpLayer::adapt(const ebs_FloatArr& inArrA,
                                        const ebs_FloatArr& errorArrA,
                                        const enn_MlpLearnParam& paramA) {
  constexpr char kFunction[] =
      "enn_MlpLayer::adapt( const ebs_FloatArr& inArrA, const ebs_FloatArr& "
      "bpArrA, float learnFactorA, float decayFactorA, float momentumFactorA )";
  // Without nodes there has been no recall, and so no activity to learn from.
  if (!isBorn()) {
    throw ert_Error("%s:network has not been initialized yet", kFunction);
  }
  if (inArrA.size() != inNodesE) {
    throw ert_Error("%s:inArrA.size() '%i' != inNodesE '%i'", kFunction,
                    inArrA.size(), inNodesE);
  }
  if (errorArrA.size() != outNodesE) {
    throw ert_Error("%s:bpArrA.size() '%i' != outNodesE '%i'", kFunction,
                    errorArrA.size(), outNodesE);
  }
  backArrE.size(inNodesE, false);
  // The nodes add to this array, so it has to start from zero on each call.
  backArrE.fill(0);
  const float* error = errorArrA.data;
  for (enn_MlpNode& node : nodesE) {
    node.adapt(inArrA, *error++, paramA, &backArrE);
  }
  // For each input, the sum of weight * delta over the nodes, which serves as the output error of
  // the layer before.
  return backArrE;
}

uint16 enn_MlpLayer::init(uint16 seedA) { return createNodes(seedA); }

uint16 enn_MlpLayer::createNodes(uint16 seedA) const {
  // The product is taken in 64 bits, since two int32 counts could overflow before the limit is
  // checked.
  if (inNodesE < 1 || outNodesE < 1 || outNodesE > kMaxNodes ||
      int64{inNodesE} * outNodesE > kMaxWeights) {
    throw ert_RangeError(
        "uint16 enn_MlpLayer::init( uint16 seedA ): cannot create '%i' neurons "
        "with '%i' inputs",
        outNodesE, inNodesE);
  }
  // Swapped in when complete, so that a failure keeps the old nodes.
  std::vector<enn_MlpNode> nodes(outNodesE);
  for (enn_MlpNode& node : nodes) {
    node.size(inNodesE);
    seedA = node.init(seedA);
  }
  nodesE.swap(nodes);
  return seedA;
}

ebs_Object& enn_MlpNet::operator=(const ebs_Object& objectA) {
  const auto* const fastNet = ebs_cast<enn_FastMlpNet>(objectA);
  // The packed form is unpacked first; the result then goes to the copy or move assignment of this
  // class, not back to this method.
  if (fastNet != nullptr) return *this = fastNet->toMlpNet();
  return *this = ebs_convert<enn_MlpNet>(objectA);
}

esm_OutStream& enn_MlpNet::write(esm_OutStream& outA) const {
  enn_Net::write(outA);
  ebs_writeVersion(outA, staticClassId(), kNetVersion, true);
  if (!outA.isText()) {
    outA << inNodesE << layersE.size();
    for (const enn_MlpLayer& layer : layersE) outA << layer;
    return outA;
  }
  outA << "innodes = " << inNodesE << "\n";
  for (int32 i = 0; i < layersE.size(); ++i) {
    const enn_MlpLayer& layer = layersE[i];
    outA << "layer " << i << ": ";
    if (layer.isBorn()) {
      outA << layer << "\n";
    } else {
      // The inputs are left out, as they follow from the layer before or from the net.
      outA << "prenatal " << layer.outNodes() << " nodes \n";
    }
  }
  // Text gives no number of layers, so this mark tells read() where to stop.
  return outA << "end_of_list\n";
}

esm_InStream& enn_MlpNet::read(esm_InStream& inA) {
  enn_MlpNet net;
  net.enn_Net::read(inA);
  ebs_version(inA, staticClassId(), kNetVersion, true);
  ebs_readField(inA, "innodes =", net.inNodesE);
  if (net.inNodesE < 0) inA.raiseParseError("%i inputs", net.inNodesE);

  const auto readLayer = [&] {
    enn_MlpLayer& layer = net.append();
    // Taken before the layer is overwritten from the stream: it is what the net so far demands.
    const int32 inNodes = layer.inNodes();
    inA >> layer;
    if (layer.inNodes() != inNodes) {
      inA.raiseParseError("a layer of %i inputs follows %i outputs",
                          layer.inNodes(), inNodes);
    }
  };
  if (!inA.isText()) {
    const int32 size = inA.readCount(ebs_minElementSize<enn_MlpLayer>);
    for (int32 i = 0; i < size; ++i) readLayer();
  }
  // Does nothing for binary data. In text the layers have to be numbered from 0 without gaps.
  for (int32 i = 0; inA.isText() && !inA.accept("end_of_list"); ++i) {
    inA.expect(ebs_format("layer %i:", i).c_str());
    if (inA.accept("prenatal")) {
      int32 outNodes;
      inA >> outNodes;
      inA.expect("nodes");
      // Takes its inputs from the layers read so far, and creates its nodes only when they are
      // needed.
      net.append(outNodes);
    } else {
      readLayer();
    }
  }
  *this = net;
  return inA;
}

void enn_MlpNet::free() {
  layersE.clear();
  inNodesE = 0;
}

int32 enn_MlpNet::outNodes() const {
  return layersE.size() == 0 ? 0 : layersE[layersE.size() - 1].outNodes();
}

enn_MlpLayer& enn_MlpNet::append(int32 outNodesA) {
  // With 10 inputs, append(5) and append(2) make layers of 10 to 5 and 5 to 2 nodes. The inputs
  // may still be 0 for the first layer; recall() then sets them.
  const int32 inNodes = layersE.size() == 0 ? inNodesE : outNodes();
  enn_MlpLayer layer;
  layer.inNodesE = inNodes;
  layer.outNodes(outNodesA);
  return layersE.append() = layer;
}

const ebs_FloatArr& enn_MlpNet::recall(const ebs_Object& inObjA) const {
  constexpr char kFunction[] =
      "const ebs_FloatArr& enn_MlpNet::recall( const ebs_Object& inObjA ) "
      "const";
  if (layersE.size() == 0) {
    throw ert_Error("%s: network has no layers", kFunction);
  }
  if (outNodes() == 0) {
    throw ert_Error(
        "%s: network no output nodes specified (probalby untrained)",
        kFunction);
  }
  const auto* arr = ebs_cast<ebs_FloatArr>(inObjA);
  if (arr == nullptr) {
    throw ert_Error("%s: inObjA '%s' mut be ebs_FloatArr", kFunction,
                    inObjA.classId().name);
  }
  // A net without a fixed number of inputs takes that of the first array it sees, and keeps it.
  if (inNodesE == 0) setInNodes(arr->size());
  // Each layer reads the output buffer of the one before. The result is the buffer of the last
  // layer, which the next recall overwrites.
  for (const enn_MlpLayer& layer : layersE) arr = &layer.recall(*arr);
  return *arr;
}

const ebs_FloatArr& enn_MlpNet::learn(const ebs_Object& inObjA,
                                      const ebs_FloatArr& refArrA,
                                      const enn_LearnParam& learnParamA) {
  constexpr char kFunction[] =
      "enn_MlpNet::learn( const ebs_Object& inObjA const ebs_FloatArr& "
      "refArrA, const enn_LearnParam& learnParamA )";
  const auto* const inArr = ebs_cast<ebs_FloatArr>(inObjA);
  if (inArr == nullptr) {
    throw ert_Error("%sinObjA '%s' mut be ebs_FloatArr", kFunction,
                    inObjA.classId().name);
  }
  // An open output size is settled by the first reference. This has to come before recall(), which
  // refuses a net without outputs.
  if (layersE.size() > 0 && outNodes() == 0) {
    layersE[layersE.size() - 1].outNodes(refArrA.size());
  }
  const ebs_FloatArr& outArr = recall(*inArr);
  if (outArr.size() != refArrA.size()) {
    throw ert_Error(
        "%srefArrA.size() = '%i' differs from number of output nodes %i",
        kFunction, refArrA.size(), outArr.size());
  }
  ebs_FloatArr errorArr = refArrA;
  for (int32 i = 0; i < outArr.size(); ++i) errorArr[i] -= outArr[i];
  adapt(*inArr, errorArr, learnParamA);
  // Still the outputs from before the change, since adapt() alters weights but not the output
  // buffers.
  return outArr;
}

float enn_MlpNet::learn(const ebs_Object& inObjA, float refActivityA,
                        const enn_LearnParam& learnParamA) {
  constexpr char kFunction[] =
      "enn_MlpNet::learn( const ebs_Object& inObjA float refActivityA, const "
      "enn_LearnParam& learnParamA )";
  if (outNodes() != 1) {
    throw ert_Error("%s: number of output nodes '%i' is not 1", kFunction,
                    outNodes());
  }
  const auto* const inArr = ebs_cast<ebs_FloatArr>(inObjA);
  if (inArr == nullptr) {
    throw ert_Error("%sinObjA '%s' mut be ebs_FloatArr", kFunction,
                    inObjA.classId().name);
  }
  const float activity = this->activity(*inArr);
  adapt(*inArr, refActivityA - activity, learnParamA);
  return activity;
}

float enn_MlpNet::batchLearn(const ebs_Object& inObjA,
                             const ebs_FloatArrArr& refArrArrA,
                             const ebs_FloatArr& weightArrA,
                             const enn_LearnParam& learnParamA) {
  return learnInEpochs(refArrArrA.size(), weightArrA, learnParamA,
                       [&](int32 indexA, const enn_MlpLearnParam& paramA) {
                         const ebs_FloatArr& refArr = refArrArrA[indexA];
                         const ebs_FloatArr& outArr = learn(
                             enn_getElement(inObjA, indexA), refArr, paramA);
                         // Sums over the outputs from before this sample was taught; learn() has
                         // made sure that both arrays are equally long.
                         float squaredError = 0;
                         for (int32 i = 0; i < refArr.size(); ++i) {
                           const float error = refArr[i] - outArr[i];
                           squaredError += error * error;
                         }
                         return squaredError;
                       });
}

float enn_MlpNet::batchLearn(const ebs_Object& inObjA,
                             const ebs_FloatArr& refActivityArrA,
                             const ebs_FloatArr& weightArrA,
                             const enn_LearnParam& learnParamA) {
  return learnActivities(*this, inObjA, refActivityArrA, weightArrA,
                         learnParamA);
}

const ebs_FloatArr& enn_MlpNet::adapt(const ebs_FloatArr& inArrA,
                                      const ebs_FloatArr& errorArrA,
                                      const enn_LearnParam& learnParamA) {
  constexpr char kFunction[] =
      "enn_MlpNet::adapt( const ebs_FloatArr& inArrA, const ebs_FloatArr& "
      "bpArrA, const enn_LearnParam& learnParamA )";
  // An empty net has 0 outputs, which an empty error array would match, so the layers are checked
  // as well before layer 0 is used.
  if (errorArrA.size() != outNodes() || layersE.size() == 0) {
    throw ert_Error(
        "%s: bpArrA.size() = '%i' differs from the number of output nodes '%i'",
        kFunction, errorArrA.size(), outNodes());
  }
  const auto* const param = ebs_cast<enn_MlpLearnParam>(learnParamA);
  if (param == nullptr) {
    throw ert_Error("%s: learnParamA '%s' is of wrong type", kFunction,
                    learnParamA.classId().name);
  }
  const ebs_FloatArr* errorArr = &errorArrA;
  // From the last layer back, each one learns from the outputs that recall left in the layer
  // before. With 3 layers, layer 2 uses those of layer 1, layer 1 those of layer 0, and layer 0
  // gets the input itself.
  for (int32 i = layersE.size() - 1; i > 0; --i) {
    errorArr = &layersE[i].adapt(layersE[i - 1].outArrE, *errorArr, *param);
  }
  return layersE[0].adapt(inArrA, *errorArr, *param);
}

const ebs_FloatArr& enn_MlpNet::adapt(const ebs_FloatArr& inArrA, float errorA,
                                      const enn_LearnParam& learnParamA) {
  if (outNodes() != 1) {
    throw ert_Error(
        "enn_MlpNet::adapt( const ebs_FloatArr& inArrA, float bpValueA, const "
        "enn_LearnParam& learnParamA ): number of output nodes '%i' is not 1",
        outNodes());
  }
  ebs_FloatArr errorArr;
  errorArr.append(errorA);
  return adapt(inArrA, errorArr, learnParamA);
}

void enn_MlpNet::setInNodes(int32 inNodesA) const {
  // The layer goes first: if it refuses the number, inNodesE keeps its old value and the two still
  // agree.
  if (layersE.size() > 0) layersE[0].inNodes(inNodesA);
  inNodesE = inNodesA;
}

uint16 enn_random16(uint16 valueA) {
  // Zero would only ever yield zero, because its parity is 0 as well.
  uint32 value = valueA == 0 ? 1 : valueA;
  for (int32 i = 0; i < 16; ++i) {
    // A shift register: the parity of bits 15, 4, 1 and 0 comes in at the top. From 1 it goes to
    // 0x8000, then to 0xC000. 16 rounds replace all the bits, and equal seeds give equal
    // sequences.
    const uint32 bit = __builtin_parity(value & 0x8013);
    value = value >> 1 | bit << 15;
  }
  return static_cast<uint16>(value);
}

FACE_NAMESPACE_END
