/*
 * Gives objects in space their defaults: assignment that copies nothing itself, a version line
 * when stored, and painting that raises.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Object3D.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ege_Object3D::operator=(const ebs_Object& objectA) {
  ebs_convert<ege_Object3D>(objectA);
  return *this;
}

esm_OutStream& ege_Object3D::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  // Has to match read in order, class id and version, with the part of ebs_Object first, or stored
  // data cannot be read back.
  ebs_writeVersionLine(outA, ege_Object3D::staticClassId(), 100);
  return outA;
}

esm_InStream& ege_Object3D::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_readVersionLine(inA, ege_Object3D::staticClassId(), 100);
  return inA;
}

void ege_Object3D::paint(const egr_Graphics&, int32, int32) const {
  throw ert_NotImplementedError(
      "ege_Object3D::paint( egr_Graphics&, int32, int32 ): not implemented");
}

FACE_NAMESPACE_END
