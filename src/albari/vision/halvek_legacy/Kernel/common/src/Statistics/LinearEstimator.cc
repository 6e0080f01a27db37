/*
 * Assigns and empties the records of a linear estimate; both assignments accept an ebs_Object only
 * if it is of a fitting class.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/LinearEstimator.h"

FACE_NAMESPACE_BEGIN

ebs_Object& est_FloatLinEstResult::operator=(const ebs_Object& objectA) {
  const auto* const result = ebs_cast<est_FloatLinEstResult>(objectA);
  if (result == nullptr) {
    throw ert_Error(
        "ebs_Object& est_FloatLinEstResult::operator=( const ebs_Object& "
        "objectA ): cannot assign class '%s'",
        objectA.classId().name);
  }
  return *this = *result;
}

void est_FloatLinEstResult::free() {
  inOffset.free();
  outOffset.free();
  matrix.free();
  aux.free();
}

ebs_Object& est_LinearEstimator::operator=(const ebs_Object& objectA) {
  // Called just for the error it raises: there are no fields to copy.
  ebs_convert<est_LinearEstimator>(objectA);
  return *this;
}

FACE_NAMESPACE_END
