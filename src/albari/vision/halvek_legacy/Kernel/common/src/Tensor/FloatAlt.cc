/*
 * Applies, streams and converts affine maps that consist of a matrix and a translation. Mapping
 * and streaming are written once as a template over the matrix type, while assignment and release
 * belong to the single classes. Conversions copy the translation and leave the matrix to its own
 * assignment operator.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatAlt.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Components.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

}  // namespace

template <typename Mat>
esm_OutStream& ets_TmplAlt<Mat>::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, classId(), kVersion, true);
  return ets_writeAlt(outA, mat, vec);
}

template <typename Mat>
esm_InStream& ets_TmplAlt<Mat>::read(esm_InStream& inA) {
  // Base part, version and fields follow in the order in which write() puts them out.
  ebs_Object::read(inA);
  ebs_version(inA, classId(), kVersion, true);
  return ets_readAlt(inA, mat, vec);
}

template <typename Mat>
const ets_VectorMap& ets_TmplAlt<Mat>::map(const ets_FloatVec& inVecA,
                                           ets_FloatVec& outVecA) const {
  // A matrix with the single element 2 and the translation 1 maps 3 to 7.
  outVecA = mat.map(inVecA) + vec;
  return *this;
}

ebs_Object& ets_FloatAlt::operator=(const ebs_Object& objectA) {
  if (const auto* altPtr = ebs_cast<ets_SparseAlt>(objectA)) {
    // As an ebs_Object the matrix goes to the converting assignment of ets_FloatMat, which expands
    // it to dense rows.
    mat = static_cast<const ebs_Object&>(altPtr->mat);
    vec = altPtr->vec;
  } else if (const auto* altPtr = ebs_cast<ets_CompactAlt>(objectA)) {
    mat = static_cast<const ebs_Object&>(altPtr->mat);
    vec = altPtr->vec;
  } else {
    *this = ebs_convert<ets_FloatAlt>(objectA);
  }
  return *this;
}

bool ets_FloatAlt::operator==(const ebs_Object& objectA) const {
  const auto* altPtr = ebs_cast<ets_FloatAlt>(objectA);
  return altPtr != nullptr && mat == altPtr->mat && vec == altPtr->vec;
}

void ets_FloatAlt::free() {
  mat.free();
  vec.free();
}

ebs_Object& ets_SparseAlt::operator=(const ebs_Object& objectA) {
  if (const auto* altPtr = ebs_cast<ets_FloatAlt>(objectA)) {
    // The reverse way: the sparse matrix converts the dense one itself.
    mat = static_cast<const ebs_Object&>(altPtr->mat);
    vec = altPtr->vec;
    return *this;
  }
  return *this = ebs_convert<ets_SparseAlt>(objectA);
}

void ets_SparseAlt::free() {
  mat.free();
  vec.free();
}

ebs_Object& ets_CompactAlt::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_CompactAlt>(objectA);
}

// The template members are defined in this source file, so a further matrix type needs its own
// instantiation here.
template class ets_TmplAlt<ets_FloatMat>;
template class ets_TmplAlt<ets_SparseMat>;
template class ets_TmplAlt<ets_CompactMat>;

FACE_NAMESPACE_END
