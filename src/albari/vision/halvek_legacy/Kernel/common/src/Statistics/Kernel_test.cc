/*
 * Checks the kernels against numbers worked out by hand and against the refusal of vectors that do
 * not fit. The Gaussian cases walk along its table, on, between and behind the points. The other
 * tests treat kernels as objects that are written, read, cloned and assigned.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kernel.h"

#include <cmath>
#include <limits>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

struct GaussianCase {
  const char* name;
  float distance;  // In units of sigma, squared.
  float relation;
};

class GaussianKernelTest : public testing::TestWithParam<GaussianCase> {};

TEST_P(GaussianKernelTest, FallsFromPointToPointOfTheTable) {
  est_GaussianKernel kernel;
  kernel.sigma = 2;
  // With sigma 2, the squared distance is 4 times the case's value, and dividing by sigma^2 gives
  // that value back. The 7 has no partner in the first vector and must not count.
  const float distance = 2 * std::sqrt(GetParam().distance);
  EXPECT_FLOAT_EQ(kernel.relation(floatVec({1, distance}), floatVec({1, 0, 7})),
                  GetParam().relation);
}

INSTANTIATE_TEST_SUITE_P(
    Kernel, GaussianKernelTest,
    testing::Values(GaussianCase{"Same", 0, 1},
                    GaussianCase{"Between", 0.0625f, 0.9412485f},
                    GaussianCase{"RoundedDown", 4.625f, 0.00980365f},
                    GaussianCase{"LastPoint", 9.75f, 5.82947e-05f},
                    GaussianCase{"Behind", 9.875f, 0},
                    GaussianCase{"FarAway", 1e30f, 0},
                    GaussianCase{"Infinite",
                                 std::numeric_limits<float>::infinity(), 0}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(KernelTest, RelatesVectors) {
  const ets_FloatVec x = floatVec({1, 2});
  const ets_FloatVec orthogonal = floatVec({-2, 1});
  const est_IdentityKernel identity;
  EXPECT_TRUE(identity.isIdentity());
  EXPECT_EQ(identity.relation(x, floatVec({3, 4})), 11);
  EXPECT_EQ(identity.relation(x), 5);
  const est_GaussianKernel gaussian;
  EXPECT_FALSE(gaussian.isIdentity());
  EXPECT_EQ(gaussian.relation(x), 1);
  est_FermiKernel fermi;
  EXPECT_EQ(fermi.relation(x, orthogonal), 0.5f);
  fermi.threshold = 1;
  fermi.factor = 2;
  // The dot product is 0, so this is 1 / (1 + exp(2)).
  EXPECT_FLOAT_EQ(fermi.relation(x, orthogonal), 0.1192029f);
  EXPECT_EQ(fermi.relation(orthogonal), 1);
}

TEST(KernelTest, RefusesShorterSecondVectors) {
  const ets_FloatVec longer = floatVec({1, 2, 3});
  const ets_FloatVec shorter = floatVec({1, 2});
  EXPECT_THROW(est_IdentityKernel().relation(longer, shorter), ert_Error);
  EXPECT_THROW(est_GaussianKernel().relation(longer, shorter), ert_Error);
  EXPECT_THROW(est_FermiKernel().relation(longer, shorter), ert_Error);
}

TEST(KernelTest, KeepsItsParametersInFilesAndCopies) {
  est_FermiKernel fermi;
  fermi.threshold = 1.5f;
  fermi.factor = 2;
  const std::string text =
      "est_FermiKernel 1.00\nthreshold = 1.5\nfactor =    2\n";
  // Text holds threshold and factor after the class name, and a clone has to write the same.
  EXPECT_EQ(written(fermi), text);
  EXPECT_EQ(written(*fermi.clone()), text);
  est_FermiKernel other;
  readFrom(written(fermi, esm_IO_BINARY), other, esm_IO_BINARY);
  EXPECT_EQ(written(other), text);
  EXPECT_EQ(written(est_GaussianKernel()),
            "est_GaussianKernel 1.00\nsigma = 1\n");
}

TEST(KernelTest, IsAssignedOnlyFromItsOwnClass) {
  ebs_ObjectPtr fermi = est_FermiKernel().clone();
  EXPECT_EQ(errorOf([&] { fermi->copy(est_GaussianKernel()); }),
            "ert_Error ebs_Object& est_FermiKernel::operator=( const "
            "ebs_Object& objectA ) : cannot convert class "
            "'est_GaussianKernel&' into 'est_FermiKernel&'");
  // The refused copy leaves a kernel that still equals one of another class, since comparing looks
  // at neither class nor parameters.
  EXPECT_TRUE(*fermi == est_GaussianKernel());
}

}  // namespace

FACE_NAMESPACE_END
