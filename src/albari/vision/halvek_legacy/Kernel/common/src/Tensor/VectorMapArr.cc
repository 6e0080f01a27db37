#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMapArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Map, typename Vec>
void applyMaps(const ebs_ObjectRef& mapArrA, Vec& vecA) {
  if (!mapArrA.ptr) return;
  const auto& maps = mapArrA.object<ebs_ObjectCollection>();
  for (int32 i = 0; i < maps.size(); ++i) {
    vecA = maps.elementAs<Map>(i).map(vecA);
  }
}

}  // namespace

ebs_Object& ets_VectorMapArr::operator=(const ebs_Object& objectA) {
  if (ebs_cast<ebs_ObjectCollection>(objectA) != nullptr) {
    mapArrE.set(objectA);
    return *this;
  }
  return *this = ebs_convert<ets_VectorMapArr>(objectA);
}

void ets_VectorMapArr::collectivate() {
  if (mapArrE.ptr) mapArrE.ptr->collectivate();
}

const ets_VectorMap& ets_VectorMapArr::map(const ets_FloatVec& inVecA,
                                           ets_FloatVec& outVecA) const {
  outVecA = inVecA;
  applyMaps<ets_VectorMap>(mapArrE, outVecA);
  return *this;
}

ebs_Object& ets_VectorMap2DArr::operator=(const ebs_Object& objectA) {
  if (ebs_cast<ebs_ObjectCollection>(objectA) != nullptr) {
    mapArrE.set(objectA);
    return *this;
  }
  return *this = ebs_convert<ets_VectorMap2DArr>(objectA);
}

void ets_VectorMap2DArr::collectivate() {
  if (mapArrE.ptr) mapArrE.ptr->collectivate();
}

const ets_VectorMap2D& ets_VectorMap2DArr::map(const ets_Float2DVec& inA,
                                               ets_Float2DVec& outA) const {
  outA = inA;
  applyMaps<ets_VectorMap2D>(mapArrE, outA);
  return *this;
}

FACE_NAMESPACE_END
