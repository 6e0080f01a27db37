#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SVD_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SVD_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// Singular values: matA = uA * diag( wA ) * transpose of vA. matA has m rows
// and n columns, uA as well; vA is n x n, and the n values in wA decrease.
// Where a value is 0, so is the column of uA.
void ets_svd(const ets_FloatMat& matA, ets_FloatMat& uA, ets_FloatVec& wA,
             ets_FloatMat& vA);

// Eigenvalues, decreasing, and eigenvectors, as rows, of a symmetric matrix,
// which is destroyed. It is taken for a covariance: values below 0 count as 0.
//
// firstA and countA select a part of the values, all from firstA on when countA
// is -1; a part may lack values whose vectors could not be told apart.
// zeroCountA forces so many of the smallest values to 0.
void ets_eigenSym(ets_FloatMat& matA, ets_FloatVec& valuesA,
                  ets_FloatMat& vectorsA, int32 firstA = 0, int32 countA = -1,
                  int32 zeroCountA = 0);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SVD_H_
