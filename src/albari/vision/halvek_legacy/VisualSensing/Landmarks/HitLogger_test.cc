/*
 * Checks how hits are grouped, averaged and ordered, and what a copied logger takes over. The
 * parameterized test feeds four hits on a line to one logger under different distances; the others
 * cover equal weights, the least weight, a bad index and a custom distance function.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/HitLogger.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

// The expected clusters stand in the order of cluster(), strongest first.
struct ClusterCase {
  const char* name;
  float collectDistance, pruneDistance;
  std::vector<std::pair<float, float>> clusters;  // Position and weight.
};

class HitLoggerTest : public testing::TestWithParam<ClusterCase> {};

TEST_P(HitLoggerTest, MakesOneHitOfThoseThatLieTogether) {
  vlf_HitLogger logger;
  logger.collectDistance = GetParam().collectDistance;
  logger.pruneDistance = GetParam().pruneDistance;
  // The result must not depend on the order of adding. The second round uses the same logger
  // without clear(), so it also checks that add begins again after cluster().
  for (const auto& order : {std::vector<int32>{0, 1, 2, 3}, {3, 1, 0, 2}}) {
    for (const int32 i : order) {
      const float position[] = {0, 2, 4, 7};
      logger.add(vlf_Hit({position[i], 0}, static_cast<float>(4 - i)));
    }
    const auto& clusters = GetParam().clusters;
    ASSERT_EQ(logger.cluster(), static_cast<int32>(clusters.size()));
    for (size_t i = 0; i < clusters.size(); ++i) {
      const vlf_Hit hit = logger.avgHit(static_cast<int32>(i));
      EXPECT_NEAR(hit.vec[0], clusters[i].first, 1e-4);
      EXPECT_EQ(hit.weight, clusters[i].second);
    }
  }
}

// With a collect distance of 3, the hit at 4 follows the one at 2, which follows the one at 0; the
// one at 7 is exactly 3 away and stays alone. Pruning at 3 drops the hit at 4, as 16 is more than
// 9, and leaves 2 * 3 / 7 = 0.8571.
INSTANTIATE_TEST_SUITE_P(
    HitLogger, HitLoggerTest,
    testing::Values(
        ClusterCase{"Alone", 0, -1, {{0, 4}, {2, 3}, {4, 2}, {7, 1}}},
        ClusterCase{"Collected", 3, -1, {{1.5556f, 9}, {7, 1}}},
        ClusterCase{"Pruned", 3, 3, {{0.8571f, 7}, {7, 1}}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(HitLoggerTest, PutsTheLaterOfEqualHitsFirst) {
  vlf_HitLogger logger;
  logger.minWeight = 1;
  logger.add(vlf_Hit({1, 0}, 1));
  logger.add(vlf_Hit({2, 0}, 1));
  logger.add(vlf_Hit({3, 0}, 0.9f));
  // The third hit is below the least weight. The other two stay apart, as the collect distance is
  // 0.
  ASSERT_EQ(logger.cluster(), 2);
  EXPECT_EQ(logger.avgHit(0).vec[0], 2);
  EXPECT_THAT(errorOf([&] { logger.avgHit(2); }),
              testing::EndsWith("index out of range"));
}

TEST(HitLoggerTest, CopiesOnlySettings) {
  vlf_HitLogger logger;
  logger.collectDistance = 5;
  // Makes everything lie together, so positions 1 and 100 form one cluster.
  logger.distance = [](const vlf_Hit&, const vlf_Hit&) { return 0.0f; };
  logger.add(vlf_Hit({1, 0}, 1));
  logger.add(vlf_Hit({100, 0}, 1));
  EXPECT_EQ(logger.cluster(), 1);
  vlf_HitLogger copy = logger;
  EXPECT_EQ(copy.cluster(), 0);
  copy.add(vlf_Hit({1, 0}, 1));
  copy.add(vlf_Hit({100, 0}, 1));
  // Without that function the copy goes by position, and 99 squared is far beyond 5 squared.
  EXPECT_EQ(copy.cluster(), 2);
  EXPECT_EQ(written(copy),
            "vlf_HitLogger 1.00\n{\n\tcollect distance = 5\n"
            "\tprune distance =   -1\n\tmin weight =       -3.40282e+38\n"
            "\tpre alloc =        16\n}\n");
}

}  // namespace

FACE_NAMESPACE_END
