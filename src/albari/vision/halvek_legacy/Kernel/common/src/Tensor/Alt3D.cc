#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Components.h"

FACE_NAMESPACE_BEGIN

ets_Float3DAlt::ets_Float3DAlt(const ets_Float2DAlt& altA)
    : mat(altA.mat.m[0][0], altA.mat.m[0][1], 0,  //
          altA.mat.m[1][0], altA.mat.m[1][1], 0,  //
          0, 0, 1),
      vec(altA.vec) {}

ebs_Object& ets_Float3DAlt::operator=(const ebs_Object& objectA) {
  if (const auto* altPtr = ebs_cast<ets_Float2DAlt>(objectA)) {
    return *this = ets_Float3DAlt(*altPtr);
  }
  return *this = ebs_convert<ets_Float3DAlt>(objectA);
}

bool ets_Float3DAlt::operator==(const ebs_Object& objectA) const {
  const auto* altPtr = ebs_cast<ets_Float3DAlt>(objectA);
  return altPtr != nullptr && vec == altPtr->vec && mat == altPtr->mat;
}

esm_OutStream& ets_Float3DAlt::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  return ets_writeAlt(outA, mat, vec);
}

esm_InStream& ets_Float3DAlt::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  if (!inA.isText() || !inA.lookAhead("center"))
    return ets_readAlt(inA, mat, vec);
  ets_Float3DVec center;
  float scale = 0;
  inA.expect("center =");
  center.read(inA);
  inA.expect("scale =");
  inA >> scale;
  setScale(scale, center);
  return inA;
}

ets_Float3DVec ets_Float3DAlt::mapVec(const ets_Float3DVec& vecA) const {
  const auto coordinate = [&vecA](float offsetA, const float* rowA) {
    return offsetA + rowA[0] * vecA.x + rowA[1] * vecA.y + rowA[2] * vecA.z;
  };
  return {coordinate(vec.x, mat.m[0]), coordinate(vec.y, mat.m[1]),
          coordinate(vec.z, mat.m[2])};
}

const ets_VectorMap3D& ets_Float3DAlt::map(const ets_Float3DVec& inA,
                                           ets_Float3DVec& outA) const {
  outA = mat.mapVec(inA) + vec;
  return *this;
}

ets_Float3DAlt& ets_Float3DAlt::setIdentity() {
  return *this = ets_Float3DAlt({}, ets_Float3DMat().setIdentity());
}

ets_Float3DAlt& ets_Float3DAlt::setScale(float scaleA,
                                         const ets_Float3DVec& centerA) {
  mat.setIdentity() *= scaleA;
  vec = centerA - mat.mapVec(centerA);
  return *this;
}

ets_Float3DAlt& ets_Float3DAlt::invert() {
  mat.invert();
  vec = -mat.mapVec(vec);
  return *this;
}

FACE_NAMESPACE_END
