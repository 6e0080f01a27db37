#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CASTPTR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CASTPTR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// What a pointer holds, as a T. Null if that is no T, or if it holds nothing.
template <typename T>
T* ebs_cast(const ebs_ObjectPtr& ptrA) {
  return ptrA ? ebs_cast<T>(*ptrA) : nullptr;
}

// The same for what a file has to name. Raises, in the name of a function, what
// is wrong in place of null.
template <typename T>
T& ebs_require(const ebs_ObjectPtr& ptrA, const char* signatureA,
               const char* faultA) {
  T* const object = ebs_cast<T>(ptrA);
  if (object == nullptr) throw ert_Error("%s:\n%s", signatureA, faultA);
  return *object;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CASTPTR_H_
