#include "albari/vision/halvek_legacy/VisualSensing/Converter/PluginRelator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Clusterer.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/SdkCue.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kSim =
    "virtual float vcv_RelatorPluginRelator::sim( const uint32* arr1A, int32 "
    "arr1SizeA, const uint32* arr2A, int32 arr2SizeA ) const";

struct Body {
  uint32 templateId;
  const uint32* data;
  int32 size;  // In bytes.
};

void requireClass(bool isSdkCueA) {
  if (isSdkCueA) return;
  throw ert_Error(
      "%s:\nCue relates to different object (class id mismatch)\nThis error "
      "can "
      "also occur when the relator module expects a normal header but the "
      "template actually has a compact header.\n",
      kSim);
}

Body compactBodyOf(const uint32* arrA) {
  return {arrA[1], arrA + vcv_headerWords(true),
          (evc_wordCount(arrA) - vcv_headerWords(true)) * 4};
}

Body bodyOf(const uint32* arrA, int32 numberA) {
  const auto bytes =
      static_cast<uint32>(evc_wordCount(arrA) - vcv_headerWords(false)) * 4;
  if (arrA[3] > bytes) {
    throw ert_Error("%s:cue %i body size exceeds allocated size\n", kSim,
                    numberA);
  }
  return {arrA[2], arrA + vcv_headerWords(false), static_cast<int32>(arrA[3])};
}

}  // namespace

bool vcv_RelatorPluginRelator::isCue1Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(vcv_SdkCue::staticClassId());
}

bool vcv_RelatorPluginRelator::isCue2Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(vcv_SdkCue::staticClassId());
}

int32 vcv_RelatorPluginRelator::relatorFlag() const {
  return flag != nullptr ? flag(parent) : evc_Relator::relatorFlag();
}

const evc_Clusterer* vcv_RelatorPluginRelator::clusterer() const {
  return clustererRef.ptr ? &clustererRef.object<evc_Clusterer>() : nullptr;
}

const evc_ClusterRelator* vcv_RelatorPluginRelator::clusterRelator() const {
  return clusterRelatorRef.ptr ? &clusterRelatorRef.object<evc_ClusterRelator>()
                               : nullptr;
}

void vcv_RelatorPluginRelator::setParent(const ebs_Object* objectPtrA) {
  constexpr const char* kSignature =
      "void vcv_RelatorPluginRelator::setParent( const ebs_Object* objectPtrA "
      ")";
  if (objectPtrA == nullptr) {
    throw ert_Error("%s:\nobjectPtrA == NULL", kSignature);
  }
  const auto* const other = ebs_cast<vcv_RelatorPluginRelator>(*objectPtrA);
  if (other == nullptr) {
    throw ert_Error("%s:\nobject is '%s' but must be '%s'", kSignature,
                    objectPtrA->classId().name, staticClassId().name);
  }
  parent = other->parent;
  compare = other->compare;
  flag = other->flag;
}

float vcv_RelatorPluginRelator::sim(const evc_Cue& cue1A,
                                    const evc_Cue& cue2A) const {
  return vcv_simOfSdkCues(
      *this, cue1A, cue2A,
      "float vcv_RelatorPluginRelator::sim( const evc_Cue& cue1A, const "
      "evc_Cue& cue2A ) const");
}

float vcv_RelatorPluginRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                                    const uint32* arr2A,
                                    int32 arr2SizeA) const {
  if (parent == nullptr || compare == nullptr) {
    throw ert_Error(
        "%s:\nThis plugin has no connection to a parent implementation.", kSim);
  }
  if (arr1SizeA < 2 || arr2SizeA < 2) {
    throw ert_Error("%s:\nIncorrect cue formet", kSim);
  }
  const int32 header = vcv_headerWords(compactHeader);
  const auto fits = [&](const uint32* arr, int32 size) {
    return evc_wordCount(arr) >= header && evc_wordCount(arr) <= size;
  };
  if (!fits(arr1A, arr1SizeA) || !fits(arr2A, arr2SizeA)) {
    throw ert_Error("%s:\nCorrupt cue data (size mismatch)", kSim);
  }
  const uint32 sdkCue = vcv_SdkCue::staticClassId().number;
  if (!compactHeader) requireClass(arr1A[1] == sdkCue && arr2A[1] == sdkCue);
  const Body body1 = compactHeader ? compactBodyOf(arr1A) : bodyOf(arr1A, 1);
  const Body body2 = compactHeader ? compactBodyOf(arr2A) : bodyOf(arr2A, 2);
  if (((body1.templateId ^ body2.templateId) & idMask) != 0) {
    throw ert_Error("%s:\nCues are not comparable. Cue IDs differ (%u vs. %u)",
                    kSim, body1.templateId, body2.templateId);
  }
  if (compactHeader && body1.templateId == sdkCue) {
    throw ert_Error(
        "%s:\nTemplate id (%u) appears to be incorrect.\nThis error can also "
        "occur when the relator module expects a compact header but the "
        "template actually has a normal header.\nIf you believe both modules "
        "used a compact header, please avoid using this template id value.",
        kSim, sdkCue);
  }
  const float sim = compare(parent, body1.templateId, body1.data, body1.size,
                            body2.data, body2.size);
  return simMap.ptr ? simMap.object<ets_ScalarOperator>().map(sim) : sim;
}

FACE_NAMESPACE_END
