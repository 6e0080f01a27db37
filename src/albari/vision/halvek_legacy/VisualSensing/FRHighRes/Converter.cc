/*
 * Turns a face into a cue with one vector of spectrum values for each chosen patch. The landmarks
 * are placed first, since the gate and the patches depend on them, and a face that fails the gate
 * leaves without a cue. Each patch is then faded, standardized, transformed, cut to a band of
 * frequencies and optionally mapped and shortened. Finally the vectors are stored in the wanted
 * precision with thresholds and weights, in the order in which the nodes were chosen.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Converter.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Sort.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/NormalizePatch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitVecArrCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/ConverterSteps.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Patches.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kSignature = "void vfh_Converter::inProcess() const";

// A setting that may differ between nodes.
float settingOf(const ebs_ObjectRef& refA, int32 nodeA, const char* nameA) {
  // A missing setting counts as 0. An array may be longer than needed, but a node beyond its end
  // throws.
  if (!refA.ptr) return 0;
  if (const auto* const common = ebs_cast<ebs_FloatObj>(*refA.ptr)) {
    return common->value;
  }
  const auto* const arr = ebs_cast<ebs_FloatArr>(*refA.ptr);
  if (arr != nullptr && nodeA < arr->size()) return (*arr)[nodeA];
  throw ert_Error(
      "float vfh_Converter::%s( int32 indexA ) const: %sE is invalid", nameA,
      nameA);
}

// The lower the error rate of a node, the more it counts: nothing for one that
// only guesses.
float weightOf(double errorRateA) {
  // A rate of 0 is also what a missing setting yields, so without rates all nodes weigh the same.
  // This and the next line also keep the division below from meeting a zero. A rate of 0.1 gives
  // 0.16 / 0.09, about 1.78, and 0.5 gives 0.
  if (!(errorRateA > 0)) return 1;
  if (errorRateA >= 1) return 0;
  const double advantage = 0.5 - errorRateA;
  return static_cast<float>(advantage * advantage /
                            ((1 - errorRateA) * errorRateA));
}

// So that the mean of their lengths is 1. Zero vectors stay as they are.
void normalizeTogether(std::vector<ets_FloatVec>& vecsA) {
  float length = 0;
  for (const ets_FloatVec& vec : vecsA) length += vec.norm();
  // Covers an empty list as well as zero vectors. Lengths of 1 and 3 add up to 4, so both vectors
  // are multiplied by 2 / 4 and end with 0.5 and 1.5.
  if (!(length > 0)) return;
  for (ets_FloatVec& vec : vecsA) {
    vec *= static_cast<float>(vecsA.size()) / length;
  }
}

void setPart(ebs_ObjectRef& partA, const ets_FloatVec& vecA, int32 bitsA) {
  if (bitsA == 1) {
    partA.set(vfh_BitCue(vecA));
  } else if (bitsA == 32) {
    partA.set(vecA);
  } else {
    partA.set(ets_CompactVec(vecA, bitsA));
  }
}

}  // namespace

void vfh_Converter::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  vcv_placeLandmarks(landmarker, carrier);
  if (!vfh_passesGate(carrier, minConfidence, minEyeDistance)) return;
  const vfh_Patches patches(
      carrier, {refGraph, eyeDistance, patchWidth, patchBit, warpImage},
      kSignature);
  if (regionAnalyzer.ptr) {
    throw ert_Error("%s:\nregion analyzer is no int32er supported", kSignature);
  }
  const ebs_IntArr nodes = chooseNodes(patches.size());
  std::vector<ets_FloatVec> vecs;
  for (const int32 node : nodes) vecs.push_back(describe(patches, node));
  // With normalize set, describe has already scaled each vector by itself.
  if (!normalize) normalizeTogether(vecs);

  vfr_SivCue cue;
  cue.id = cueFormatId;
  cue.fermiCenter = fermiCenter;
  cue.fermiFactor = fermiFactor;
  double sum = 0;
  for (size_t i = 0; i < vecs.size(); ++i) {
    // Settings are looked up by the number of the node, not by its place in the cue, because
    // chooseNodes may reorder and drop nodes.
    const int32 node = nodes[static_cast<int32>(i)];
    setPart(cue.parts.append(), vecs[i], cueBits);
    cue.thresholds.append(settingOf(threshold, node, "thr"));
    cue.weights.append(weightOf(settingOf(errorRate, node, "eer")));
    sum += cue.weights[static_cast<int32>(i)];
  }
  // Makes the weights add up to 1. If all are 0, they stay 0 instead of being divided by 0.
  if (sum > 0) cue.weights *= 1 / static_cast<float>(sum);
  if (createBitVecArrCue) {
    vcv_storeCue(vfh_BitVecArrCue(cue), carrier);
  } else {
    vcv_storeCue(cue, carrier);
  }
}

// All nodes, or the best ones in their order.
ebs_IntArr vfh_Converter::chooseNodes(int32 countA) const {
  ebs_IntArr nodes;
  nodes.size(countA, false);
  nodes.setIndexes(0);
  // Past this line countA is at least 1, so the last index given to the sort is valid. A
  // cueVectors of 0 passes too and leaves no nodes.
  if (cueVectors < 0 || cueVectors >= countA) return nodes;
  ebs_FloatArr rates;
  for (const int32 node : nodes) {
    rates.append(settingOf(errorRate, node, "eer"));
  }
  // Sorts the nodes along with their rates, lowest first. Rates of 0.5, 0.2 and 0.1 give the nodes
  // 2, 1, 0, and a cueVectors of 2 keeps 2 and 1.
  ebs_heapSortAscend(rates, nodes, 0, countA - 1);
  nodes.size(cueVectors, true);
  return nodes;
}

ets_FloatVec vfh_Converter::describe(const vfh_Patches& patchesA, int32 nodeA) {
  eim_FloatImage patch;
  patchesA.copyTo(nodeA, patch);
  vfr_fadeToMean(patch);
  vfr_standardize(patch);
  eim_FloatImage spectrum;
  fftE.transform(patch, spectrum);
  ets_FloatVec vec = band(spectrum, nodeA);
  if (zeroAvg) vfh_subtractMean(vec);
  if (normalize) vec.normalize();
  ets_mapVector(commonMap, vec);
  if (maps.ptr) {
    // The index is the node itself, so the collection must reach up to the highest chosen node,
    // even if few are kept.
    vec =
        maps.object<ebs_ObjectCollection>().elementAs<ets_VectorMap>(nodeA).map(
            vec);
  }
  if (subDim >= 0) vec = vec.part(subDim, 0);
  // Maps and shortening can change the length, so the vector is normalized once more.
  return normalize ? vec.normalize() : vec;
}

// The spectrum is the same on both sides of its middle, so that the upper half
// is enough. High frequencies are weak, and get more weight.
ets_FloatVec vfh_Converter::band(const eim_FloatImage& spectrumA,
                                 int32 nodeA) const {
  const float from = settingOf(minFrequency, nodeA, "fMin");
  const float to = settingOf(maxFrequency, nodeA, "fMax");
  const int32 middle = spectrumA.width() / 2;
  const float unit = 1 / static_cast<float>(middle);
  ets_FloatVec vec;
  // Stopping before the middle row leaves out the zero frequency at the centre. In a spectrum 32
  // wide, a distance of 16 from the centre is pi, and a band from 0.1 to 0.5 covers distances 1 to
  // about 2.5, which makes 8 elements.
  for (int32 y = 0; y < middle; ++y) {
    for (int32 x = 0; x < spectrumA.width(); ++x) {
      const int32 distance2 =
          (middle - y) * (middle - y) + (middle - x) * (middle - x);
      const float distance = std::sqrt(static_cast<float>(distance2));
      const auto frequency = static_cast<float>(distance * unit * M_PI);
      // Without a maxFrequency the upper limit is 0, nothing passes and the vector is empty.
      if (frequency < from || frequency >= to) continue;
      vec.append(distance * spectrumA.pixel(x, y));
    }
  }
  return vec;
}

FACE_NAMESPACE_END
