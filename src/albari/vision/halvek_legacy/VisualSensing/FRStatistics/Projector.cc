/*
 * Projects vectors onto a basis by adding up dot products times basis vectors. vfs_Projector does
 * it with the rows of a matrix; vfs_LdpMap takes a mixed array of objects, which basisVec turns
 * into float vectors one at a time, and weighs each part. Both collect the result in a local sum
 * and assign it last, so that the input may also be the output.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Projector.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"

FACE_NAMESPACE_BEGIN

namespace {

ets_FloatVec zeros(int32 sizeA) {
  ets_FloatVec vec;
  vec.size(sizeA, false);
  vec.fill(0);
  return vec;
}

// Null for objects of other classes. Compact vectors are expanded.
const ets_FloatVec* basisVec(const ebs_ObjectPtr& elementA,
                             ets_FloatVec& expandedA) {
  if (!elementA) return nullptr;
  if (const auto* const compact = ebs_cast<ets_CompactVec>(*elementA)) {
    compact->expand(expandedA);
    return &expandedA;
  }
  return ebs_cast<ets_FloatVec>(*elementA);
}

// Only the first element counts. It is 0 for an empty basis or a first element that is no vector.
int32 dimension(const ebs_ObjectArr& basisA) {
  if (basisA.size() == 0) return 0;
  ets_FloatVec expanded;
  const ets_FloatVec* const vec = basisVec(basisA.element(0), expanded);
  return vec != nullptr ? vec->size() : 0;
}

}  // namespace

ebs_Object& vfs_Projector::operator=(const ebs_Object& objectA) {
  if (const auto* mat = ebs_cast<ets_FloatMat>(objectA)) {
    basis = *mat;
    return *this;
  }
  // For a vfs_Projector, the implicit copy assignment is the better match, so this one does not
  // call itself.
  return *this = ebs_convert<vfs_Projector>(objectA);
}

const ets_VectorMap& vfs_Projector::map(const ets_FloatVec& inVecA,
                                        ets_FloatVec& outVecA) const {
  ets_FloatVec sum = zeros(basis.width());
  for (const ets_FloatVec& vec : basis) sum += vec * vec.dotPrd(inVecA);
  outVecA = sum;
  return *this;
}

esm_InStream& vfs_LdpMap::read(esm_InStream& inA) {
  ets_VectorMap::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  // Before 1.02, the basis was stored as an array of float vectors. It comes first in the stream,
  // so it is read before forFields, which leaves the field out for such versions.
  if (version < 102) {
    ets_FloatVecArr vecs;
    reader("vec arr =", vecs);
    basis.free();
    for (const ets_FloatVec& vec : vecs) basis.append().set(vec);
  }
  forFields(*this, reader);
  return inA;
}

const ets_VectorMap& vfs_LdpMap::map(const ets_FloatVec& inVecA,
                                     ets_FloatVec& outVecA) const {
  constexpr char kSignature[] =
      "const ets_VectorMap& vfs_LdpMap::map( const ets_FloatVec& inVecA, "
      "ets_FloatVec& outVecA ) const";
  if (inVecA.size() != dimension(basis)) {
    throw ert_Error("%s:\ninVecA.size() (%i) != inDimL (%i)", kSignature,
                    inVecA.size(), dimension(basis));
  }
  // More weights than vectors are accepted.
  if (weights.size() != 0 && weights.size() < basis.size()) {
    throw ert_Error("%s:\n%i weights for %i vectors", kSignature,
                    weights.size(), basis.size());
  }
  // How much to add of a part; the whole vector has each part once already.
  const auto share = [this](float weightA) {
    if (complementary) return -weightA;
    return bijective ? weightA - 1 : weightA;
  };
  const bool startsWhole = complementary || bijective;
  ets_FloatVec sum = startsWhole ? inVecA : zeros(inVecA.size());
  ets_FloatVec expanded;
  for (int32 i = 0; i < basis.size(); ++i) {
    const ets_FloatVec* const vec = basisVec(basis.element(i), expanded);
    // An ignored element still uses up its weight, as i counts both.
    if (vec == nullptr) continue;
    const float weight = weights.size() == 0 ? 1 : weights[i];
    sum += *vec * (vec->dotPrd(inVecA) * share(weight));
  }
  outVecA = sum + translation;
  return *this;
}

FACE_NAMESPACE_END
