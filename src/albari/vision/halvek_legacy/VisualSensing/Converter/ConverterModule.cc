/*
 * Turns the face in a carrier into a cue, a pre-cue or a restored picture. inProcess() takes the
 * face from the carrier or unpacks it from a pre-cue, has refine() place landmarks and find a
 * score, and then lets processMode choose the outcome. That mode is set by execute(), so a command
 * acts on the carriers that come after it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ConverterModule.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kInProcess =
    "void vcv_ConverterModule::inProcess() const";
constexpr const char* kExecute =
    "const void* vcv_ConverterModule::execute( const ebs_String& commandA, "
    "const void* argPtrA )";

constexpr const char* kGetTemplateId = "get template id";
constexpr const char* kSetPreCueMode = "set pretemplate mode";

// An empty reference passes, as whether a creator may be absent depends on the mode; only an
// object of the wrong class raises.
template <typename T>
void check(const ebs_ObjectRef& refA, const char* roleA,
           const char* signatureA) {
  const ebs_Object* const object = refA.object();
  if (object == nullptr || ebs_cast<T>(*object) != nullptr) return;
  throw ert_Error("%s:\nincorrect %s '%s'\n", signatureA, roleA,
                  object->classId().name);
}

// Has a module work on the carrier, and returns how sure it is.
float run(ebs_ObjectRef& moduleA, epi_CommonDCR& carrierA) {
  carrierA = moduleA.object<epi_Module>().process(carrierA);
  return carrierA.confidence();
}

}  // namespace

bool vcv_ConverterModule::executes(const ebs_String& commandA) const {
  return commandA == kGetTemplateId || commandA == kSetPreCueMode;
}

const void* vcv_ConverterModule::execute(const ebs_String& commandA,
                                         const void* argumentA) {
  if (commandA == kGetTemplateId) {
    checkCreators(kExecute);
    // Without a cue creator the stored value stays as it was. The pointer returned leads into this
    // module, so the next such command may change what it points to.
    if (cueCreator.ptr) {
      templateIdE.value = cueCreator.object<vcv_CueCreator>().templateId();
    }
    return &templateIdE.value;
  }
  if (commandA != kSetPreCueMode) {
    return epi_Module::execute(commandA, argumentA);
  }
  // If the word is not understood, the mode before is kept. If only the pre-cue creator is absent,
  // the new mode is in place already when the error is raised.
  processMode = vcv_preCueMode(commandA, argumentA,
                               "\"in\"|\"out\"|\"off\"|\"restore\"", kExecute);
  if (processMode == vcv_PRE_CUE_OUT && !preCueCreator.ptr) {
    throw ert_Error(
        "%s:\ncommand = %s\nThis mode is not supported by this converter "
        "module.",
        kExecute, "out");
  }
  return nullptr;
}

void vcv_ConverterModule::inProcess() {
  checkCreators(kInProcess);
  const uint32 templateId =
      cueCreator.ptr ? cueCreator.object<vcv_CueCreator>().templateId() : 0;
  const evc_PreCue* const preCue =
      vcv_preCueToUnpack(commonDCR(), processMode, kInProcess);
  // An unpacked face gets a carrier of its own, so that refine() does not mix it with the pictures
  // in commonDCR(). It is declared out here because face may refer to it until the end.
  epi_CommonDCR unpacked;
  if (preCue != nullptr) unpacked = vcv_unpack(*preCue);
  epi_CommonDCR& face = preCue != nullptr ? unpacked : commonDCR();

  // Landmarks that were packed for such templates have been placed already.
  const bool hasFinalLandmarks =
      preCue != nullptr && static_cast<uint32>(preCue->id()) == templateId;
  // An unpacked face counts as having no attributes.
  const float score = refine(face, hasFinalLandmarks, preCue == nullptr);

  // The score goes into a cue only; packing and restoring do without it.
  if (processMode == vcv_PRE_CUE_OUT) {
    vcv_pack(face, preCueCreator, static_cast<int32>(templateId), commonDCR(),
             kInProcess);
  } else if (processMode == vcv_PRE_CUE_RESTORE) {
    vcv_restore(face, commonDCR());
  } else {
    createCue(face, score);
  }
}

void vcv_ConverterModule::checkCreators(const char* signatureA) const {
  check<vcv_CueCreator>(cueCreator, "cue creator", signatureA);
  check<evc_PreCueCreator>(preCueCreator, "precue creator", signatureA);
}

// A scorer has the last word. Without one, a score tag decides: with a preset of 0.7 and a
// landmarker that says 0.25, an attribute of 1 gives 1, attributes without that name give 0.7, and
// a face without attributes keeps 0.25.
float vcv_ConverterModule::refine(epi_CommonDCR& faceA, bool hasFinalLandmarksA,
                                  bool hasAttributesA) {
  float score = presetScore;
  // With a scorer the landmarker runs even over final landmarks; without one they are left alone
  // and the score stays preset.
  if (landmarker.ptr && (scorer.ptr || !hasFinalLandmarksA)) {
    score = run(landmarker, faceA);
  }
  if (scorer.ptr) return run(scorer, faceA);
  if (scoreTag.length() == 0) return score;
  if (!hasAttributesA) return presetScore;
  if (!faceA.contains(epi_ATTRIBUTES)) return score;
  const auto& attributes = faceA.object<ebs_ObjectSSet>(epi_ATTRIBUTES);
  return attributes.contains(scoreTag) ? attributes.toFloat(scoreTag)
                                       : presetScore;
}

void vcv_ConverterModule::createCue(const epi_CommonDCR& faceA, float scoreA) {
  if (!cueCreator.ptr) {
    throw ert_Error("%s:\ncue creator missing", kInProcess);
  }
  const auto& creator = cueCreator.object<vcv_CueCreator>();
  const bool wantsColor = creator.imageClassId().number ==
                          eim_SegmLCByteImage::staticClassId().number;
  const eim_ImagePtr image = vde_imageOf(faceA, wantsColor);
  epi_CommonDCR& carrier = commonDCR();
  // Removed only after the face was unpacked, so that the carrier ends up with a cue and no
  // pre-cue.
  carrier.remove(epi_PRE_CUE);
  carrier.set(epi_MAIN_VISUAL_CUE) = creator.createCue(
      *image, faceA.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH), scoreA);
  carrier.set(epi_CONFIDENCE).set(ebs_makeObj<ebs_FloatObj>(scoreA));
}

FACE_NAMESPACE_END
