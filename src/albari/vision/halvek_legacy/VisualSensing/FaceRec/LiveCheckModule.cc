/*
 * Scores how much a face changes from frame to frame. inProcess() turns the face of the current
 * carrier into one unit vector, projects it with both maps of the analyzer and appends the results
 * to two histories; score() then compares their spreads. The histories outlive a frame and nothing
 * here notices when another person steps in, so "reset" has to be sent between persons.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/LiveCheckModule.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"

FACE_NAMESPACE_BEGIN

namespace {

// The mean square distance to the mean.
float spread(const std::deque<ets_FloatVec>& vecsA) {
  // Needs two vectors at least, because the sum is divided by one less than their number. For 0,
  // 0.1 and 0.2 the mean is 0.1, the sum 0.02 and the result 0.02 / 2 = 0.01.
  const float count = static_cast<float>(vecsA.size());
  ets_FloatVec mean = vecsA.front();
  for (size_t i = 1; i < vecsA.size(); ++i) mean += vecsA[i];
  mean *= 1 / count;
  float sum = 0;
  for (const ets_FloatVec& vec : vecsA) sum += (vec - mean).norm2();
  return sum / (count - 1);
}

}  // namespace

esm_InStream& vfr_LiveCheckModule::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  // Old projections come from the maps that were just replaced and can't be compared with new
  // ones.
  reset();
  if (bufSize < 2) {
    inA.raiseParseError("%i frames in place of two or more", bufSize);
  }
  return inA;
}

void vfr_LiveCheckModule::collectivate() {
  // Either reference may be empty, as in a module that was never configured.
  for (const ebs_ObjectRef* const ref : {&refGraph, &analyzer}) {
    if (ref->ptr) ref->ptr->collectivate();
  }
}

void vfr_LiveCheckModule::reset() {
  for (History& history : historiesE) history.clear();
}

ebs_ObjectPtr vfr_LiveCheckModule::execute(const ebs_String& commandA,
                                           const ebs_ObjectList& argumentsA) {
  if (!executes(commandA)) return epi_Module::execute(commandA, argumentsA);
  reset();
  return {};
}

const void* vfr_LiveCheckModule::execute(const ebs_String& commandA,
                                         const void* argumentA) {
  if (!executes(commandA)) return epi_Module::execute(commandA, argumentA);
  reset();
  return nullptr;
}

void vfr_LiveCheckModule::inProcess() {
  // Runs even without an analyzer, so the image and the landmarks are needed although the
  // confidence then stays 0.
  const ets_FloatVec face = describeFace();
  float confidence = 0;
  if (analyzer.ptr) {
    const auto& maps = analyzer.object<ebs_ObjectCollection>();
    // Both or none, because maps may raise.
    const ets_FloatVec projections[] = {
        maps.elementAs<ets_VectorMap>(0).map(face),
        maps.elementAs<ets_VectorMap>(1).map(face)};
    // Both histories grow together, which lets score() check the length of the first one alone.
    for (int32 i = 0; i < 2; ++i) historiesE[i].push_back(projections[i]);
    confidence = score();
  }
  commonDCR().confidence(confidence);
}

ets_FloatVec vfr_LiveCheckModule::describeFace() const {
  const epi_CommonDCR& carrier = commonDCR();
  // A copy, so that scaling doesn't add up in refGraph from frame to frame.
  egp_SpatialGraph nodes = refGraph.object<egp_SpatialGraph>();
  nodes.scale(scaleFactor, nodes.center());
  eim_ByteImage image;
  // Fills the image, which is empty up to here; the equalization and the wavelets work on it and
  // have to follow.
  vfs_alignFaceAndReference(
      carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE),
      carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH), workWidth,
      workWidth, image, nodes);
  if (histEqualization) vfs_equalizeFace(nodes, image);
  egc_APhSpcCueImg cueImage;
  cueImage.init(image, gaborParam);
  egc_AbsHomCueArr jets;
  cueImage.extractCues(nodes.cluster2D(), jets);
  // With unit length, a factor common to all components drops out and doesn't count as a change.
  return ets_FloatVec(jets.components()).normalize();
}

// Of the last frames.
float vfr_LiveCheckModule::score() {
  const size_t frames = static_cast<size_t>(bufSize);
  // Trims in a loop, because bufSize may have been lowered by more than one since the last frame.
  for (History& history : historiesE) {
    while (history.size() > frames) history.pop_front();
  }
  if (historiesE[0].size() < frames) return 0;
  const float excess = spread(historiesE[0]) - spread(historiesE[1]);
  // A logistic curve: equal spreads give 0.5, and an excess of 0.0075 at a factor of 500 gives 1 /
  // (1 + exp(-3.75)), about 0.977. A strongly negative excess tends to 0.
  return static_cast<float>(1 / (1 + std::exp(double{-excess * fermiFactor})));
}

FACE_NAMESPACE_END
