/*
 * Runs similarity normers over short lists of numbers and checks what they leave there. The table
 * test reads each normer from text into an ebs_ObjectRef, so the class name in the text picks the
 * class, and normalize then changes the list in place. The other tests cover NaN, chain elements
 * that are no normers, and assignment and comparison across classes.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SimNormer.h"

#include <limits>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;
using testing::Pointwise;

struct NormerCase {
  const char* name;
  const char* normer;  // As a file has it.
  std::vector<float> sims;
  std::vector<float> normalized;
};

class SimNormerTest : public testing::TestWithParam<NormerCase> {};

TEST_P(SimNormerTest, Normalizes) {
  ebs_ObjectRef normer;
  readFrom(GetParam().normer, normer);
  ebs_FloatArr sims;
  for (const float sim : GetParam().sims) sims.append(sim);
  normer.object<vfs_SimNormer>().normalize(sims);
  EXPECT_THAT(sims, Pointwise(FloatNear(1e-6f), GetParam().normalized));
}

// The order matters: 1, -1, 2, 0 first become 0.25, -0.25, 0.5, 0 with mean 0.125, then 0.25 turns
// into 0.5 + (0.25 - 0.125) / 2 = 0.5625.
constexpr char kL1ThenAvg[] =
    "vfs_SimNormerArr 1.00\narr = ebs_ObjectArr { vfs_L1SimNormer 1.00\n"
    "factor = 0.25\nvfs_AvgSimNormer 1.00\n}\n";
// The expected values fit a window stretched to 0 to 1 for the inner normer: 0.1 and 0.4 enter as
// 0.2 and 0.8, leave as 0.1 and 0.4 and shrink back to 0.05 and 0.2. 0.7 stays as it is, and so
// does 0.5, since the upper end is outside the window.
constexpr char kL1InWindow[] =
    "vfs_WindowSimNormer 1.00\nmin sim = 0\nmax sim = 0.5\n"
    "sim normer = vfs_L1SimNormer 1.00\nfactor = 0.25\n";

// "BestQuarter" measures against 0.9, the best one of four: 0.1 becomes 0.5 + (0.1 - 0.9) / 2 =
// 0.1. A quarter of three is no whole value, so they stay. "RootMeanSquare" divides by sqrt(25 /
// 4) = 2.5, hence 0.5 * 3 / 2.5 = 0.6. "StandardDeviation" divides by 1, the deviation over n
// rather than n - 1, without taking off the mean. Lists with no spread or magnitude must come back
// unchanged.
INSTANTIATE_TEST_SUITE_P(
    SimNormer, SimNormerTest,
    testing::Values(
        NormerCase{"Mean",
                   "vfs_AvgSimNormer 1.00\n",
                   {0.2f, 0.4f, 0.6f},
                   {0.4f, 0.5f, 0.6f}},
        NormerCase{"BestQuarter",
                   "vfs_MaxQSimNormer 1.00\n",
                   {0.1f, 0.2f, 0.3f, 0.9f},
                   {0.1f, 0.15f, 0.2f, 0.5f}},
        NormerCase{"TooFewForAQuarter",
                   "vfs_MaxQSimNormer 1.00\n",
                   {0.1f, 0.2f, 0.3f},
                   {0.1f, 0.2f, 0.3f}},
        NormerCase{"Magnitude",
                   "vfs_L1SimNormer 1.00\nfactor = 0.25\n",
                   {1, -1, 2, 0},
                   {0.25f, -0.25f, 0.5f, 0}},
        NormerCase{"RootMeanSquare",
                   "vfs_L2SimNormer 1.00\nfactor = 0.5\n",
                   {3, -4, 0, 0},
                   {0.6f, -0.8f, 0, 0}},
        NormerCase{"OnlyZeros",
                   "vfs_L2SimNormer 1.00\nfactor = 0.25\n",
                   {0, 0},
                   {0, 0}},
        NormerCase{"StandardDeviation",
                   "vfs_StdDevSimNormer 1.00\nfactor = 0.1\n",
                   {1, 3},
                   {0.1f, 0.3f}},
        NormerCase{"AllTheSame",
                   "vfs_StdDevSimNormer 1.00\nfactor = 0.1\n",
                   {0.1f, 0.1f, 0.1f, 0.1f, 0.1f, 0.1f, 0.1f},
                   {0.1f, 0.1f, 0.1f, 0.1f, 0.1f, 0.1f, 0.1f}},
        NormerCase{"Empty", "vfs_StdDevSimNormer 1.00\nfactor = 1\n", {}, {}},
        NormerCase{"Chain",
                   kL1ThenAvg,
                   {1, -1, 2, 0},
                   {0.5625f, 0.3125f, 0.6875f, 0.4375f}},
        NormerCase{
            "Window", kL1InWindow, {0.1f, 0.4f, 0.7f}, {0.05f, 0.2f, 0.7f}},
        NormerCase{"EndOfWindow",
                   kL1InWindow,
                   {0.5f, -0.1f, 0.5f},
                   {0.5f, -0.1f, 0.5f}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(WindowSimNormerTest, LeavesWhatIsNoNumber) {
  vfs_WindowSimNormer window;
  window.simNormer.set(vfs_L1SimNormer());
  ebs_FloatArr sims = floatVec({std::numeric_limits<float>::quiet_NaN(), 0.5f});
  window.normalize(sims);
  // NaN equals nothing, itself included, so it needs its own matcher. Had it entered the
  // magnitude, the second value would be NaN too.
  EXPECT_THAT(sims, ElementsAre(testing::IsNan(), 0.25f));
}

TEST(SimNormerArrTest, RefusesWhatIsNoNormer) {
  for (const char* const element : {"NULL ", "ebs_IntObj 3 "}) {
    // Reading accepts both elements, as it happens outside errorOf; the error comes from
    // normalize.
    const auto chain = readFrom<vfs_SimNormerArr>(
        "vfs_SimNormerArr 1.00\narr = ebs_ObjectArr { " + std::string(element) +
        "}\n");
    ebs_FloatArr sims = floatVec({1});
    EXPECT_NE(errorOf([&] { chain.normalize(sims); }), "") << element;
  }
}

TEST(SimNormerTest, AreAssignedOnlyFromTheirOwnClass) {
  vfs_L1SimNormer normer;
  normer.factor = 2;
  EXPECT_THAT(errorOf([&] { normer.copy(vfs_L2SimNormer()); }),
              HasSubstr("ebs_Object& vfs_L1SimNormer::operator=( const "
                        "ebs_Object& objectA ) : cannot convert class "
                        "'vfs_L2SimNormer&' into 'vfs_L1SimNormer&'"));
  // The refused assignment has left the factor alone.
  EXPECT_EQ(written(normer), "vfs_L1SimNormer 1.00\nfactor = 2\n");
  // The cast picks the comparison of the base class, for which normers of two classes are equal
  // here.
  EXPECT_EQ(static_cast<const ebs_Object&>(normer), vfs_DummySimNormer());
}

}  // namespace

FACE_NAMESPACE_END
