/*
 * Fills an int64 array from an ebs_IntArr by widening each element, and hands every other source
 * to the template base. The comparison is stricter than the assignment.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Int64Arr.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ebs_Int64Arr::operator=(const ebs_Object& objectA) {
  if (const auto* const intArr = ebs_cast<ebs_IntArr>(objectA)) {
    convertFrom(*intArr, [](int32 element) { return element; });
    return *this;
  }
  return ebs_TmplArrObj::operator=(objectA);
}

bool ebs_Int64Arr::operator==(const ebs_Object& objectA) const {
  // An ebs_IntArr with the same numbers can be assigned, but is not equal.
  const auto* const arr = ebs_cast<ebs_Int64Arr>(objectA);
  return arr != nullptr && std::equal(begin(), end(), arr->begin(), arr->end());
}

FACE_NAMESPACE_END
