#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_SVD_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_SVD_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// The decompositions of Tensor/Svd.h, under the names that they have in this
// library.

// matA = uMatA * diag( sArrA ) * transpose of vMatA.
void est_svd(const ets_FloatMat& matA, ets_FloatMat& uMatA, ets_FloatVec& sArrA,
             ets_FloatMat& vMatA);

// Eigenvalues and, as rows, eigenvectors of a symmetric matrix, which is
// destroyed.
void est_symEigen(ets_FloatMat& matA, ets_FloatVec& valArrA,
                  ets_FloatMat& vecMatA, int32 firstA, int32 countA,
                  int32 zeroTailA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_SVD_H_
