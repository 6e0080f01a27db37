#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/SVM.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kernel.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// One support vector, (1, 0).
std::string svmText(const std::string& kernelRefA,
                    const std::string& coefficientsA = "2") {
  return "est_SVM 1.00\n"
         "vec arr = ets_FloatVecArr ets_FloatVecArr version = 1.00 size = 1 ( "
         "ets_FloatVec ( 1 0 ) )\n"
         "cff arr = ebs_FloatArr ( " +
         coefficientsA +
         " )\n"
         "thr = 0.5\n"
         "kernel ref = " +
         kernelRefA + "\n";
}

float mapped(const std::string& svmTextA) {
  ebs_ObjectRef ref;
  readFrom(svmTextA, ref);
  return ref.object<ets_ScalarMap>().map(floatVec({3, 4}));
}

class OtherMap : public ets_ScalarMap {
  float map(const ets_FloatVec&) const override { return 0; }
};

TEST(SVMTest, SumsKernelsOfTheSupportVectors) {
  EXPECT_EQ(mapped(svmText("NULL")), 5.5f);
  EXPECT_EQ(mapped(svmText("est_IdentityKernel 1.00")), 5.5f);
  EXPECT_EQ(mapped(svmText("est_GaussianKernel 1.00 sigma = 1")), -0.5f);
  EXPECT_EQ(est_SVM().map(floatVec({3, 4})), 0);
}

TEST(SVMTest, RefusesWhatItCannotUse) {
  EXPECT_THAT(errorOf([] { mapped(svmText("ebs_IntObj 7")); }),
              testing::HasSubstr("cannot cast 'ebs_IntObj&' to "
                                 "'ets_ScalarRelation&'"));
  est_SVM svm;
  readFrom(svmText("NULL"), svm);
  EXPECT_THAT(errorOf([&] { readFrom(svmText("NULL", ""), svm); }),
              testing::HasSubstr("0 coefficients for 1 support vectors"));
  EXPECT_EQ(svm.map(floatVec({3, 4})), 5.5f);
}

TEST(SVMTest, IsStoredAndCopiedWithItsKernel) {
  est_SVM svm;
  readFrom(svmText("est_GaussianKernel 1.00 sigma = 3"), svm);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    est_SVM other;
    readFrom(written(svm, ioType), other, ioType);
    EXPECT_EQ(written(other), written(svm));
  }
  EXPECT_TRUE(svm == est_SVM());
  EXPECT_FALSE(svm == OtherMap());
  const ebs_ObjectPtr copy = svm.clone();
  svm.free();
  EXPECT_EQ(written(svm), written(est_SVM()));
  EXPECT_THAT(written(*copy), testing::HasSubstr("sigma = 3"));
}

TEST(SVMTrainDataTest, IsStoredWithoutItsWorkingMemory) {
  est_SVMTrainData data;
  data.kernelRef.set(est_IdentityKernel());
  data.trainParam.cacheMatrix = true;
  data.vecArr.append(floatVec({1, 2}));
  data.clsArr.append(-1);
  data.workArr.append(7);
  data.alpArr.append(0.5f);
  data.errArr.append(0.25f);
  data.maxErrInd = 3;
  data.minErrInd = 4;
  data.rndSeed = 0.125f;
  data.kernelMatrix.append(floatVec({9}));
  data.thr = 2;
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    est_SVMTrainData other;
    other.workArr.append(5);
    readFrom(written(data, ioType), other, ioType);
    EXPECT_EQ(written(other), written(data));
    other = data;
    EXPECT_EQ(other.workArr[0], 5);
  }
  data.free();
  est_SVMTrainData empty;
  empty.trainParam.cacheMatrix = true;
  EXPECT_EQ(written(data), written(empty));
}

TEST(SVMTrainParamTest, HasNoLimitsAtFirst) {
  const est_SVMTrainParam param;
  EXPECT_EQ(written(param),
            "est_SVMTrainParam 1.00\nsmb = 3.40282e+38\ntol = 0.001\neps = "
            "1e-06\ncache matrix = false\nmax iterations = -1\n");
  est_SVMTrainParam other;
  other.smb = 0;
  readFrom(written(param, esm_IO_BINARY), other, esm_IO_BINARY);
  EXPECT_EQ(other.smb, 3.40282347e+38f);
}

}  // namespace

FACE_NAMESPACE_END
