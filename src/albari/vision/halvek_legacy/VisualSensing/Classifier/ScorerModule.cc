/*
 * Turns the attributes of a face into one score. inProcess collects them from the carrier, refuses
 * outdated ones, picks those of attrSelection as a vector and maps that to a number, which goes
 * back to the carrier.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/ScorerModule.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attributes.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kInProcess[] = "void vcl_ScorerModule::inProcess() const";

// Old classifiers filed scores on another scale, under these tags.
void refuseOldTags(const ebs_ObjectSSet& attributesA) {
  for (const char* const tag : {"<joy>", "<surprise>", "<sorrow>"}) {
    if (!attributesA.contains(tag)) continue;
    throw ert_Error(
        "%s:\nDetected an old tag from module BCLjoy_100.emd, "
        "BCLanger_100.emd, BCLsurprise_100.emd or BCLsorrow_100.emd. These "
        "files have been updated to pass information correctly to "
        "CLquality_100 and its successors. Please obtain the most recent copy. "
        "If you cannot find it, please ask the support team of this library. "
        "Thanks!\n",
        kInProcess);
  }
}

}  // namespace

void vcl_ScorerModule::inProcess() {
  // Both references are checked before the carrier is touched, so a module without them files no
  // score.
  const auto& selection = ebs_require<ebs_ObjectCollection>(
      attrSelection.ptr, kInProcess, "missing or invalid attrSelectionE");
  const auto& map = ebs_require<ets_ScalarMap>(scalarMap.ptr, kInProcess,
                                               "missing or invalid scalarMapE");
  epi_CommonDCR& carrier = commonDCR();
  ebs_ObjectSSet attributes;
  vcl_getAllAttributes(carrier, attributes, vde_EULER_ZYX);
  // Comes before the new score is filed, so that a refused face doesn't get one.
  refuseOldTags(attributes);
  const float score = map.map(vcl_attrVec(attributes, selection));
  carrier.confidence(score);
  if (scoreTag.length() > 0) {
    // Goes into the carrier's own set, because attributes is a local one that ends with this call.
    vcl_setAttribute(carrier.own<ebs_ObjectSSet>(epi_ATTRIBUTES), scoreTag,
                     score);
  }
}

FACE_NAMESPACE_END
