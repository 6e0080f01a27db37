#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Svd.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(SvdTest, DecomposesMatrices) {
  ets_FloatMat u, v;
  ets_FloatVec s;
  est_svd(floatMat({{3, 0}, {4, 5}}), u, s, v);
  EXPECT_EQ(s, floatVec({6.708204f, 2.236068f}));
  ets_FloatMat symmetric = floatMat({{3, 0, 0}, {0, 1, 0}, {0, 0, 2}});
  est_symEigen(symmetric, s, v, 1, 2, 0);
  EXPECT_EQ(s, floatVec({2, 1}));
}

}  // namespace

FACE_NAMESPACE_END
