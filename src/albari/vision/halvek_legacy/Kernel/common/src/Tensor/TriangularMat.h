#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TRIANGULARMAT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TRIANGULARMAT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// Matrices with nothing above or below the diagonal, for filters and least
// squares.
//
// The flags may be null. They tell whether the result can be used; two
// functions only ever clear theirs, so that one flag can watch over several
// steps. Matrices that are not square raise, except in the Householder step.

// The lower triangular L with L * transpose of L = matA. Only clears the flag.
ets_FloatMat ets_choleskyDecompose(const ets_FloatMat& matA, bool* successPtrA);

// Sets the flag.
ets_FloatMat ets_invertLowerTriangular(const ets_FloatMat& matA,
                                       bool* successPtrA);
// Only clears the flag.
ets_FloatMat ets_invertUpperTriangular(const ets_FloatMat& matA,
                                       bool* successPtrA);

// The x with matA * x = vecA.
ets_FloatVec ets_solveUpperTriangular(const ets_FloatMat& matA,
                                      const ets_FloatVec& vecA);

// Reflects the columns of matA so that column colA becomes zero below row rowA.
// vA and wA are work space; the scaled reflection vector and the projected row
// stay in them.
void ets_householderZeroRowLeftOf(ets_FloatMat& matA, int32 colA, int32 rowA,
                                  ets_FloatMat& vA, ets_FloatMat& wA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TRIANGULARMAT_H_
