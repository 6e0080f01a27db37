#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowRelator.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(SowGrowRelatorTest, SaysWhatToUseInstead) {
  const std::string advanced = written(vfr_AdvancedSowGrowRelator());
  EXPECT_EQ(advanced,
            "vfr_AdvancedSowGrowRelator 1.00\n"
            "sim thr =                    0.7\n"
            "max sim thr =                0.98\n"
            "fuse thr =                   1\n"
            "create clusters pairs cap =  25000000\n"
            "assign clusters pairs cap =  25000000\n"
            "compare clusters pairs cap = 10000\n"
            "compare clusters norm =      vfr_SIM_NORM_RMS\n"
            "compare to cluster norm =    vfr_SIM_NORM_MAX\n");
  EXPECT_THAT(errorOf([&] { readFrom<vfr_AdvancedSowGrowRelator>(advanced); }),
              HasSubstr("loading relator module RELstd_101, please switch\n"
                        "to RELstd_102."));
  const std::string old = written(vfr_SowGrowClusterRelator());
  EXPECT_EQ(old,
            "vfr_SowGrowClusterRelator 1.00\n"
            "min sow sim thr = 0.7\n"
            "max sow sim thr = 0.98\n"
            "grow sim thr =    0.7\n");
  EXPECT_THAT(errorOf([&] { readFrom<vfr_SowGrowClusterRelator>(old); }),
              HasSubstr("vfr_SowGrowClusterRelator is deprecated"));
}

// Two groups, of four and three cues, and a lone one.
class SowGrowRelatorGroupTest : public testing::Test {
 protected:
  const ebs_ObjectArr cues = makeCues(8, {{0, 2, .9f},
                                          {2, 4, .9f},
                                          {4, 6, .8f},
                                          {1, 3, .8f},
                                          {3, 5, .8f},
                                          {6, 1, .6f}});
  const evc_Relator relator{};
};

TEST_F(SowGrowRelatorGroupTest, StillGroupCues) {
  const vfr_AdvancedSowGrowRelator advanced;
  const vfr_SowGrowClusterRelator old;
  ebs_IntArr ids = intArr({-1, -1, -1, -1, -1, -1, -1, -1});
  EXPECT_EQ(advanced.createClusters(cues, relator, ids, -1, -1), 2);
  EXPECT_THAT(ids, ElementsAre(0, 1, 0, 1, 0, 1, 0, -1));
  ids.fill(-1);
  EXPECT_EQ(old.createClusters(cues, relator, ids, -1, -1), 2);
  EXPECT_THAT(ids, ElementsAre(0, 1, 0, 1, 0, 1, 0, -1));

  // With at most two cues each, behind those that there are.
  ids = intArr({-1, -1, -1, -1, -1, -1, -1, 4});
  EXPECT_EQ(old.createClusters(cues, relator, ids, 0.7f, 2), 4);
  EXPECT_EQ(ids.count(5), 2);
  EXPECT_EQ(ids.count(6), 2);
  EXPECT_EQ(ids.count(7) + ids.count(8), 3);
  EXPECT_EQ(ids[7], 4);
  EXPECT_EQ(old.createClusters(cues, relator, ids, 0.7f, 2), 0);
}

TEST_F(SowGrowRelatorGroupTest, StillAssignCues) {
  const vfr_AdvancedSowGrowRelator advanced;
  const vfr_SowGrowClusterRelator old;
  ebs_IntArr ids = intArr({3, -1, -1, -1, -1, -1, -1, -1});
  EXPECT_EQ(advanced.assignClusters(cues, relator, ids, -1), 3);
  EXPECT_THAT(ids, ElementsAre(3, -1, 3, -1, 3, -1, 3, -1));
  ids = intArr({3, -1, -1, -1, -1, -1, -1, -1});
  EXPECT_EQ(old.assignClusters(cues, relator, ids, -1), 3);
  EXPECT_THAT(ids, ElementsAre(3, -1, 3, -1, 3, -1, 3, -1));

  // Only the old one takes what just reaches the threshold.
  const float sim =
      relator.sim(cues.elementAs<evc_Cue>(6), cues.elementAs<evc_Cue>(1));
  EXPECT_EQ(advanced.assignClusters(cues, relator, ids, sim), 0);
  EXPECT_EQ(old.assignClusters(cues, relator, ids, sim), 3);
  EXPECT_THAT(ids, ElementsAre(3, 3, 3, 3, 3, 3, 3, -1));
}

TEST_F(SowGrowRelatorGroupTest, StillCompareClusters) {
  const vfr_AdvancedSowGrowRelator advanced;
  ebs_ObjectArr cluster;
  cluster.select(cues, intArr({2, 6}), ebs_CLONE);
  const auto& cue = cues.elementAs<evc_Cue>(4);
  EXPECT_NEAR(advanced.compareToCluster(cue, cluster), 0.9f, 1e-5);
  ebs_ObjectArr other;
  other.append().set(cue);
  EXPECT_NEAR(advanced.compareClusters(other, cluster),
              std::sqrt((0.81 + 0.64) / 2), 1e-5);
}

}  // namespace

FACE_NAMESPACE_END
