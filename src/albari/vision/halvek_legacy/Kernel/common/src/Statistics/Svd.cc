#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Svd.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Svd.h"

FACE_NAMESPACE_BEGIN

void est_svd(const ets_FloatMat& matA, ets_FloatMat& uMatA, ets_FloatVec& sArrA,
             ets_FloatMat& vMatA) {
  ets_svd(matA, uMatA, sArrA, vMatA);
}

void est_symEigen(ets_FloatMat& matA, ets_FloatVec& valArrA,
                  ets_FloatMat& vecMatA, int32 firstA, int32 countA,
                  int32 zeroTailA) {
  ets_eigenSym(matA, valArrA, vecMatA, firstA, countA, zeroTailA);
}

FACE_NAMESPACE_END
