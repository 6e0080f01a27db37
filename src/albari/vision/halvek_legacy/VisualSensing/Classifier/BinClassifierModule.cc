#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifierModule.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attached.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attributes.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifier.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vcl_BinClassifierModule::read(esm_InStream& inA) {
  constexpr char kColorLabel[] = "pass color image =";
  epi_Module::read(inA);
  ebs_version(inA, staticClassId(), kRecord);
  ebs_readField(inA, "classifier =", classifier);
  if (ebs_hasField(inA, kColorLabel)) {
    ebs_readField(inA, kColorLabel, passColorImage);
  }
  return inA;
}

bool vcl_BinClassifierModule::executes(const ebs_String& commandA) const {
  return commandA == "get class tag";
}

const void* vcl_BinClassifierModule::execute(const ebs_String& commandA,
                                             const void* argumentA) {
  constexpr char kFunction[] =
      "const void* vcl_BinClassifierModule::execute( const ebs_String& "
      "commandA, const void* argPtrA )";
  if (!executes(commandA)) return epi_Module::execute(commandA, argumentA);
  if (argumentA != nullptr && *static_cast<const int32*>(argumentA) != 0) {
    throw ert_Error("%s:\nindex out of range", kFunction);
  }
  if (!classifier.ptr) return "";
  return vcl_attached<vcl_BinClassifier>(classifier, kFunction).classTag();
}

void vcl_BinClassifierModule::inProcess() {
  const auto& judge = vcl_attached<vcl_BinClassifier>(
      classifier, "void vcl_BinClassifierModule::inProcess() const",
      "classifier");
  epi_CommonDCR& carrier = commonDCR();
  eim_ImagePtr image;
  ert_TmplPtr<egp_SpatialGraph> graph;
  vcl_getImageGraph(carrier, image, graph, passColorImage);
  const float score = judge.process(*image, *graph);
  carrier.confidence(score);
  const ebs_String tag = judge.classTag();
  if (tag.length() > 0) {
    vcl_setAttribute(carrier.own<ebs_ObjectSSet>(epi_ATTRIBUTES), tag, score);
  }
}

FACE_NAMESPACE_END
