/*
 * Blends the answers of several maps with weights that come from the input vector. For both blends
 * the vector is prepared twice, once for the weights and once for the maps, and the output is
 * written last. vfs_KernelMap weighs any number of local maps by kernels and divides by the sum of
 * the weights, while vfs_BiMap shares a weight of 1 between two maps.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/KernelMap.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"

FACE_NAMESPACE_BEGIN

namespace {

// Takes the vector by value, as it is mapped in place and the caller needs the original for the
// other preparation.
ets_FloatVec prepared(const ebs_ObjectRef& preMapA, ets_FloatVec vecA) {
  ets_mapVector(preMapA, vecA);
  return vecA;
}

}  // namespace

// Vectors, kernels and local maps go together, as localWeights compares their counts. The fixed
// map, the bypass and the maps that prepare stay, so what is left can still be blended.
void vfs_KernelMap::free() {
  vecArr.free();
  kernelArr.free();
  mapArr.free();
}

const ets_VectorMap& vfs_KernelMap::map(const ets_FloatVec& inVecA,
                                        ets_FloatVec& outVecA) const {
  const ets_FloatVec weights = localWeights(prepared(weightPreMap, inVecA));
  const ets_FloatVec vec = prepared(mainPreMap, inVecA);
  const bool hasFixed = fixedMap.object() != nullptr;
  const float sum = weights.sum() + (hasFixed ? fixedWeight : 0) + bypassWeight;
  // Local weights 1 and 2 with a fixed weight of 1 give a scale of 1/4, and so shares of 0.25, 0.5
  // and 0.25. If the sum is not above 0, all parts become zeros instead of being divided by it.
  const float scale = sum > 0 ? 1 / sum : 0;

  ets_FloatVec joined;
  const auto join = [&](const ets_FloatVec& partA, float weightA) {
    const ets_FloatVec weighted = partA * (weightA * scale);
    if (additive) {
      joined += weighted;
    } else {
      joined.append(weighted);
    }
  };
  const auto joinMapped = [&](const ets_VectorMap& mapA, float weightA) {
    ets_FloatVec part = mapA.map(vec);
    // Done before weighting, so that the weight alone decides how much a part counts, however long
    // the map's answer is.
    if (spheric) part.normalize();
    join(part, weightA);
  };
  // If parts follow one another, this order is the layout of the output: local maps, fixed map,
  // then the vector itself.
  for (int32 i = 0; i < mapArr.size(); ++i) {
    joinMapped(mapArr.elementAs<ets_VectorMap>(i), weights[i]);
  }
  if (hasFixed) joinMapped(fixedMap.object<ets_VectorMap>(), fixedWeight);
  if (bypassWeight > 0) join(vec, bypassWeight);
  if (spheric) joined.normalize();
  outVecA = joined;
  return *this;
}

ets_FloatVec vfs_KernelMap::localWeights(const ets_FloatVec& vecA) const {
  const int32 count = mapArr.size();
  if (vecArr.size() < count || (kernelArr.size() == 0 && count > 0)) {
    throw ert_Error(
        "%s:\n%i maps, but only %i reference vectors and %i kernels",
        "const ets_VectorMap& vfs_KernelMap::map( const ets_FloatVec& inVecA, "
        "ets_FloatVec& outVecA ) const",
        count, vecArr.size(), kernelArr.size());
  }
  ets_FloatVec weights;
  weights.size(count, false);
  for (int32 i = 0; i < count; ++i) {
    // With 2 kernels and 4 maps, the maps use kernels 0, 1, 1 and 1.
    const int32 kernel = std::min(i, kernelArr.size() - 1);
    weights[i] = kernelArr.elementAs<ets_ScalarRelation>(kernel).relation(
        vecA, vecArr[i]);
  }
  return weights;
}

float vfs_KernelScalarMap::map(const ets_FloatVec& inVecA) const {
  return kernel.object<ets_ScalarRelation>().relation(inVecA, vec);
}

// Without these three, map raises until they are set again.
void vfs_BiMap::free() {
  scalarMap = ebs_ObjectRef();
  mapQ = ebs_ObjectRef();
  mapR = ebs_ObjectRef();
}

const ets_VectorMap& vfs_BiMap::map(const ets_FloatVec& inVecA,
                                    ets_FloatVec& outVecA) const {
  constexpr char kSignature[] =
      "const ets_VectorMap& vfs_BiMap::map( const ets_FloatVec& inVecA, "
      "ets_FloatVec& outVecA ) const";
  const auto& weigh = ebs_require<ets_ScalarMap>(
      scalarMap.ptr, kSignature, "Missing or incorrect scalar map");
  const auto& q = ebs_require<ets_VectorMap>(
      mapQ.ptr, kSignature, "Missing or incorrect vector map 1");
  const auto& r = ebs_require<ets_VectorMap>(
      mapR.ptr, kSignature, "Missing or incorrect vector map 2");
  const float weight = weigh.map(prepared(weightPreMap, inVecA));
  const ets_FloatVec vec = prepared(mainPreMap, inVecA);
  // A weight of 0.25 takes a quarter of Q and three quarters of R. The weight is not limited to 0
  // to 1: at 1.5, R counts -0.5.
  outVecA = weight * q.map(vec) + (1 - weight) * r.map(vec);
  return *this;
}

FACE_NAMESPACE_END
