#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CodeVersion.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ebs_CodeVersion::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ebs_CodeVersion>(
             objectA,
             "ebs_Object& ebs_CodeVersion::operator=( const ebs_Object& "
             "objectA )");
}

FACE_NAMESPACE_END
