/*
 * Replaces a vector by its image under a referenced map, or leaves it alone when the reference is
 * null.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

void ets_mapVector(const ebs_ObjectRef& vectorMapA, ets_FloatVec& vecA) {
  if (vectorMapA.ptr) vecA = vectorMapA.object<ets_VectorMap>().map(vecA);
}

FACE_NAMESPACE_END
