/*
 * Gives objects in the plane their defaults: assignment passes through ebs_convert and copies
 * nothing itself, and painting raises unless overridden.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Object2D.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ege_Object2D::operator=(const ebs_Object& objectA) {
  ebs_convert<ege_Object2D>(objectA);
  return *this;
}

void ege_Object2D::paint(const egr_Graphics&, int32, int32) const {
  throw ert_NotImplementedError(
      "ege_Object2D::paint( egr_Graphics&, int32, int32 ): not implemented");
}

FACE_NAMESPACE_END
