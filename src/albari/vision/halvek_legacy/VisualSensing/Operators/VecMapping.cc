/*
 * Does the arithmetic behind the vector maps: scaling to unit length, cutting out a section,
 * averaging pairs, projecting out of a sub-space, and running other maps in a chain or side by
 * side. The class templates in the header call image() with the name of the concrete class, which
 * signature() builds into the error text. The image() methods are const and return a new vector,
 * so the input is left alone. Bounds are checked before elements are touched, and bad input raises
 * ert_Error.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/VecMapping.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TextList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/SparseMat.h"

FACE_NAMESPACE_BEGIN

namespace {

std::string signature(const char* classNameA) {
  return std::string("const ets_VectorMap& ") + classNameA +
         "::map( const ets_FloatVec& inVecA, ets_FloatVec& outVecA ) const";
}

// The plain mean is right while the angles are at most half a turn apart. Beyond that it points
// the opposite way and is turned by pi, towards the side that keeps it within -pi to pi for inputs
// in that range: 3 and -3 have mean 0 but give -pi.
float meanAngle(float aA, float bA) {
  constexpr auto kHalfTurn = static_cast<float>(M_PI);
  const float mean = (aA + bA) * 0.5f;
  if (std::abs(double{bA} - aA) <= M_PI) return mean;
  return mean < 0 ? mean + kHalfTurn : mean - kHalfTurn;
}

}  // namespace

ets_FloatVec vop_UnitLength::image(const ets_FloatVec& vecA,
                                   const char*) const {
  double norm2 = 0;
  for (const float element : vecA) norm2 += element * element;
  const double norm = std::sqrt(norm2);
  // The limit avoids a division by zero and keeps 1 / norm at no more than 1e30, which a float can
  // hold.
  return norm > 1e-30 ? vecA * static_cast<float>(1 / norm) : vecA;
}

ets_FloatVec vop_Section::image(const ets_FloatVec& vecA,
                                const char* classNameA) const {
  // Counted in 64 bits, so that offs + length cannot overflow below even for a size of 2147483647.
  // An offs of 4 in 3 elements with size -1 gives -1 and raises, while an offs of 3 gives an empty
  // section.
  const int64 length = size == -1 ? int64{vecA.size()} - offs : size;
  if (offs < 0 || length < 0) {
    throw ert_Error("%s:\nno %i elements from %i on in a vector of %i",
                    signature(classNameA).c_str(), size, offs, vecA.size());
  }
  if (offs + length > vecA.size()) {
    throw ert_Error("%s:\noffs(%i) + size(%i) > inVecA.size()(%i)",
                    signature(classNameA).c_str(), offs, size, vecA.size());
  }
  return vecA.part(static_cast<int32>(length), offs);
}

ets_FloatVec vop_PairMeans::image(const ets_FloatVec& vecA,
                                  const char* classNameA) const {
  if (offs == 0) {
    throw ert_Error("%s:\noffsE == 0", signature(classNameA).c_str());
  }
  const int32 half = vecA.size() / 2;
  const int32 distance = offs == -1 ? half : offs;
  // More than half the vector apart, the pairs fit into a single block, cut short by the end: 4
  // elements 3 apart give 4 - 3 = 1 pair.
  const int32 count = distance > half ? vecA.size() - distance : half;
  // Skips the second half of each block already used up. With a distance of 2, pairs 0 to 3 start
  // at 0, 1, 4 and 5.
  const auto firstOf = [distance](int32 pairA) {
    return int64{pairA} + pairA / distance * int64{distance};
  };
  // Starts only grow, so testing the last pair covers the others. The distance is 0 only for
  // vectors of fewer than two elements with offs -1; count is then 0, and firstOf, which divides
  // by the distance, is not called.
  if (distance < 0 || count < 0 ||
      (count > 0 && firstOf(count - 1) + distance >= vecA.size())) {
    throw ert_Error("%s:\n%i elements have no pairs %i apart",
                    signature(classNameA).c_str(), vecA.size(), offs);
  }
  ets_FloatVec means;
  means.size(count, false);
  for (int32 i = 0; i < count; ++i) {
    const float* const first = vecA.data + firstOf(i);
    const float a = first[0], b = first[distance];
    means[i] = areAngles ? meanAngle(a, b) : (a + b) * 0.5f;
  }
  return means;
}

void vop_Projection::readDimension(esm_InStream& inA, const char* classNameA) {
  int32 dimension = -1;
  ebs_readField(inA, "sub space dim =", dimension);
  if (dimension == -1) return;
  throw ert_Error(
      "esm_InStream& %s::read( esm_InStream& inA ):subSpaceDim != -1 no longer "
      "supported",
      classNameA);
}

ets_FloatVec vop_Projection::image(const ets_FloatVec& vecA,
                                   const char* classNameA) const {
  const ebs_Object* const object = subSpace.object();
  if (isInside) return vecA * (object != nullptr ? 1.f : 0.f) + offset;
  ets_FloatVec rest = vecA;
  // The share is measured on vecA and not on the shrinking rest, so the rows must be of unit
  // length and at right angles to each other to leave the true remainder. Row (1, 0) turns (2, 3)
  // into (0, 3).
  const auto removeAlong = [&](const ets_FloatVec& rowA) {
    rest -= rowA * rowA.dotPrd(vecA);
  };
  if (object == nullptr) {
    throw ert_Error("%s:\nno sub-space", signature(classNameA).c_str());
  } else if (const auto* const mat = ebs_cast<ets_FloatMat>(*object)) {
    std::for_each(mat->begin(), mat->end(), removeAlong);
  } else if (const auto* const mat = ebs_cast<ets_CompactMat>(*object)) {
    ets_SparseMat rows;
    mat->expand(rows);
    for (int32 i = 0; i < rows.height(); ++i) removeAlong(rows.row(i));
  } else {
    throw ert_Error("%s:\ninvalid sub-space object '%s'",
                    signature(classNameA).c_str(), object->classId().name);
  }
  return rest + offset;
}

void vop_MapChain::readMaps(esm_InStream& inA) {
  if (!inA.isText() || inA.accept("vec map arr =")) {
    inA >> maps;
    return;
  }
  // The unlabelled list is appended map by map, so maps from an earlier read have to go first.
  maps.free();
  ebs_readTextList(inA, [&] { inA >> maps.append(); });
}

ets_FloatVec vop_MapChain::image(const ets_FloatVec& vecA, const char*) const {
  ets_FloatVec image = vecA;
  for (int32 i = 0; i < maps.size(); ++i) {
    image = maps.elementAs<ets_VectorMap>(i).map(image);
  }
  return image;
}

ets_FloatVec vop_ParallelMaps::image(const ets_FloatVec& vecA,
                                     const char*) const {
  // Every map gets vecA itself, and the lengths add up. Without maps the result is empty, unlike
  // that of a chain.
  ets_FloatVec images;
  for (int32 i = 0; i < maps.size(); ++i) {
    images.append(maps.elementAs<ets_VectorMap>(i).map(vecA));
  }
  return images;
}

FACE_NAMESPACE_END
