#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GaborFeatureVectorCreator.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "void vfr_GaborFeatureVectorCreator::process( const eim_Image& imageA, "
    "const egp_SpatialGraph& graphA, ets_FloatVec& vecA ) const";

// As if left and right of the image were exchanged. Direction 0 then looks the
// other way, and the others change places.
void mirror(ebs_AbsPhase* jetA, const egc_GaborParam& paramA) {
  ebs_AbsPhase* const end = jetA + paramA.size();
  for (; jetA != end; jetA += paramA.directions()) {
    jetA->phase = ebs_Phase() - jetA->phase;
    std::reverse(jetA + 1, jetA + paramA.directions());
  }
}

}  // namespace

float vfr_GaborFeatureVectorCreator::process(const eim_Image& imageA,
                                             const egp_SpatialGraph& graphA,
                                             ets_FloatVec& vecA) const {
  if (mirrorBit != -1 && !gaborParam.isCompact()) {
    throw ert_Error(
        "%s:\nif cue mirroring is enabled, gabor param need to be compact",
        kProcess);
  }
  const Face face = align(imageA, graphA, kProcess);
  egc_APhSpcCueImg cueImage;
  cueImage.init(face.image, gaborParam);
  egc_APhHomCueArr jets;
  cueImage.extractCues(face.nodes, jets);
  for (int32 i = 0; i < jets.size(); ++i) {
    if (face.isMirrored[i]) mirror(jets.jet(i), gaborParam);
  }

  vecA.clear();
  const auto addMagnitudes = [&] {
    for (const ebs_AbsPhase& response : jets.components()) {
      vecA.append(response.abs);
    }
  };
  const auto addPhases = [&] {
    for (const ebs_AbsPhase& response : jets.components()) {
      vecA.append(radians(response.phase));
    }
  };
  switch (dataType) {
    case vfr_ABS_ONLY:
      addMagnitudes();
      break;
    case vfr_PHS_ONLY:
      addPhases();
      break;
    case vfr_ABS_PHS_CONCAT:
      addMagnitudes();
      addPhases();
      break;
    case vfr_ABS_PHS_INTERL:
      for (const ebs_AbsPhase& response : jets.components()) {
        vecA.append(response.abs);
        vecA.append(radians(response.phase));
      }
      break;
    default:
      vfr_name(dataType);  // Raises.
  }
  if (normalizeVector) vecA.normalize();
  ets_mapVector(vectorMap, vecA);
  return 1;
}

FACE_NAMESPACE_END
