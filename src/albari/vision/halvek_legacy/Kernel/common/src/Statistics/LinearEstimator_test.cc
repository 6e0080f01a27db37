/*
 * Checks which parts of a linear estimate survive storing, copying and freeing. Files and
 * comparisons cover the offsets and the matrix, while copies also take count and aux along.
 * est_LinearEstimator has no fields, so only its header and its refusal of other classes are
 * checked.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/LinearEstimator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Gives every field a value of its own, so that a lost or swapped one shows.
est_FloatLinEstResult result() {
  est_FloatLinEstResult result;
  result.inOffset = floatVec({1, 2});
  result.outOffset = floatVec({3});
  result.matrix = floatMat({{4, 5}});
  result.count = 6;
  result.aux = floatVec({7});
  return result;
}

TEST(FloatLinEstResultTest, EqualsWhatWasStored) {
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    est_FloatLinEstResult other;
    readFrom(written(result(), ioType), other, ioType);
    EXPECT_TRUE(other == result());
    // The 6 was not stored, yet the objects are equal: count takes no part in comparing.
    EXPECT_EQ(other.count, 0);
    other.matrix[0][1] = 6;
    EXPECT_FALSE(other == result());
  }
  EXPECT_EQ(written(est_FloatLinEstResult()),
            "est_FloatLinEstResult est_FloatLinEstResult version = 1.00 \n"
            "in offset vector =  ets_FloatVec size = 0 (  )\n"
            "out offset vector = ets_FloatVec size = 0 (  )\n"
            "matrix =            ets_FloatMat ets_FloatVecArr version = 1.00 "
            "\nsize = 0 (\n )\n");
}

TEST(FloatLinEstResultTest, IsCopiedWithWhatIsNotStored) {
  est_FloatLinEstResult copy;
  copy.copy(result());
  EXPECT_EQ(copy.count, 6);
  EXPECT_EQ(copy.aux, floatVec({7}));
  EXPECT_EQ(errorOf([&] { copy.copy(est_LinearEstimator()); }),
            "ert_Error ebs_Object& est_FloatLinEstResult::operator=( const "
            "ebs_Object& objectA ): cannot assign class "
            "'est_LinearEstimator'");
  copy.free();
  // Equal to a new object although free() leaves count at 6, which does not matter here.
  EXPECT_TRUE(copy == est_FloatLinEstResult());
}

TEST(LinearEstimatorTest, HoldsNothing) {
  EXPECT_EQ(written(est_LinearEstimator()),
            "est_LinearEstimator est_LinearEstimator version = 1.00 \n");
  EXPECT_THAT(errorOf([] { est_LinearEstimator().copy(result()); }),
              testing::HasSubstr("objectA ): cannot convert class "
                                 "'est_FloatLinEstResult&'"));
}

}  // namespace

FACE_NAMESPACE_END
