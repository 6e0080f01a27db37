#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Components.h"

FACE_NAMESPACE_BEGIN

ets_Float2DAlt::ets_Float2DAlt(const ets_Float3DAlt& altA)
    : mat(altA.mat.m[0][0], altA.mat.m[0][1], altA.mat.m[1][0],
          altA.mat.m[1][1]),
      vec(altA.vec) {}

ebs_Object& ets_Float2DAlt::operator=(const ebs_Object& objectA) {
  if (const auto* altPtr = ebs_cast<ets_Float3DAlt>(objectA)) {
    return *this = ets_Float2DAlt(*altPtr);
  }
  return *this = ebs_convert<ets_Float2DAlt>(objectA);
}

bool ets_Float2DAlt::operator==(const ebs_Object& objectA) const {
  const auto* altPtr = ebs_cast<ets_Float2DAlt>(objectA);
  return altPtr != nullptr && vec == altPtr->vec && mat == altPtr->mat;
}

esm_OutStream& ets_Float2DAlt::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  return ets_writeAlt(outA, mat, vec);
}

esm_InStream& ets_Float2DAlt::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  return ets_readAlt(inA, mat, vec);
}

const ets_VectorMap2D& ets_Float2DAlt::map(const ets_Float2DVec& inA,
                                           ets_Float2DVec& outA) const {
  outA = mat.mapVec(inA) + vec;
  return *this;
}

ets_Float2DAlt& ets_Float2DAlt::setIdentity() {
  return *this = ets_Float2DAlt({}, {1, 0, 0, 1});
}

ets_Float2DAlt& ets_Float2DAlt::setRotation(float angleA,
                                            const ets_Float2DVec& centerA) {
  mat.setRotation(angleA);
  vec = centerA - mat.mapVec(centerA);
  return *this;
}

ets_Float2DAlt& ets_Float2DAlt::setScale(float scaleA,
                                         const ets_Float2DVec& centerA) {
  return *this =
             ets_Float2DAlt(centerA - centerA * scaleA, {scaleA, 0, 0, scaleA});
}

ets_Float2DAlt& ets_Float2DAlt::invert() {
  mat.invert();
  vec = -mat.mapVec(vec);
  return *this;
}

FACE_NAMESPACE_END
