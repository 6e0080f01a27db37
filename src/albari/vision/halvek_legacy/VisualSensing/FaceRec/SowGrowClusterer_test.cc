#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowClusterer.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Twelve cues in pairs.
ebs_ObjectArr pairs() {
  std::vector<TestSim> sims;
  for (int32 i = 0; i < 12; i += 2) sims.push_back({i, i + 1, 0.9f});
  return makeCues(12, sims);
}

TEST(SowGrowClustererTest, NumbersNewClustersFromTheLastBlockOn) {
  vfr_SowGrowClusterer clusterer;
  clusterer.settings.createClustersPairsCap = 24;  // Blocks of 4.
  ebs_IntArr ids;
  ids.size(12, false);
  ids.fill(-1);
  EXPECT_EQ(clusterer.createClusters(pairs(), evc_Relator(), ids, 0.5f), 6);
  EXPECT_THAT(ids, ElementsAre(4, 4, 5, 5, 2, 2, 3, 3, 0, 0, 1, 1));
  EXPECT_EQ(clusterer.createClusters(pairs(), evc_Relator(), ids, 0.5f), 0);

  // Those that there were keep their numbers.
  ids = intArr({-1, -1, 4, -1, -1, -1, -1, -1, -1, -1, 0, -1});
  clusterer.settings.createClustersPairsCap = -1;
  EXPECT_EQ(clusterer.createClusters(pairs(), evc_Relator(), ids), 4);
  EXPECT_THAT(ids, ElementsAre(5, 5, 4, -1, 6, 6, 7, 7, 8, 8, 0, -1));

  clusterer.settings.createClustersPairsCap = 3;  // Nothing to compare.
  ids.fill(-1);
  EXPECT_EQ(clusterer.createClusters(pairs(), evc_Relator(), ids), 0);
}

TEST(SowGrowClustererTest, AssignsInBlocks) {
  vfr_SowGrowStampClusterer clusterer;
  for (const int32 cap : {-1, 25000000, 8}) {
    SCOPED_TRACE(cap);
    clusterer.settings.assignClustersPairsCap = cap;
    ebs_IntArr ids = intArr({3, -1, -1, 5, -1, -1, -1, -1, -1, -1, -1, 0});
    EXPECT_EQ(clusterer.assignClusters(pairs(), evc_Relator(), ids, -1), 3);
    EXPECT_THAT(ids, ElementsAre(3, 3, 5, 5, -1, -1, -1, -1, -1, -1, 0, 0));
    for (const int32 cluster : {-1, 0}) {  // None has one, or all have.
      ids.fill(cluster);
      EXPECT_EQ(clusterer.assignClusters(pairs(), evc_Relator(), ids, -1), 0);
    }
  }
}

// The first and the last have clusters, those between are similar to them and
// to each other: the one that comes first takes the other along.
TEST(SowGrowClustererTest, AssignsByTheOrderOfTheCollection) {
  const ebs_ObjectArr cues =
      makeCues(4, {{0, 1, 0.8f}, {1, 2, 0.9f}, {2, 3, 0.8f}});
  ebs_IntArr ids = intArr({0, -1, -1, 1});
  vfr_SowGrowClusterer().assignClusters(cues, evc_Relator(), ids, 0.5f);
  EXPECT_THAT(ids, ElementsAre(0, 1, 1, 1));
}

TEST(SowGrowClustererTest, RefusesWhatCannotWork) {
  vfr_SowGrowClusterer clusterer;
  ebs_IntArr ids = intArr({-1, -1, -1});
  EXPECT_THAT(
      errorOf([&] { clusterer.createClusters(pairs(), evc_Relator(), ids); }),
      HasSubstr("size mismatch"));
  ids.size(12, false);
  ids.fill(-1);
  for (const int32 cap : {0, -2}) {
    clusterer.settings.createClustersPairsCap = cap;
    clusterer.settings.assignClustersPairsCap = cap;
    EXPECT_THAT(
        errorOf([&] { clusterer.createClusters(pairs(), evc_Relator(), ids); }),
        HasSubstr("invalid pairs cap"));
    EXPECT_THAT(errorOf([&] {
                  clusterer.assignClusters(pairs(), evc_Relator(), ids, -1);
                }),
                HasSubstr("invalid pairs cap"));
  }
}

TEST(SowGrowClustererTest, ChoosesCuesThatStandForAll) {
  // 2 is in the middle, 4 on its own.
  const ebs_ObjectArr cues =
      makeCues(5, {{0, 1, 0.6f}, {0, 2, 0.9f}, {1, 2, 0.8f}, {2, 3, 0.5f}});
  const auto chosen = [&](int32 countA) {
    ebs_IntArr indexes = intArr({7});
    const int32 count = vfr_SowGrowClusterer().createClusterSubSet(
        cues, evc_Relator(), countA, indexes);
    EXPECT_EQ(count, indexes.size());
    return indexes;
  };
  EXPECT_THAT(chosen(0), ElementsAre());
  EXPECT_THAT(chosen(1), ElementsAre(2));
  // The others are to 2 as 0.9, 0.8, 0.5 and 0, so 0.55 on average.
  EXPECT_THAT(chosen(2), ElementsAre(2, 3));
  // Of 0.9, 0.8 and 0, 0.8 is nearest to the mean.
  EXPECT_THAT(chosen(3), ElementsAre(2, 3, 1));
  EXPECT_THAT(chosen(5), ElementsAre(0, 1, 2, 3, 4));
}

TEST(SowGrowClustererTest, HasTheFormOfStoredFiles) {
  EXPECT_EQ(written(vfr_SowGrowStampClusterer()),
            "vfr_SowGrowStampClusterer 1.00\n"
            "sim thr =                   0.7\n"
            "max sim thr =               0.98\n"
            "fuse thr =                  1\n"
            "create clusters pairs cap = 25000000\n"
            "assign clusters pairs cap = 25000000\n");
}

}  // namespace

FACE_NAMESPACE_END
