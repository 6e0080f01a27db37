#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_ATTACHED_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_ATTACHED_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"

FACE_NAMESPACE_BEGIN

// The classifier that a module holds. Raises in the name of a function if it is
// no such one, or if there is none.
template <typename Classifier>
const Classifier& vcl_attached(const ebs_ObjectRef& refA,
                               const char* signatureA,
                               const char* nameA = "detector") {
  if (!refA.ptr) throw ert_Error("%s:\n%s is missing", signatureA, nameA);
  const auto* const classifier = ebs_cast<Classifier>(*refA.ptr);
  if (classifier == nullptr) {
    throw ert_Error("%s:\nincorrect classifier attached (%s); must be %s",
                    signatureA, refA.ptr->classId().name,
                    Classifier::staticClassId().name);
  }
  return *classifier;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_ATTACHED_H_
