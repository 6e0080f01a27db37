/*
 * Sends vectors through vfs_PolarMap and back, and compares both results with a tolerance, since
 * angles and lengths are rounded to float. The cases cover the quadrants of the plane, directions
 * along an axis, where atan2 gets zeros, and vectors of one number or none.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/PolarMap.h"

#include <cmath>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

struct PolarCase {
  const char* name;
  std::vector<float> vec;
  std::vector<double> polar;
};

class PolarMapTest : public testing::TestWithParam<PolarCase> {};

TEST_P(PolarMapTest, TellsDirectionFromLengthAndBack) {
  const auto isNear = [](const auto& expectedA) {
    return testing::Pointwise(testing::DoubleNear(1e-6), expectedA);
  };
  vfs_PolarMap map;
  ets_FloatVec vec;
  for (const float coordinate : GetParam().vec) vec.append(coordinate);
  // Input and output are the same vector, which map has to allow.
  map.map(vec, vec);
  EXPECT_THAT(vec, isNear(GetParam().polar));
  map.toPolar = false;
  map.map(vec, vec);
  std::vector<float> back = GetParam().vec;
  if (back.size() == 1) back[0] = std::abs(back[0]);  // No angle has its sign.
  EXPECT_THAT(vec, isNear(back));
}

// For "Space", the last two give atan2(2, -2) = 3/4 pi and the length sqrt(8); then atan2(1,
// sqrt(8)) is asin(1/3), and the length 3. GoogleTest needs unique names of letters and digits
// here.
INSTANTIATE_TEST_SUITE_P(
    PolarMap, PolarMapTest,
    testing::Values(
        PolarCase{"Plane", {3, 4}, {std::asin(0.6), 5}},
        PolarCase{"Behind", {3, -4}, {M_PI - std::asin(0.6), 5}},
        PolarCase{"BehindBelow", {-3, -4}, {std::asin(0.6) - M_PI, 5}},
        PolarCase{"Space", {1, 2, -2}, {std::asin(1.0 / 3), 0.75 * M_PI, 3}},
        PolarCase{"OnAnAxis", {0, 0, -1}, {0, M_PI, 1}},
        PolarCase{"BesideAnAxis", {0, -2, 0, 0}, {0, -M_PI / 2, 0, 2}},
        PolarCase{"NegativeZeros", {-0.0f, -0.0f, -0.0f}, {0, 0, 0}},
        PolarCase{"Number", {-2}, {2}}, PolarCase{"Nothing", {}, {}}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace

FACE_NAMESPACE_END
