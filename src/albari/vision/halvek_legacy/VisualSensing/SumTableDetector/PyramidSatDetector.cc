/*
 * Wraps a vpf_SatDetector so that its pose features can be searched one at a time. Replacing or
 * reading the detector derives the channels anew through makeChannels, so the two agree. A search
 * takes its variants from one channel and hands them to detectorE.search, while scale, roll and
 * hit settings stay in the shared detectorE. A range set by one channel therefore holds for the
 * others, too.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PyramidSatDetector.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatFeature.h"

FACE_NAMESPACE_BEGIN

vpf_PyramidSatDetector::vpf_PyramidSatDetector(const vpf_SatDetector& detectorA)
    : detectorE(detectorA) {
  makeChannels();
}

ebs_Object& vpf_PyramidSatDetector::operator=(const ebs_Object& objectA) {
  if (const auto* const detector = ebs_cast<vpf_SatDetector>(objectA)) {
    return *this = vpf_PyramidSatDetector(*detector);
  }
  return ebs_TmplRecord::operator=(objectA);
}

esm_InStream& vpf_PyramidSatDetector::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  // Emptied before the fields are read, so that a raise in readFields leaves no channels of the
  // former detector.
  channelsE.clear();
  detectorE.readFields(inA, staticClassId());
  makeChannels();
  return inA;
}

void vpf_PyramidSatDetector::makeChannels() {
  channelsE.clear();
  std::vector<vpf_PoseFeature> mirrored;
  for (const auto& feature : vpf_featuresIn(detectorE.feature)) {
    const auto* const channel = ebs_cast<vpf_PoseFeature>(*feature);
    // Others keep their place, but see nothing alone.
    channelsE.push_back(channel != nullptr ? *channel : vpf_PoseFeature());
    if (!channelsE.back().needsMirror) continue;
    mirrored.push_back(channelsE.back());
    mirrored.back().turn(vbs_MIRROR_X);
  }
  // Added after the loop, so that channel numbers follow the order of the features. If B and C of
  // the features A, B and C need a mirror, channels 0 to 2 are A, B and C, and 3 and 4 are B and C
  // mirrored.
  channelsE.insert(channelsE.end(), mirrored.begin(), mirrored.end());
}

const vpf_PoseFeature& vpf_PyramidSatDetector::channel(int32 channelA) const {
  // The empty place of a feature of another class is refused here like a number out of range.
  if (channelA >= 0 && channelA < channels() &&
      channelsE[channelA].features.size() > 0) {
    return channelsE[channelA];
  }
  throw ert_Error(
      "int32 vpf_PyramidSatDetector::pyramidProcess( const eim_ByteImage& "
      "imageA, vde_DetInfoArr& infoArrA ) const only support "
      "vpf_PoseFeature\n");
}

int32 vpf_PyramidSatDetector::process(int32 channelA,
                                      const eim_ByteImage& imageA,
                                      const ets_IntRect& regionA,
                                      vde_DetInfoArr& infoArrA) const {
  const vpf_PoseFeature& feature = channel(channelA);
  const auto variants = feature.variants(
      detectorE.rollStartE, detectorE.rollExtentE, detectorE.compactFeatures);
  return detectorE.search(
      imageA, regionA, true,
      [&](const vpf_SatScanner& scannerA, vde_DetInfo& strongestA) {
        vde_DetInfoArr found;
        feature.scan(scannerA, variants, detectorE.overlapThr,
                     detectorE.minContrast, found, strongestA);
        for (const vde_DetInfo& info : found) infoArrA.append(info);
      },
      infoArrA);
}

void vpf_PyramidSatDetector::setRange(int32 channelA, float minDistA,
                                      float maxDistA) {
  const vpf_PoseFeature& feature = channel(channelA);
  const float distance = vde_RefDistance(feature.refId1, feature.refId2, 0)
                             .distanceInImage(feature.refGraph);
  // Written this way, it refuses NaN as well as 0.
  if (!(distance > 0)) {
    throw ert_Error(
        "void vpf_PyramidSatDetector::setChannelParameter( int32 channelA, "
        "float minDistA, float maxDistA ):\nCould not determine reference "
        "distance in reference graph");
  }
  // With a distance of 10 and a factor of 1, sizes from 12 to 20 give scales from 1.2 to 2. The
  // lower end is kept at 1 or more.
  float minScale = feature.distanceFactor * minDistA / distance;
  detectorE.maxScaleE = -1;
  if (maxDistA > 0) {
    detectorE.maxScaleE = maxDistA / distance;
    minScale = std::min(minScale, detectorE.maxScaleE);
  }
  detectorE.minScaleE = std::max(minScale, 1.0f);
  detectorE.hitLimit = feature.hitLimit;
}

void vpf_PyramidSatDetector::listGraphs(int32 channelA,
                                        ebs_ObjectList& graphsA) {
  // Called for its check alone: it returns a const reference, and listGraphs needs one that can
  // change.
  channel(channelA);
  channelsE[channelA].listGraphs(graphsA);
}

FACE_NAMESPACE_END
