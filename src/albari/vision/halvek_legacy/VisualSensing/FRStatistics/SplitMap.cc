/*
 * Implements maps that copy, shift or cut a vector, two of which hand slices to other maps and
 * join the results. The slicing maps check their ranges before they write, so outVecA keeps its
 * content when that check raises. The joining maps collect in a local vector and assign it last,
 * which lets input and output be the same object.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SplitMap.h"

#include <algorithm>
#include <numeric>

FACE_NAMESPACE_BEGIN

namespace {

bool hasSlice(const ets_FloatVec& vecA, int32 offsetA, int32 sizeA) {
  // Added as int64, since an offset and a size of 2147483647 each would overflow int32. An empty
  // slice right at the end is allowed: offset 5, size 0 of five values.
  return offsetA >= 0 && sizeA >= 0 && int64{offsetA} + sizeA <= vecA.size();
}

}  // namespace

const ets_VectorMap& vfs_IdentityMap::map(const ets_FloatVec& inVecA,
                                          ets_FloatVec& outVecA) const {
  outVecA = inVecA;
  return *this;
}

const ets_VectorMap& vfs_SubVecMap::map(const ets_FloatVec& inVecA,
                                        ets_FloatVec& outVecA) const {
  // The clamps just keep the arithmetic in range; hasSlice still refuses a bad offset. For offset
  // 6 of five values, rest is 0 and 6 + 0 > 5 raises.
  const int32 rest = std::max(inVecA.size() - std::max(offset, 0), 0);
  const int32 length = size == -1 ? rest : size;
  if (!hasSlice(inVecA, offset, length)) {
    throw ert_Error(
        "%s:\ninput vector too small",
        "ets_VectorMap& vfs_SubVecMap::map( const ets_FloatVec& inVecA, "
        "ets_FloatVec& outVecA ) const");
  }
  outVecA = inVecA.part(length, offset);
  return *this;
}

const ets_VectorMap& vfs_TransVecMap::map(const ets_FloatVec& inVecA,
                                          ets_FloatVec& outVecA) const {
  outVecA = inVecA + vec;
  return *this;
}

const ets_VectorMap& vfs_SplitMap::map(const ets_FloatVec& inVecA,
                                       ets_FloatVec& outVecA) const {
  // Both slices must fit even if their map is missing and they would be left out.
  if (!hasSlice(inVecA, offset1, size1) || !hasSlice(inVecA, offset2, size2)) {
    throw ert_Error(
        "const ets_VectorMap& vfs_SplitMap::map( const ets_FloatVec& inVecA, "
        "ets_FloatVec& outVecA ) const:\ninput vector size too small");
  }
  ets_FloatVec joined;
  const auto add = [&](const ebs_ObjectRef& mapA, int32 offsetA, int32 sizeA) {
    if (!mapA.ptr) return;
    joined.append(
        mapA.object<ets_VectorMap>().map(inVecA.part(sizeA, offsetA)));
  };
  add(map1, offset1, size1);
  add(map2, offset2, size2);
  outVecA = joined;
  return *this;
}

void vfs_LocalMapArr::free() {
  sizeArr.free();
  mapArr.free();
}

const ets_VectorMap& vfs_LocalMapArr::map(const ets_FloatVec& inVecA,
                                          ets_FloatVec& outVecA) const {
  const int64 sum = std::accumulate(sizeArr.begin(), sizeArr.end(), int64{0});
  // The sum alone is not enough: sizes -1 and 6 add up to 5, yet the first is no slice. Past this
  // check, each slice lies within the vector.
  if (sum != inVecA.size() || sizeArr.countLess(0) > 0) {
    throw ert_Error(
        "%s:\n input vector size (%i) differs from local size sum (%lli)",
        "const ets_VectorMap& vfs_LocalMapArr::map( const ets_FloatVec& "
        "inVecA, ets_FloatVec& outVecA ) const",
        inVecA.size(), sum);
  }
  ets_FloatVec joined;
  int32 offset = 0;
  for (int32 i = 0; i < sizeArr.size(); ++i) {
    const ets_FloatVec slice = inVecA.part(sizeArr[i], offset);
    // Moves on before a missing map skips the rest, or the next slice would start too early.
    offset += sizeArr[i];
    if (!mapArr.element(i)) continue;
    joined.append(mapArr.elementAs<ets_VectorMap>(i).map(slice));
  }
  outVecA = joined;
  return *this;
}

FACE_NAMESPACE_END
