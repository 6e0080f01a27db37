/*
 * Reads boolean arrays after their object header, with or without a size, and counts the elements
 * equal to a value.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/BoolArr.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

esm_InStream& ebs_BoolArr::read(esm_InStream& inA) {
  return ebs_readArrOrList(ebs_Object::read(inA), *this);
}

int32 ebs_BoolArr::count(bool valueA) const {
  return static_cast<int32>(std::count(begin(), end(), valueA));
}

FACE_NAMESPACE_END
