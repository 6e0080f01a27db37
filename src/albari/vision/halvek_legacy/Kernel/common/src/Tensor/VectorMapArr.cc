/*
 * Runs a vector through a collection of maps, each taking the result of the one before. The
 * collection is held by reference object and can be assigned directly or as part of another chain.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMapArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

template <typename Self, typename Map, typename Vec>
ebs_Object& ets_TmplVectorMapArr<Self, Map, Vec>::operator=(
    const ebs_Object& objectA) {
  if (ebs_cast<ebs_ObjectCollection>(objectA) != nullptr) {
    mapArrE.set(objectA);
    return *this;
  }
  // Uses the assignment of Self for its own type, not this virtual one, which would call itself
  // again.
  return static_cast<Self&>(*this) = ebs_convert<Self>(objectA);
}

template <typename Self, typename Map, typename Vec>
void ets_TmplVectorMapArr<Self, Map, Vec>::collectivate() {
  if (mapArrE.ptr) mapArrE.ptr->collectivate();
}

template <typename Self, typename Map, typename Vec>
const Map& ets_TmplVectorMapArr<Self, Map, Vec>::map(const Vec& inA,
                                                     Vec& outA) const {
  // Makes an empty chain return its input.
  outA = inA;
  if (!mapArrE.ptr) return *this;
  const auto& maps = mapArrE.object<ebs_ObjectCollection>();
  for (int32 i = 0; i < maps.size(); ++i) {
    // The map() that returns its result is used, so no map reads and writes the same vector.
    outA = maps.elementAs<Map>(i).map(outA);
  }
  return *this;
}

// The template bodies are in this source file, so a further chain class needs its line here.
template class ets_TmplVectorMapArr<ets_VectorMapArr, ets_VectorMap,
                                    ets_FloatVec>;
template class ets_TmplVectorMapArr<ets_VectorMap2DArr, ets_VectorMap2D,
                                    ets_Float2DVec>;

FACE_NAMESPACE_END
