/*
 * Turns an image and its graph into a quantised cue. process() gets features from one object, lets
 * the quantizer map them to values, stamps the cue with a number from the pixels, and copies the
 * result into the caller's cue. If there is a relator, it then compares the cue with itself to
 * find the inverse norm. The norm has to come last, as it depends on the finished values.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/CueCreator.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/FeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Quantizer.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "float vqc_CueCreator::process( const eim_Image& imageA, const "
    "egp_SpatialGraph& graphA, float scoreA, evc_Cue& cueA ) const";

// Of the pixels dxA apart in rows twice dyA apart.
uint32 sumOfPixels(const eim_ByteImage& imageA, int32 leftA, int32 topA,
                   int32 dxA, int32 dyA) {
  // The first row is topA and the next one 2 * dyA further down, which leaves the rows between to
  // a second call.
  uint32 sum = 0;
  for (int32 y = topA; y < imageA.height(); y += 2 * dyA) {
    for (int32 x = leftA; x < imageA.width(); x += dxA) {
      sum += imageA.pixel(x, y);
    }
  }
  return sum;
}

}  // namespace

float vqc_CueCreator::process(const eim_Image& imageA,
                              const egp_SpatialGraph& graphA, float scoreA,
                              evc_Cue& cueA) const {
  // The classes have to be the same, not just related, before any work is done.
  if (cueA.classId().number != cueClass.number) {
    throw ert_Error("%s:\ncueA (%s) must be %s", kProcess, cueA.classId().name,
                    cueClass.name);
  }
  const auto& creator = ebs_require<vcv_FeatureVectorCreator>(
      featureVectorCreator.ptr, kProcess, "missing or incorrect fvcE");
  const auto& vecQuantizer = ebs_require<vqc_Quantizer>(
      quantizer.ptr, kProcess, "missing or incorrect qtzE");
  vqc_Cue quantized = vqc_quantize(creator, vecQuantizer, imageA, graphA);
  quantized.format = cueFormatId;
  const bool hasRelator = relator.object() != nullptr;
  if (auto* const cue = ebs_cast<vqc_Cue>(cueA)) {
    *cue = quantized;
    if (hasRelator) {
      const auto& cueRelator = ebs_require<vqc_Relator>(
          relator.ptr, kProcess, "relE must be NULL or vqc_Relator");
      // The norm enters once for each of two cues, hence the root: a raw similarity of 16 gives
      // 0.25, and 0.25 * 0.25 * 16 is 1.
      cue->invNorm = vqc_invNorm(cueRelator.rawSim(*cue, *cue));
    }
  } else if (auto* const cue = ebs_cast<vqc_AdvancedCue>(cueA)) {
    // Raises unless the values have 4 bits and their number is a multiple of 8. It resets the
    // score to -1, so the score has to be set afterwards.
    cue->copy(quantized);
    cue->score(scoreA);
    if (hasRelator) {
      const auto& cueRelator = ebs_require<vqc_AdvancedRelator>(
          relator.ptr, kProcess, "relE must be NULL or vqc_AdvancedRelator");
      cue->invNorm(vqc_invNorm(cueRelator.rawSim(*cue, *cue)));
    }
  } else {
    throw ert_Error("%s:\nUnhandled cue type '%s'", kProcess,
                    cueA.classId().name);
  }
  return scoreA;
}

vqc_Cue vqc_quantize(const vcv_FeatureVectorCreator& creatorA,
                     const vqc_Quantizer& quantizerA, const eim_Image& imageA,
                     const egp_SpatialGraph& graphA, float* weightA) {
  ets_FloatVec features;
  const float weight = creatorA.process(imageA, graphA, features);
  if (weightA != nullptr) *weightA = weight;
  vqc_Cue cue;
  quantizerA.map(features, cue);
  // An image of another class leaves the stamp at 0, which stands for unknown.
  const auto* const image = ebs_cast<eim_ByteImage>(imageA);
  if (image != nullptr) cue.stamp = vqc_imageStamp(*image);
  return cue;
}

// For 400 x 600 pixels, side is 178 and the steps are 2 and 3. samplesA has to be at least 1, as
// side divides.
uint32 vqc_imageStamp(const eim_ByteImage& imageA, int32 samplesA) {
  const auto side = static_cast<int32>(std::sqrt(samplesA));
  const int32 dx = std::max(1, imageA.width() / side);
  const int32 dy = std::max(1, imageA.height() / side);
  const uint32 high =
      static_cast<uint32>(imageA.width()) + sumOfPixels(imageA, 0, 0, dx, dy);
  // Starts half a step to the right and dy further down, so that its rows lie between those of the
  // high half.
  const uint32 low = static_cast<uint32>(imageA.height()) +
                     sumOfPixels(imageA, dx / 2, dy, dx, dy);
  // Both halves count modulo 2^16.
  const uint32 stamp = high << 16 | (low & 0xffff);
  return stamp != 0 ? stamp : 1;
}

float vqc_invNorm(float rawSimA) {
  // A similarity of 0, below 0 or close to it has no usable root to divide by, so the norm stays
  // 1.
  return rawSimA > 1e-20f ? 1 / std::sqrt(rawSimA) : 1;
}

FACE_NAMESPACE_END
