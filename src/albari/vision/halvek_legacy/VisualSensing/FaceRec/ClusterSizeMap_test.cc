#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ClusterSizeMap.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

vfr_ClusterSizeMap sizeMap() {
  vfr_ClusterSizeMap map;
  map.a = 0.1f;
  map.b = 0.05f;
  map.tMin = 0.2f;
  map.tMax = 0.8f;
  return map;
}

TEST(ClusterSizeMapTest, ShiftsSimilaritiesBySize) {
  const struct {
    double sim, size, expected;
  } kCases[] = {
      {0.5, 10, 0.55},    {0.1, 10, 0.125},  {0.9, 10, 0.925},
      {0, 10, 0},         {1, 10, 1},        {0.5, 1, 0.6},
      {0.5, 0.5, 0.6},    {0.5, 1000, 0.45}, {0.5, 5000, 0.45},
      {0.9, 1000, 0.875},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(testing::Message() << c.sim << " of " << c.size);
    EXPECT_NEAR(sizeMap().map(c.sim, c.size), c.expected, 1e-6);
    EXPECT_NEAR(sizeMap().inverseMap(c.expected, c.size), c.sim, 1e-6);
  }
}

TEST(ClusterSizeMapTest, DividesByNoEmptyRange) {
  vfr_ClusterSizeMap map;  // From 0 to 1.
  EXPECT_EQ(map.map(-0.5, 1), -0.5);
  EXPECT_EQ(map.map(1.5, 1), 1.5);
  EXPECT_EQ(map.inverseMap(0.5, 1), 0.5);
  EXPECT_EQ(map.inverseMap(2.5, 1), 2.5);
}

TEST(ClusterSizeMapTest, SaysWhatIsInconsistent) {
  const struct {
    int32 clusterSizeCap;
    float a, b, tMin, tMax;
    const char* error;
  } kCases[] = {
      {1000, 0.2f, 0.05f, 0, 0.8f, ""},
      {0, 0.1f, 0.05f, 0.2f, 0.8f, "clusterSizeCapE < 1"},
      {1000, 0.1f, -1, 0.2f, 0.8f, "bE < 0"},
      {1000, 0.1f, 0.05f, 0.2f, 0.95f, "tMaxE + aE > 1.0"},
      {1000, 0.1f, 0.05f, 0, 0.8f,
       "tMinE + aE - bE * log10( double( clusterSizeCapE ) ) < 0.0"},
  };
  for (const auto& c : kCases) {
    vfr_ClusterSizeMap map;
    map.clusterSizeCap = c.clusterSizeCap;
    map.a = c.a;
    map.b = c.b;
    map.tMin = c.tMin;
    map.tMax = c.tMax;
    const std::string error = errorOf([&] { map.checkConsistency("f()"); });
    EXPECT_THAT(error, testing::EndsWith(c.error));
    EXPECT_EQ(error.empty(), *c.error == 0) << error;
  }
}

}  // namespace

FACE_NAMESPACE_END
