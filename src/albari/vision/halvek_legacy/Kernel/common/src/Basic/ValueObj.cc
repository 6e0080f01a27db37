/*
 * Lets the 64-bit object take two other classes, so that 7 stays 7 and 2.9f becomes 2; everything
 * else goes to the inherited assignment.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ebs_Int64Obj::operator=(const ebs_Object& objectA) {
  if (const auto* const intObj = ebs_cast<ebs_IntObj>(objectA)) {
    value = intObj->value;
  } else if (const auto* const floatObj = ebs_cast<ebs_FloatObj>(objectA)) {
    value = ebs_toInt64(floatObj->value);
  } else {
    return ebs_TmplValueObj::operator=(objectA);
  }
  return *this;
}

FACE_NAMESPACE_END
