/*
 * Turns the face in a carrier into a vqc_Cue, or converts it to or from a pre-cue. execute() sets
 * the mode; inProcess() then unpacks a pre-cue if there is one to unpack, places landmarks unless
 * they are final, and packs, restores or calls createCue(). Results go back to commonDCR(), while
 * an unpacked face stays in a carrier of its own.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Converter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/FeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/SclPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/CueCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/MasterGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Quantizer.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kInProcess[] = "void vqc_Converter::inProcess() const";
constexpr char kGetTemplateId[] = "get template id";
constexpr char kSetPreCueMode[] = "set pretemplate mode";

// For pictures of 200 x 240 pixels with 60 between the eyes.
vpt_SclPreCueCreator defaultPreCueCreator() {
  vpt_SclPreCueCreator creator;
  creator.refGraph.set(vqc_masterGraph());
  creator.refDistance = 60;
  creator.refCenter = {0, -24, 12};
  creator.refWidth = 200;
  creator.refHeight = 240;
  creator.sclThr = 1.2f;
  return creator;
}

}  // namespace

bool vqc_Converter::executes(const ebs_String& commandA) const {
  return commandA == kGetTemplateId || commandA == kSetPreCueMode;
}

const void* vqc_Converter::execute(const ebs_String& commandA,
                                   const void* argumentA) {
  // The caller gets the address of the member, so it is valid only as long as this object and
  // shows later changes.
  if (commandA == kGetTemplateId) return &cueFormatId;
  if (commandA != kSetPreCueMode) {
    return epi_Module::execute(commandA, argumentA);
  }
  preCueMode =
      vcv_preCueMode(commandA, argumentA, "\"in\"|\"out\"|\"off\"",
                     "const void* vqc_Converter::execute( const ebs_String& "
                     "commandA, const void* argPtrA )");
  // A creator that is already set stays. Changing preCueMode without the command puts none in.
  if (preCueMode == vcv_PRE_CUE_OUT && !preCueCreator.ptr) {
    preCueCreator.set(defaultPreCueCreator());
  }
  return nullptr;
}

void vqc_Converter::inProcess() {
  const evc_PreCue* const preCue =
      vcv_preCueToUnpack(commonDCR(), preCueMode, kInProcess);
  epi_CommonDCR unpacked;
  if (preCue != nullptr) unpacked = vcv_unpack(*preCue);
  // Without a pre-cue, face is the carrier itself, so the landmarker works on it directly.
  epi_CommonDCR& face = preCue != nullptr ? unpacked : commonDCR();

  // Landmarks that were packed for such templates have been placed already.
  const bool hasFinalLandmarks =
      preCue != nullptr && preCue->id() == cueFormatId;
  if (!hasFinalLandmarks) vcv_placeLandmarks(landmarker, face);

  if (preCueMode == vcv_PRE_CUE_OUT) {
    vcv_pack(face, preCueCreator, cueFormatId, commonDCR(), kInProcess);
  } else if (preCueMode == vcv_PRE_CUE_RESTORE) {
    vcv_restore(face, commonDCR());
  } else {
    createCue(face);
  }
}

void vqc_Converter::createCue(const epi_CommonDCR& faceA) {
  // Missing or wrong parts raise an error here, before the carrier's cues change.
  const auto& creator = ebs_require<vcv_FeatureVectorCreator>(
      featureVectorCreator.ptr, kInProcess,
      "wrong or missing feature vector creator");
  const auto& vecQuantizer = ebs_require<vqc_Quantizer>(
      quantizer.ptr, kInProcess, "wrong or missing vector quantizer");
  float weight = 0;
  vqc_Cue cue = vqc_quantize(
      creator, vecQuantizer, faceA.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE),
      faceA.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH), &weight);
  cue.format = cueFormatId;
  if (normRelator.ptr) {
    const auto& relator =
        ebs_require<vqc_Relator>(normRelator.ptr, kInProcess,
                                 "normRelatorRefE must be NULL or vqc_Relator");
    // The norm comes from the cue's similarity to itself, so the cue must be quantized first.
    cue.invNorm = vqc_invNorm(relator.rawSim(cue, cue));
  }
  epi_CommonDCR& carrier = commonDCR();
  // The pre-cue is removed only now, since faceA may be the carrier itself and has to stay whole
  // until quantization is done.
  carrier.remove(epi_PRE_CUE);
  carrier.set(epi_MAIN_VISUAL_CUE).set(cue);
  // Otherwise a confidence that is already in the carrier stays as it is.
  if (setsConfidence) {
    carrier.set(epi_CONFIDENCE).set(ebs_makeObj<ebs_FloatObj>(weight));
  }
}

FACE_NAMESPACE_END
