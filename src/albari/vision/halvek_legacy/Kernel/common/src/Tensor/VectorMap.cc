/*
 * Supplies the parts that vector maps share. The map() forms that return a vector make a local one
 * and pass it to the pure virtual form, so a class has to write only that one.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ets_VectorMap::operator=(const ebs_Object& objectA) {
  // Called for its check alone: an object of another kind raises, and there is no data to assign.
  ebs_convert<ets_VectorMap>(objectA);
  return *this;
}

bool ets_VectorMap::operator==(const ebs_Object& objectA) const {
  return ebs_cast<ets_VectorMap>(objectA) != nullptr;
}

ets_FloatVec ets_VectorMap::map(const ets_FloatVec& inVecA) const {
  ets_FloatVec outVec;
  map(inVecA, outVec);
  return outVec;
}

ebs_Object& ets_VectorMap2D::operator=(const ebs_Object& objectA) {
  ebs_convert<ets_VectorMap2D>(objectA);
  return *this;
}

ets_Float2DVec ets_VectorMap2D::map(const ets_Float2DVec& vecA) const {
  ets_Float2DVec out;
  map(vecA, out);
  return out;
}

ebs_Object& ets_VectorMap3D::operator=(const ebs_Object& objectA) {
  ebs_convert<ets_VectorMap3D>(objectA);
  return *this;
}

ets_Float3DVec ets_VectorMap3D::map(const ets_Float3DVec& vecA) const {
  ets_Float3DVec out;
  map(vecA, out);
  return out;
}

FACE_NAMESPACE_END
