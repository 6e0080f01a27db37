#include "albari/vision/halvek_legacy/VisualSensing/Converter/PreCueMode.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"

FACE_NAMESPACE_BEGIN

namespace {

// In the order of the modes.
constexpr const char* kModes[] = {"off", "out", "in", "restore"};
constexpr size_t kLongestMode = 7;

ebs_String firstWord(const void* argumentA) {
  const auto* const text = static_cast<const char*>(argumentA);
  return ebs_String(std::string(text, strnlen(text, kLongestMode))).toLower();
}

}  // namespace

vcv_PreCueMode vcv_preCueMode(const ebs_String& commandA, const void* argumentA,
                              const char* expectedA, const char* signatureA) {
  const ebs_String word =
      argumentA != nullptr ? firstWord(argumentA) : ebs_String("NULL");
  for (int32 mode = vcv_PRE_CUE_OFF; mode <= vcv_PRE_CUE_RESTORE; ++mode) {
    if (word == kModes[mode]) return static_cast<vcv_PreCueMode>(mode);
  }
  throw ert_Error("%s:\ncommand = %s\nInvalid argument (%s), %s expected.",
                  signatureA, commandA.c_str(), word.c_str(), expectedA);
}

const evc_PreCue* vcv_preCueToUnpack(const epi_CommonDCR& carrierA, int32 modeA,
                                     const char* signatureA) {
  const bool hasPreCue = carrierA.contains(epi_PRE_CUE);
  const bool hasGraph = carrierA.contains(epi_MAIN_SPATIAL_GRAPH);
  const bool hasImage = carrierA.contains(epi_MAIN_BYTE_IMAGE);
  const bool needsPreCue =
      modeA == vcv_PRE_CUE_IN || modeA == vcv_PRE_CUE_RESTORE;
  if (needsPreCue && !hasPreCue) {
    throw ert_Error("%s:\npretemplate expected", signatureA);
  }
  if (needsPreCue || (hasPreCue && !hasGraph && !hasImage)) {
    return &carrierA.object<evc_PreCue>(epi_PRE_CUE);
  }
  if (hasGraph && hasImage) return nullptr;
  throw ert_Error(
      "%s:\ndata carrier contains no useful information for this module",
      signatureA);
}

epi_CommonDCR vcv_unpack(const evc_PreCue& preCueA) {
  epi_CommonDCR face;
  preCueA.getByteImage(face.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE));
  if (preCueA.hasUVByteImage()) {
    preCueA.getUVByteImage(face.set<eim_UVByteImage>(epi_MAIN_UV_IMAGE));
  }
  preCueA.getGraph(face.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH));
  face.setTopFlag(true);  // Else most modules would not look at it.
  return face;
}

void vcv_pack(const epi_CommonDCR& faceA, const ebs_ObjectRef& creatorA,
              int32 templateIdA, epi_CommonDCR& carrierA,
              const char* signatureA) {
  if (!creatorA.ptr) {
    throw ert_Error("%s:\npre cue creator missing", signatureA);
  }
  carrierA.remove(epi_MAIN_VISUAL_CUE);
  carrierA.set(epi_PRE_CUE) = creatorA.object<evc_PreCueCreator>().createPreCue(
      *vde_imageOf(faceA, true),
      faceA.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH), templateIdA);
}

void vcv_restore(epi_CommonDCR& faceA, epi_CommonDCR& carrierA) {
  for (const epi_DCRID id :
       {epi_MAIN_BYTE_IMAGE, epi_MAIN_UV_IMAGE, epi_MAIN_SPATIAL_GRAPH}) {
    if (faceA.contains(id)) {
      carrierA.set(id).ptr = faceA.set(id).ptr;
    } else {
      carrierA.remove(id);  // Such as the colours of another picture.
    }
  }
  carrierA.remove(epi_MAIN_VISUAL_CUE);
  carrierA.remove(epi_PRE_CUE);
}

FACE_NAMESPACE_END
