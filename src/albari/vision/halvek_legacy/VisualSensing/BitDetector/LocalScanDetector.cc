/*
 * Finds each landmark of a face with a feature of its own, by trying the windows near its start
 * and keeping the one with the highest activity. process() leaves the size checks, the fitting of
 * the face and the mapping of shapes to placeNodes() and hands it only the search. It works in
 * scannerE, which outlives the call, so two calls on one detector must not overlap. write() and
 * read() go through the same field lists in the same order, which keeps both directions in step.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanDetector.h"

#include <limits>

FACE_NAMESPACE_BEGIN

template <typename Self, typename Visitor>
void vbf_LocalScanDetector::forFirstFields(Self& selfA, const Visitor& visitA) {
  visitA("patch width =       ", selfA.patchWidth);
  visitA("patch height =      ", selfA.patchHeight);
  visitA("scan width =        ", selfA.scanWidth);
  visitA("scan height =       ", selfA.scanHeight);
  visitA("ref graph =         ", selfA.refGraph);
}

template <typename Self, typename Visitor>
void vbf_LocalScanDetector::forLastFields(Self& selfA, const Visitor& visitA) {
  visitA("feature arr =       ", selfA.featureArr);
  visitA("bit param =         ", selfA.bitParam);
  visitA("pca map =           ", selfA.shapes);
  visitA("dim pca sub space = ", selfA.variationCount);
}

esm_OutStream& vbf_LocalScanDetector::write(esm_OutStream& outA) const {
  vbf_LocalDetector::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  const ebs_FieldWriter writer{outA};
  forFirstFields(*this, writer);
  // Only binary data hold the nodes at this place; in text they are left to writeNodes() below.
  if (!outA.isText()) outA << scanNodes;
  forLastFields(*this, writer);
  writeNodes(outA, kColumns);
  return outA;
}

esm_InStream& vbf_LocalScanDetector::read(esm_InStream& inA) {
  vbf_LocalDetector::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFirstFields(*this, reader);
  if (!inA.isText()) inA >> scanNodes;
  forLastFields(*this, reader);
  readNodes(inA, kColumns);
  return inA;
}

float vbf_LocalScanDetector::process(const eim_ByteImage& imageA,
                                     const egp_SpatialGraph& inGraphA,
                                     egp_SpatialGraph& outGraphA) const {
  const Features features = this->features(featureArr.object<ebs_ObjectArr>());
  const auto& param = bitParam.object<vbf_BitParam>();
  return placeNodes(
      imageA, inGraphA, 0,
      [&](const eim_ByteImage& faceA, std::vector<vbs_Landmark>& landmarksA) {
        // Features know the bits of vbf_Scanner, which has no last pixels.
        eim_ByteImage face;
        face.copy(faceA, {0, 0, faceA.width() - 1, faceA.height() - 1});
        scannerE.assign(face, param);
        for (size_t i = 0; i < landmarksA.size(); ++i) {
          // Lower than the -1 that placeNodes() sets, so that the first window is taken even if
          // its activity is -1 or less.
          landmarksA[i].confidence = std::numeric_limits<float>::lowest();
          look(*features[i], landmarksA[i]);
        }
      },
      outGraphA);
}

FACE_NAMESPACE_END
