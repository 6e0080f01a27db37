/*
 * Keeps a matrix as one span per row with the column where it begins, and multiplies by reading
 * only the part of the vector under each span. Rows come in dense and are trimmed, or come from a
 * stream and are checked against the width; the products rely on this and do not check again. The
 * compact matrix has the same layout with packed spans and expands into the sparse one, which
 * expands into a dense one. Both read members fill a local matrix and assign it last, so a failed
 * read leaves the target as it was.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/SparseMat.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;
// Counts elements, not bytes: 2^26 floats of 4 bytes each.
constexpr int64 kMaxDenseSize = 1 << 26;  // 256 MiB.

// The stream form of both matrices, which differ in the array that holds the
// spans.
template <typename Mat, typename SpanArr>
esm_OutStream& writeMat(esm_OutStream& outA, const Mat& matA,
                        const SpanArr& vecArrA, const ebs_IntArr& offsArrA) {
  matA.ebs_Object::write(outA);
  ebs_writeVersion(outA, matA.classId(), kVersion, true);
  if (!outA.isText())
    return outA << matA.width() << matA.height() << vecArrA << offsArrA;
  return outA << "width =    " << matA.width()
              << "\nheight =   " << matA.height() << "\nvec arr =  " << vecArrA
              << "\noffs arr = " << offsArrA << "\n";
}

// Takes the parts in the order of writeMat without checking that they fit together. That is left
// to requireSpansInside, as the compact matrix must first get its spans out of the collection.
template <typename SpanArr>
void readMat(esm_InStream& inA, ets_VectorMap& matA, int32& widthA,
             int32& heightA, SpanArr& vecArrA, ebs_IntArr& offsArrA) {
  matA.ebs_Object::read(inA);
  ebs_version(inA, matA.classId(), kVersion, true);
  ebs_readField(inA, "width =", widthA);
  ebs_readField(inA, "height =", heightA);
  ebs_readField(inA, "vec arr =", vecArrA);
  ebs_readField(inA, "offs arr =", offsArrA);
}

// Products take it from the spans how much of a vector they read.
template <typename SpanArr>
void requireSpansInside(const esm_InStream& inA, int32 widthA, int32 heightA,
                        const SpanArr& vecArrA, const ebs_IntArr& offsArrA) {
  // The counts come first because the loop indexes both arrays up to heightA. They also rule out a
  // negative height.
  bool inside =
      widthA >= 0 && vecArrA.size() == heightA && offsArrA.size() == heightA;
  for (int32 i = 0; inside && i < heightA; ++i) {
    // Subtracts instead of adding offset and size, which could overflow int32. With width 3 and a
    // span of 2 the limit is 1, so offset 1 passes and 2147483647 fails.
    inside = offsArrA[i] >= 0 && offsArrA[i] <= widthA - vecArrA[i].size();
  }
  if (inside) return;
  inA.raiseParseError("rows do not fit into a matrix of width %i and height %i",
                      widthA, heightA);
}

// Files can claim any width, which costs nothing until zeros are stored.
void requireFitsDense(const char* functionA, int32 widthA, int32 heightA) {
  // Multiplied in 64 bits, since a width of 2000000000 and a height of 2 already exceed int32.
  if (int64{widthA} * heightA <= kMaxDenseSize) return;
  throw ert_Error("%s:\na dense matrix of %i x %i elements is too large",
                  functionA, widthA, heightA);
}

}  // namespace

ebs_Object& ets_SparseMat::operator=(const ebs_Object& objectA) {
  const auto* matPtr = ebs_cast<ets_FloatMat>(objectA);
  if (matPtr == nullptr) {
    return *this = ebs_convert<ets_SparseMat>(objectA);
  }
  // Each row goes through row(), so the conversion also drops tiny elements at the ends, not just
  // zeros.
  ets_SparseMat mat;
  mat.size(matPtr->width(), matPtr->height());
  for (int32 i = 0; i < mat.heightE; ++i) mat.row(i, (*matPtr)[i]);
  return *this = mat;
}

esm_OutStream& ets_SparseMat::write(esm_OutStream& outA) const {
  return writeMat(outA, *this, vecArrE, offsArrE);
}

esm_InStream& ets_SparseMat::read(esm_InStream& inA) {
  ets_SparseMat mat;
  readMat(inA, mat, mat.widthE, mat.heightE, mat.vecArrE, mat.offsArrE);
  requireSpansInside(inA, mat.widthE, mat.heightE, mat.vecArrE, mat.offsArrE);
  *this = mat;
  return inA;
}

void ets_SparseMat::size(int32 widthA, int32 heightA) {
  widthE = widthA;
  heightE = heightA;
  // Drops the old spans, so that each row starts with an empty span at column 0, which stands for
  // zeros.
  vecArrE.clear();
  vecArrE.size(heightA, false);
  offsArrE.size(heightA, false);
  offsArrE.fill(0);
}

void ets_SparseMat::row(int32 indexA, const ets_FloatVec& vecA) {
  constexpr char kFunction[] =
      "ets_FloatVec ets_SparseMat::row( int32 indexA, const ets_FloatVec& vecA "
      ")";
  if (indexA < 0 || indexA >= heightE) {
    throw ert_Error("%s:\nindexA is out of range", kFunction);
  }
  if (vecA.size() != widthE)
    throw ert_Error("%s:\nvecA has wrong size", kFunction);
  // The scale is one over the root mean square of the row, as sqrt(width) / norm. A row of zeros
  // has none and gets 0, so that nothing in it matters.
  const float norm = vecA.norm();
  const float scale =
      norm == 0
          ? 0
          : static_cast<float>(std::sqrt(static_cast<double>(widthE)) / norm);
  // The comparison is negated so that NaN counts as mattering. A NaN in the row makes norm and
  // scale NaN as well, and the whole row is kept.
  const auto matters = [scale](float elementA) {
    return !(std::abs(scale * elementA) < 1e-5);
  };

  // Trims from both ends only; small elements in between stay. (0, 0, 5, 0, 7, 0) gives first = 2
  // and end = 5, so the span is 5, 0, 7. In a row of zeros, first runs up to widthE and the span
  // is empty with the width as its offset, which the check in read accepts.
  int32 first = 0;
  while (first < widthE && !matters(vecA[first])) ++first;
  int32 end = widthE;
  while (end > first && !matters(vecA[end - 1])) --end;
  // The length comes before the start.
  vecArrE[indexA] = vecA.part(end - first, first);
  offsArrE[indexA] = first;
}

ets_FloatVec ets_SparseMat::row(int32 indexA) const {
  // Checked before anything is allocated, with the row as a matrix of height 1.
  requireFitsDense("ets_FloatVec ets_SparseMat::row( int32 indexA ) const",
                   widthE, 1);
  ets_FloatVec vec;
  vec.size(widthE, false);
  vec.fill(0);
  const ets_FloatVec& span = vecArrE[indexA];
  std::copy(span.begin(), span.end(), vec.begin() + offsArrE[indexA]);
  return vec;
}

void ets_SparseMat::expand(ets_FloatMat& matA) const {
  // Comes before matA is resized, so a refused matrix leaves matA unchanged.
  requireFitsDense("void ets_SparseMat::expand( ets_FloatMat& matA ) const",
                   widthE, heightE);
  matA.size(widthE, heightE);
  for (int32 i = 0; i < heightE; ++i) matA[i] = row(i);
}

const ets_VectorMap& ets_SparseMat::map(const ets_FloatVec& inVecA,
                                        ets_FloatVec& outVecA) const {
  if (inVecA.size() != widthE) {
    throw ert_Error(
        "const ets_VectorMap& ets_SparseMat::map( const ets_FloatVec& inVecA, "
        "ets_FloatVec& "
        "outVecA ) const:\ninVecA has wrong size");
  }
  // The image is built aside, so outVecA may be the same vector as inVecA.
  ets_FloatVec image;
  image.size(heightE, false);
  for (int32 i = 0; i < heightE; ++i) {
    const ets_FloatVec& span = vecArrE[i];
    // What lies outside the span would only add zeros. Offset plus span size never exceeds widthE,
    // which keeps the read inside inVecA.
    image[i] =
        ebs_dotProduct(span.data, inVecA.data + offsArrE[i], span.size());
  }
  outVecA = image;
  return *this;
}

ebs_Object& ets_CompactMat::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_CompactMat>(objectA);
}

// In files, the spans are objects of a collection.
esm_OutStream& ets_CompactMat::write(esm_OutStream& outA) const {
  // Wraps each span in an element of the collection, so that writeMat can stream it like any other
  // array.
  ebs_ObjectArr objectArr;
  objectArr.setSize(heightE);
  for (int32 i = 0; i < heightE; ++i) objectArr[i].set(vecArrE[i]);
  return writeMat(outA, *this, objectArr, offsArrE);
}

esm_InStream& ets_CompactMat::read(esm_InStream& inA) {
  ets_CompactMat mat;
  ebs_ObjectArr objectArr;
  readMat(inA, mat, mat.widthE, mat.heightE, objectArr, mat.offsArrE);
  // Sized by the objects that were read, since heightE is not yet checked against them.
  mat.vecArrE.size(objectArr.size(), false);
  for (int32 i = 0; i < objectArr.size(); ++i)
    mat.vecArrE[i] = objectArr[i].object<ets_CompactVec>();
  requireSpansInside(inA, mat.widthE, mat.heightE, mat.vecArrE, mat.offsArrE);
  *this = mat;
  return inA;
}

// Fills the spans of matA directly, as a friend, and not through row(). Nothing is trimmed again:
// offsets and lengths stay the same even where a span ends in zeros. size() must come first, since
// it resets spans and offsets.
void ets_CompactMat::expand(ets_SparseMat& matA) const {
  matA.size(widthE, heightE);
  matA.offsArrE = offsArrE;
  for (int32 i = 0; i < heightE; ++i) vecArrE[i].expand(matA.vecArrE[i]);
}

const ets_VectorMap& ets_CompactMat::map(const ets_FloatVec& inVecA,
                                         ets_FloatVec& outVecA) const {
  if (inVecA.size() != widthE) {
    throw ert_Error(
        "const ets_VectorMap& ets_CompactMat::map( const ets_FloatVec& inVecA, "
        "ets_FloatVec& "
        "outVecA ) const:\ninVecA has wrong size %i - it should be %i",
        inVecA.size(), widthE);
  }
  ets_FloatVec image;
  image.size(heightE, false);
  for (int32 i = 0; i < heightE; ++i) {
    // Passes no length: the packed span knows its own, and the check in read has made sure that
    // inVecA reaches that far.
    image[i] = vecArrE[i].dotProduct(inVecA.data + offsArrE[i]);
  }
  outVecA = image;
  return *this;
}

FACE_NAMESPACE_END
