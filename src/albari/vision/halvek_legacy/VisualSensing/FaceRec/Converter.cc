#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Converter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/ImageProjector.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kInProcess = "void vfr_Converter::inProcess() const";

// What a cue mapper may hold beside the maps.
constexpr int32 kTemplateBits = 4;
// Two kinds of cues that there are no more.
constexpr int32 kOldCue = 8;
constexpr int32 kOldCueKind = 9;

void refuseOldCues(const ebs_ObjectSet& mapperA) {
  if (!mapperA.contains(kOldCue)) return;
  const bool isCscCue =
      mapperA.contains(kOldCueKind) &&
      mapperA.objectRef(kOldCueKind).object<ebs_IntObj>().value == 2;
  throw ert_Error(
      "ebs_ObjectRef vfr_Converter::%s( const ebs_ObjectCollection& mapArrA, "
      "const ets_FloatVec& vecA ) const:\nfunction is no longer supported",
      isCscCue ? "createCscCue" : "createCpsCue");
}

}  // namespace

void vfr_Converter::collectivate() {
  if (refGraph.ptr) refGraph.ptr->collectivate();
  if (cueMapper.ptr) cueMapper.ptr->collectivate();
}

void vfr_Converter::inProcess() {
  placeLandmarks();
  const Face face = align();
  egc_APhSpcCueImg cueImage;
  cueImage.init(face.image, gaborParam);
  egc_APhHomCueArr jets;
  cueImage.extractCues(face.nodes.cluster2D(), jets);
  if (createAbsFloatCue) {
    storeMagnitudes(jets, project(face));
  } else if (createCplFloatCue) {
    storeComplexValues(jets);
  } else {
    storeCue(jets);
  }
}

uint32 vfr_Converter::templateId() const {
  const auto overlay = static_cast<uint32>(cueFormatIdOverlay);
  const auto* const set = ebs_cast<ebs_ObjectSet>(cueMapper.ptr);
  if (set == nullptr || !set->contains(kTemplateBits)) return overlay;
  return overlay |
         static_cast<uint32>(
             set->objectRef(kTemplateBits).object<ebs_IntObj>().value);
}

vfr_Converter::Face vfr_Converter::align() const {
  Face face;
  face.nodes = refGraph.object<egp_SpatialGraph>();
  face.nodes.scale(scaleFactor, face.nodes.center());
  if (centerGraph) {
    const auto middle = static_cast<float>(workWidth / 2);
    face.nodes.translate(ets_Float3DVec(middle, middle, 0) -
                         face.nodes.center());
  }
  vfs_alignFaceAndReference(
      commonDCR().object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE),
      commonDCR().object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH), workWidth,
      workWidth, face.image, face.nodes);
  if (histEqualization) vfs_equalizeFace(face.nodes, face.image);
  return face;
}

ets_FloatVec vfr_Converter::project(const Face& faceA) const {
  ets_FloatVec joined;
  const auto add = [&](const vfs_ImageProjector& projectorA) {
    ets_FloatVec features;
    projectorA.project(faceA.image, faceA.nodes, features);
    joined.append(features.normalize());
  };
  if (!imageProjector.ptr) return joined;
  const auto* const projectors =
      ebs_cast<ebs_ObjectCollection>(*imageProjector.object());
  if (projectors == nullptr) {
    add(imageProjector.object<vfs_ImageProjector>());
  } else {
    for (int32 i = 0; i < projectors->size(); ++i) {
      add(projectors->elementAs<vfs_ImageProjector>(i));
    }
  }
  cut(joined, ipjSubDim);
  return joined;
}

void vfr_Converter::storeMagnitudes(const egc_APhHomCueArr& jetsA,
                                    const ets_FloatVec& pixelsA) {
  evc_FloatCue cue;
  for (const ebs_AbsPhase& response : jetsA.components()) {
    cue.features.append(response.abs);
  }
  cue.features.append(pixelsA);
  cue.features.normalize();
  const ebs_ObjectSet* const set = mapper(kInProcess);
  if (set == nullptr) {
    storeCue(cue);
    return;
  }
  refuseOldCues(*set);
  map(*set, cue);
  cut(cue.features, subSpaceDim);
  cue.features.normalize();
  cue.format = static_cast<int32>(templateId());
  storeFloatCue(cue);
}

void vfr_Converter::storeComplexValues(const egc_APhHomCueArr& jetsA) {
  evc_FloatCue cue;
  for (const ebs_AbsPhase& response : jetsA.components()) {
    const ebs_Complex value(response);
    cue.features.append(value.re);
    cue.features.append(value.im);
  }
  cue.features.normalize();
  storeCue(cue);
}

FACE_NAMESPACE_END
