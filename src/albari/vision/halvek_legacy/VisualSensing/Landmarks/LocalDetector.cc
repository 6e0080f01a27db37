/*
 * Finds named landmarks in a face image, beginning at the nodes of a given graph. process checks
 * the settings, hands search to place as a callback, and turns the landmarks that come back into
 * confidences and one score. search calls look for those that have a feature, and look slides a
 * window about the start and averages the places by weight. scanNodes, tags and featureArr belong
 * together by index, which reading and lookup rely on.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalDetector.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "float vlf_LocalDetector::process( const eim_ByteImage& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const";

constexpr vbs_LandmarkTable::Columns kColumns = {{&vbs_LandmarkTable::tags},
                                                 {&vbs_LandmarkTable::tags}};

}  // namespace

// One list serves write, where Self is const, and read, so the two cannot differ in the order of
// fields. Binary data depend on that order.
template <typename Self, typename Visitor>
void vlf_LocalDetector::forFirstFields(Self& selfA, const Visitor& visitA) {
  visitA("patch size =           ", selfA.patchSize);
  visitA("scan width =           ", selfA.scanWidth);
  visitA("scan height =          ", selfA.scanHeight);
  visitA("stride =               ", selfA.stride, 101);
  visitA("dense conf thr =       ", selfA.denseConfThr, 101);
  visitA("interpolated warping = ", selfA.interpolatedWarping);
  visitA("warp scale threshold = ", selfA.warpScaleThreshold);
  visitA("ref graph =         ", selfA.refGraph);
}

template <typename Self, typename Visitor>
void vlf_LocalDetector::forLastFields(Self& selfA, const Visitor& visitA) {
  visitA("reset undetected positions = ", selfA.resetUndetectedPositions);
  visitA("keep input nodes =           ", selfA.keepInputNodes);
  visitA("specs =     ", selfA.specsRef);
  visitA("shape map = ", selfA.shapeMap);
}

esm_OutStream& vlf_LocalDetector::write(esm_OutStream& outA) const {
  vde_LocalDetector::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  const ebs_FieldWriter writer{outA};
  forFirstFields(*this, writer);
  // In text each row has its tag. Binary data have the bare nodes here and the tags in a block
  // after the outlier distance, and read must take the same turns.
  if (outA.isText()) {
    outA << "scan nodes:\n";
    writeRows(outA, kColumns);
    outA << "end_of_nodes\n";
  } else {
    outA << scanNodes;
  }
  writer("feature arr =       ", featureArr);
  writer("stage base = ", stageBase);
  writer("outlier distance =  ", outlierDistance);
  if (!outA.isText()) tags.writeBlock(outA);
  forLastFields(*this, writer);
  return outA;
}

esm_InStream& vlf_LocalDetector::read(esm_InStream& inA) {
  vde_LocalDetector::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  forFirstFields(*this, reader);
  // In text, "scan nodes:" goes with a separate feature array, while "scan data:" has the features
  // in its rows. With neither, nodes and features stay as they were.
  if (!inA.isText()) {
    inA >> scanNodes >> featureArr;
  } else if (inA.accept("scan nodes:")) {
    readRows(inA, kColumns, "end_of_nodes");
    reader("feature arr =", featureArr);
  } else if (inA.accept("scan data:")) {
    readNodesWithFeatures(inA);
  }
  reader("stage base =", stageBase);
  reader("outlier distance =", outlierDistance);
  if (!inA.isText()) tags.readBlock(inA);
  forLastFields(*this, reader);
  requireWords(inA, kColumns);
  return inA;
}

// A feature may be that of another detector's landmark.
void vlf_LocalDetector::readNodesWithFeatures(esm_InStream& inA) {
  clearNodes();
  ebs_ObjectList features;
  while (!inA.accept("end_of_data")) {
    readRow(inA, kColumns);
    // Appended before it is known whether a feature follows, as an empty entry keeps later
    // features at the index of their tag.
    ebs_ObjectRef& feature = features.append();
    if (!inA.accept("feature =")) continue;
    inA >> feature;
    if (!feature.ptr) continue;
    if (const auto* const other = ebs_cast<vlf_LocalDetector>(*feature.ptr)) {
      feature = ebs_ObjectRef(other->feature(tags[tags.size() - 1]));
    }
  }
  featureArr.set(features);
}

// Gives null if the array is missing, too short or empty at that index, so a landmark may do
// without a feature. An object that is no collection raises instead. The index must not be
// negative.
const vlf_Feature* vlf_LocalDetector::featureOf(int32 indexA) const {
  if (!featureArr.ptr) return nullptr;
  const auto* const features = ebs_cast<ebs_ObjectCollection>(*featureArr.ptr);
  if (features == nullptr) {
    throw ert_Error(
        "void vlf_LocalDetector::init() const:\nfeatureArrE contains wrong "
        "object (%s)",
        featureArr.ptr->classId().name);
  }
  if (indexA >= features->size() || !features->element(indexA)) return nullptr;
  return &features->elementAs<vlf_Feature>(indexA);
}

const vlf_Feature& vlf_LocalDetector::feature(const ebs_String& tagA) const {
  constexpr char kFunction[] =
      "const vlf_Feature& vlf_LocalDetector::feature( const ebs_String& tagA ) "
      "const";
  const int32 index = tags.find(tagA);
  if (index >= tags.size()) {
    throw ert_Error("%s:\ncould not find tag '%s'", kFunction, tagA.c_str());
  }
  if (!featureArr.ptr) {
    throw ert_Error("%s:\nno features specified", kFunction);
  }
  const vlf_Feature* const feature = featureOf(index);
  if (feature == nullptr) {
    throw ert_Error("%s:\nno feature for tag '%s' available", kFunction,
                    tagA.c_str());
  }
  return *feature;
}

const vlf_Specs& vlf_LocalDetector::specs() const {
  if (specsRef.ptr) return specsRef.object<vlf_Specs>();
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    if (const vlf_Feature* const feature = featureOf(i)) {
      return feature->specs();
    }
  }
  throw ert_Error(
      "const vlf_Specs& vlf_LocalDetector::specs() const:\ndetector has no "
      "features");
}

ets_Float2DVec vlf_LocalDetector::pose() const {
  return {specs().tilt, specs().pan};
}

float vlf_LocalDetector::process(const eim_ByteImage& imageA,
                                 const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  ebs_FloatArr confidences;
  return process(imageA, inGraphA, outGraphA, confidences);
}

float vlf_LocalDetector::process(const eim_ByteImage& imageA,
                                 const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA,
                                 ebs_FloatArr& confidencesA) const {
  // Comes first, so that a detector with neither specs nor features raises before the output is
  // touched.
  const ets_Float3DVec pose(specs().tilt, specs().pan, 0);
  // The loops in look advance by stride and would not end with 0.
  if (stride < 1) throw ert_Error("%s:\nstride is below 1", kProcess);
  if (scanWidth < 0 || scanWidth > eim_MAX_SIDE || scanHeight < 0 ||
      scanHeight > eim_MAX_SIDE || stride > eim_MAX_SIDE) {
    throw ert_Error("%s:\nno image has so many pixels to scan", kProcess);
  }

  const std::vector<vbs_Landmark> landmarks = place(
      imageA, inGraphA, patchSize.width + scanWidth,
      patchSize.height + scanHeight,
      [this](const eim_ByteImage& faceA,
             std::vector<vbs_Landmark>& landmarksA) {
        search(faceA, landmarksA);
      },
      outGraphA, kProcess);
  outGraphA.principalMat = poseOf(outGraphA, pose);
  confidencesA.clear();
  float sum = 0;
  for (const vbs_Landmark& landmark : landmarks) {
    confidencesA.append(landmark.confidence);
    if (landmark.isDetected) sum += landmark.confidence;
  }
  // Undetected landmarks add nothing to the sum but still count, and the 1 avoids a division by
  // zero. Confidences of 64, 64 and 0 give tanh(0.001 * 128 / 3), about 0.043.
  const float count = static_cast<float>(std::max(scanNodes.size(), 1));
  return std::tanh(0.001f * sum / count);
}

void vlf_LocalDetector::search(const eim_ByteImage& imageA,
                               std::vector<vbs_Landmark>& landmarksA) const {
  vlf_IntegralImages sums;
  sums.build(imageA);
  vlf_Patch patch(patchSize.width, patchSize.height);
  const bool fits = patch.setImage(imageA, sums);
  for (size_t i = 0; i < landmarksA.size(); ++i) {
    // Set first, so that the start remains the result without a feature or if the patch does not
    // take the image.
    landmarksA[i].found = landmarksA[i].start;
    const vlf_Feature* const feature = featureOf(static_cast<int32>(i));
    if (fits && feature != nullptr) look(*feature, patch, landmarksA[i]);
  }
}

// The landmark is at the mean of all windows, by their weight.
void vlf_LocalDetector::look(const vlf_Feature& featureA, vlf_Patch& patchA,
                             vbs_Landmark& landmarkA) const {
  constexpr float kMinConfidence = 1e-10f;
  ets_Float2DVec sum;
  vlf_Opinion opinion;
  // Adds one window to the sums. Nothing here clears confidence or isDetected, so landmarks must
  // come with both unset. One window that is not rejected makes the landmark detected.
  const auto weigh = [&](int32 xA, int32 yA) {
    if (!patchA.moveTo(xA, yA)) return;
    const float weight = vlf_weigh(featureA, patchA, stageBase, opinion);
    landmarkA.isDetected |= opinion.status != vbs_REJECTED;
    landmarkA.confidence += weight;
    sum += ets_Float2DVec(ets_Int2DVec(xA, yA)) * weight;
  };
  const int32 around = stride / 2;
  // Centres the scan on the start. With start 70, scan width 12 and patch width 16, left is 70 -
  // 14 = 56 and maxX is 68 in a wide image, so window centres run from 64 to 76.
  const int32 left = ebs_roundToInt32(landmarkA.start.x -
                                      (scanWidth + patchSize.width) * 0.5f);
  const int32 top = ebs_roundToInt32(landmarkA.start.y -
                                     (scanHeight + patchSize.height) * 0.5f);
  // around is taken off here and added to the first position below, so that the neighbours of a
  // grid window stay inside the image too.
  const int32 maxX =
      std::min(left + scanWidth, patchA.imgWidth - patchA.width - around);
  const int32 maxY =
      std::min(top + scanHeight, patchA.imgHeight - patchA.height - around);
  for (int32 y = std::max(top, 0) + around; y <= maxY; y += stride) {
    for (int32 x = std::max(left, 0) + around; x <= maxX; x += stride) {
      weigh(x, y);
      // Above the threshold the surroundings are weighed as well: with stride 3, the eight windows
      // one pixel away. The grid window itself is left out there, as it has been counted.
      if (stride == 1 || opinion.value() <= denseConfThr) continue;
      for (int32 dy = -around; dy <= around; ++dy) {
        for (int32 dx = -around; dx <= around; ++dx) {
          if (dx != 0 || dy != 0) weigh(x + dx, y + dy);
        }
      }
    }
  }
  // With hardly any weight the division would be meaningless, so the start stands. Otherwise half
  // a patch is added, as the mean is one of upper left corners.
  if (landmarkA.confidence > kMinConfidence) {
    landmarkA.found = sum * (1 / landmarkA.confidence) +
                      ets_Float2DVec(patchA.width * 0.5f, patchA.height * 0.5f);
  }
}

FACE_NAMESPACE_END
