/*
 * Holds the maps with code of their own: the identity, the expansions into products of two and
 * three elements, and the assignment of a collection to a chain. The expansions work out the
 * number of terms, let vecOf check it and make room, then fill that room in a fixed order.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/VecMaps.h"

FACE_NAMESPACE_BEGIN

namespace {

// That is a quarter of a gigabyte.
constexpr double kMostTerms = 1 << 26;

ets_FloatVec vecOf(double sizeA) {
  // Compared as a double before the cast, since the count for a long vector would not fit into an
  // int32.
  if (sizeA > kMostTerms) {
    throw ert_Error("ets_FloatVec vecOf( double sizeA ):\nno room for %g terms",
                    sizeA);
  }
  ets_FloatVec vec;
  vec.size(static_cast<int32>(sizeA), false);
  return vec;
}

}  // namespace

ebs_Object& vop_IdentityVecMap::operator=(const ebs_Object& objectA) {
  ebs_convert<vop_IdentityVecMap>(objectA);
  return *this;
}

ets_FloatVec vop_IdentityVecMap::map(const ets_FloatVec& inVecA) const {
  return inVecA;
}

const ets_VectorMap& vop_IdentityVecMap::map(const ets_FloatVec& inVecA,
                                             ets_FloatVec& outVecA) const {
  outVecA = inVecA;
  return *this;
}

const ets_VectorMap& vop_SquVecMap::map(const ets_FloatVec& inVecA,
                                        ets_FloatVec& outVecA) const {
  const double size = inVecA.size();
  // Two elements give 3 * 4 / 2 = 6 terms, just as many as the loops write.
  ets_FloatVec terms = vecOf((size + 1) * (size + 2) / 2);
  float* term = terms.begin();
  *term++ = 1;
  for (const float* a = inVecA.begin(); a != inVecA.end(); ++a) {
    *term++ = *a;
    for (const float* b = a; b != inVecA.end(); ++b) *term++ = *a * *b;
  }
  outVecA = terms;
  return *this;
}

const ets_VectorMap& vop_CubVecMap::map(const ets_FloatVec& inVecA,
                                        ets_FloatVec& outVecA) const {
  const double size = inVecA.size();
  ets_FloatVec terms = vecOf((size + 1) * (size + 2) * (size + 3) / 6);
  float* term = terms.begin();
  *term++ = 1;
  for (const float* a = inVecA.begin(); a != inVecA.end(); ++a) {
    *term++ = *a;
    for (const float* b = a; b != inVecA.end(); ++b) {
      const float product = *a * *b;
      *term++ = product;
      for (const float* c = b; c != inVecA.end(); ++c) *term++ = product * *c;
    }
  }
  // Handed over only at the end, because outVecA may be the very vector that is being read.
  outVecA = terms;
  return *this;
}

ebs_Object& vop_VecMapArrChnVecMap::operator=(const ebs_Object& objectA) {
  if (const auto* const collection = ebs_cast<ebs_ObjectCollection>(objectA)) {
    // Replaces the maps held so far. Other objects go to the assignment of the record, which
    // raises if the class does not fit.
    maps.assign(*collection, ebs_CLONE);
    return *this;
  }
  return ebs_TmplRecord::operator=(objectA);
}

FACE_NAMESPACE_END
