#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinSwitch.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifier.h"

FACE_NAMESPACE_BEGIN

namespace {

const ebs_Object& required(const ebs_ObjectRef& processorA,
                           const char* signatureA) {
  if (!processorA.ptr) {
    throw ert_Error("%s:\nprocessor is missing", signatureA);
  }
  return *processorA.ptr;
}

[[noreturn]] void raiseUnhandled(const ebs_Object& processorA,
                                 const char* signatureA) {
  throw ert_Error("%s:\nunhandled processor '%s'", signatureA,
                  processorA.classId().name);
}

}  // namespace

int32 vcl_BinSwitch::process(const egp_SpatialGraph& graphA) const {
  constexpr char kFunction[] =
      "int32 vcl_BinSwitch::process( const egp_SpatialGraph& graphA ) const";
  const ebs_Object& object = required(processor, kFunction);
  if (const auto* const way = ebs_cast<vcl_Switch>(object)) {
    return way->process(graphA) == ebs_roundToInt32(decision);
  }
  raiseUnhandled(object, kFunction);
}

int32 vcl_BinSwitch::process(const eim_Image& imageA,
                             const egp_SpatialGraph& graphA) const {
  constexpr char kFunction[] =
      "int32 vcl_BinSwitch::process( const eim_Image& imageA, const "
      "egp_SpatialGraph& graphA ) const";
  const ebs_Object& object = required(processor, kFunction);
  if (const auto* const way = ebs_cast<vcl_Switch>(object)) {
    return way->process(imageA, graphA) == ebs_roundToInt32(decision);
  }
  if (const auto* const classifier = ebs_cast<vcl_BinClassifier>(object)) {
    return classifier->process(imageA, graphA) >= decision;
  }
  raiseUnhandled(object, kFunction);
}

FACE_NAMESPACE_END
