#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiClassifierModule.h"

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attached.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attributes.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kFirstFreeType = 0x8000;
// An entry that modules once had beside the class.
constexpr int32 kOldEntryId = 526;

}  // namespace

esm_InStream& vcl_DcrId::read(esm_InStream& inA) {
  if (!inA.isText() || !inA.lookAhead("\"")) return inA >> value;
  ebs_String name;
  inA >> name;
  value = epi_dcrId(name);
  return inA;
}

esm_InStream& vcl_MultiClassifierModule::read(esm_InStream& inA) {
  constexpr char kIdLabel[] = "class value dcr id =";
  epi_Module::read(inA);
  ebs_version(inA, staticClassId(), kRecord);
  ebs_readField(inA, "classifier =", classifier);
  ebs_readField(inA, "class type assoc =", classTypeAssoc);
  ebs_readField(inA, "pass color image =", passColorImage);
  if (ebs_hasField(inA, kIdLabel)) {
    ebs_readField(inA, kIdLabel, classValueDcrId);
  }
  return inA;
}

int32 vcl_MultiClassifierModule::classType(int32 classIdxA) const {
  constexpr char kFunction[] =
      "int32 vcl_MultiClassifierModule::classType( int32 classIdxA ) const";
  int32 type = classIdxA + kFirstFreeType;
  if (!classTypeAssoc.ptr) return type;
  const auto& judge = vcl_attached<vcl_MultiClassifier>(classifier, kFunction);
  if (classIdxA < 0 || classIdxA >= judge.numberOfClasses()) {
    throw ert_RangeError("%s:\nindex (%i) out of range [0,%i]", kFunction,
                         classIdxA, judge.numberOfClasses() - 1);
  }
  classTypeAssoc.object<ebs_IntAssoc>().find(judge.classTag(classIdxA), type);
  return type;
}

bool vcl_MultiClassifierModule::executes(const ebs_String& commandA) const {
  return commandA == "get number of classes" || commandA == "get class tag" ||
         commandA == "get class type";
}

const void* vcl_MultiClassifierModule::execute(const ebs_String& commandA,
                                               const void* argumentA) {
  constexpr char kFunction[] =
      "const void* vcl_MultiClassifierModule::execute( const ebs_String& "
      "commandA, const void* argPtrA )";
  if (!executes(commandA)) return epi_Module::execute(commandA, argumentA);
  const bool wantsTag = commandA == "get class tag";
  if (!classifier.ptr) return wantsTag ? "" : nullptr;
  const auto& judge = vcl_attached<vcl_MultiClassifier>(classifier, kFunction);
  if (commandA == "get number of classes") {
    return answer(judge.numberOfClasses());
  }
  if (argumentA == nullptr) {
    throw ert_Error("%s:\n'%s' needs the index of a class", kFunction,
                    commandA.c_str());
  }
  const int32 index = *static_cast<const int32*>(argumentA);
  return wantsTag ? judge.classTag(index)
                  : static_cast<const void*>(answer(classType(index)));
}

const int32* vcl_MultiClassifierModule::answer(int32 valueA) {
  answerE = valueA;
  return &answerE;
}

void vcl_MultiClassifierModule::inProcess() {
  constexpr float kNoScore = std::numeric_limits<float>::lowest();
  constexpr int32 kNoClass = -1;
  const auto& judge = vcl_attached<vcl_MultiClassifier>(
      classifier, "void vcl_MultiClassifierModule::inProcess() const");
  epi_CommonDCR& carrier = commonDCR();
  eim_ImagePtr image;
  ert_TmplPtr<egp_SpatialGraph> graph;
  vcl_getImageGraph(carrier, image, graph, passColorImage);

  ebs_FloatArr scores;
  int32 winner = kNoClass;
  float best = kNoScore;
  const float confidence =
      judge.process(*image, *graph, scores, &winner, &best);

  for (const int32 id :
       {int32{epi_CLASS_VALUE}, int32{epi_CLASS_TYPE}, kOldEntryId}) {
    carrier.remove(id);
  }
  if (best != kNoScore) {
    const auto value = ebs_makeObj<ebs_FloatObj>(best);
    carrier.set(epi_CLASS_VALUE).set(value);
    if (classValueDcrId.value >= 0) {
      carrier.set(classValueDcrId.value).set(value);
    }
  }
  if (winner != kNoClass) {
    carrier.set(epi_CLASS_TYPE).set(ebs_makeObj<ebs_IntObj>(classType(winner)));
  }
  auto& info = carrier.own<ebs_ObjectSet>(epi_CLASS_INFO);
  for (int32 i = 0; i < scores.size(); ++i) {
    info.set(classType(i), ebs_makeObj<ebs_FloatObj>(scores[i]));
  }
  carrier.confidence(confidence);
}

FACE_NAMESPACE_END
