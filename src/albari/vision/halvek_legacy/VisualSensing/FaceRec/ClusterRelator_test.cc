/*
 * Checks cluster comparison on a small set of cues whose similarities are known, so that each
 * expected value can be worked out from the pairs. The fixture builds the two clusters anew for
 * each test. The tests cover the norms, the sampling above the cap, the correction by size and the
 * written form.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ClusterRelator.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Two cues and three, with similarities of 0.9, 0.6 and 0.3 between them.
class ClusterRelatorTest : public testing::Test {
 protected:
  // Each triple names two cues and their similarity. Cues 0 and 1 form the first cluster, 2 to 4
  // the second; the three pairs not listed count as 0 in the expected means.
  ClusterRelatorTest() {
    const ebs_ObjectArr cues =
        makeCues(5, {{0, 2, 0.9f}, {0, 3, 0.6f}, {1, 4, 0.3f}});
    cluster1.select(cues, intArr({0, 1}), ebs_CLONE);
    cluster2.select(cues, intArr({2, 3, 4}), ebs_CLONE);
  }

  const ebs_ObjectArr none;
  ebs_ObjectArr cluster1, cluster2;
  const evc_Relator relator;
  vfr_StdClusterRelator clusterRelator;
};

TEST_F(ClusterRelatorTest, CombinesSimilarities) {
  const struct {
    vfr_SimNorm norm;
    // The clusters have six pairs, with sum 0.9 + 0.6 + 0.3 = 1.8 and squares 0.81 + 0.36 + 0.09 =
    // 1.26. Cue 0 meets three cues, with sum 1.5 and squares 1.17. The 3 in the last case is no
    // enumerator and gives 0.
    double ofClusters, toCluster;
  } kCases[] = {{vfr_SIM_NORM_MAX, 0.9, 0.9},
                {vfr_SIM_NORM_AVG, 1.8 / 6, 1.5 / 3},
                {vfr_SIM_NORM_RMS, std::sqrt(1.26 / 6), std::sqrt(1.17 / 3)},
                {static_cast<vfr_SimNorm>(3), 0, 0}};
  const auto& cue = cluster1.elementAs<evc_Cue>(0);
  for (const auto& c : kCases) {
    clusterRelator.compareClustersNorm = c.norm;
    clusterRelator.compareToClusterNorm = c.norm;
    EXPECT_NEAR(clusterRelator.compareClusters(relator, cluster1, cluster2),
                c.ofClusters, 1e-4);
    EXPECT_NEAR(clusterRelator.compareToCluster(relator, cue, cluster2),
                c.toCluster, 1e-4);
    EXPECT_EQ(clusterRelator.compareClusters(relator, cluster1, none), 0);
    EXPECT_EQ(clusterRelator.compareToCluster(relator, cue, none), 0);
  }
}

TEST_F(ClusterRelatorTest, TakesSamplesOfManyPairs) {
  const struct {
    int32 cap, calls;
  } kCases[] = {{-1, 6}, {7, 6}, {6, 6}, {5, 5}, {1, 1}};
  for (const auto& c : kCases) {
    CountingRelator counting;
    clusterRelator.compareClustersPairsCap = c.cap;
    clusterRelator.compareClusters(counting, cluster1, cluster2);
    EXPECT_EQ(counting.calls, c.calls) << c.cap;
  }
  // Many samples come close to the truth, but are not all pairs once.
  ebs_ObjectArr many1, many2;
  // Repeats the cues to get 50 * 50 = 2500 pairs. As 50 is no multiple of 3, the full mean is
  // 757.5 / 2500 = 0.303 rather than 0.3.
  for (int32 i = 0; i < 50; ++i) {
    many1.append().set(cluster1.object(i % 2));
    many2.append().set(cluster2.object(i % 3));
  }
  clusterRelator.compareClustersNorm = vfr_SIM_NORM_AVG;
  // Equal to the number of pairs, which is just enough to make it draw samples; 2501 would compare
  // them all.
  clusterRelator.compareClustersPairsCap = 2500;
  const float mean = clusterRelator.compareClusters(relator, many1, many2);
  EXPECT_NEAR(mean, 0.3f, 0.03f);
  clusterRelator.compareClustersPairsCap = -1;
  // Without a limit each pair counts once, so the mean differs from that of samples with repeats.
  EXPECT_NE(clusterRelator.compareClusters(relator, many1, many2), mean);

  for (const int32 cap : {0, -2}) {
    clusterRelator.compareClustersPairsCap = cap;
    EXPECT_THAT(errorOf([&] {
                  clusterRelator.compareClusters(relator, cluster1, cluster2);
                }),
                HasSubstr("invalid pairs cap"));
  }
}

TEST_F(ClusterRelatorTest, CorrectsForSize) {
  auto sizeRelator = readFrom<vfr_SimMapClusterRelator>(
      "vfr_SimMapClusterRelator 1.00\n"
      "cluster relator = ebs_ObjectRef to vfr_StdClusterRelator 1.00\n"
      "compare clusters pairs cap = 10000\n"
      "compare clusters norm = vfr_SIM_NORM_AVG\n"
      "compare to cluster norm = vfr_SIM_NORM_AVG\n"
      "apply to compareClusters = true apply to compareToCluster = false\n"
      "cluster size cap = 1000 a = 0.1 b = 0.05 t min = 0.2 t max = 0.8");
  const auto& cue = cluster1.elementAs<evc_Cue>(0);
  // The plain mean is 0.3. The correction adds a = 0.1 and takes off b = 0.05 times the logarithm
  // of the 6 pairs, which leaves about 0.361.
  EXPECT_NEAR(sizeRelator.compareClusters(relator, cluster1, cluster2),
              0.4 - 0.05 * std::log10(6), 1e-4);
  // Not corrected yet, as its switch is still off: 1.5 / 3. Once it is on, the size is the 3 cues
  // of the cluster.
  EXPECT_NEAR(sizeRelator.compareToCluster(relator, cue, cluster2), 0.5, 1e-4);
  sizeRelator.applyToCompareToCluster = true;
  EXPECT_NEAR(sizeRelator.compareToCluster(relator, cue, cluster2),
              0.6 - 0.05 * std::log10(3), 1e-4);

  const std::string text = written(sizeRelator);
  EXPECT_EQ(written(readFrom<vfr_SimMapClusterRelator>(text)), text);
  // 0.95 + 0.1 is above 1. Setting and writing the field raises nothing; reading it back does.
  sizeRelator.sizeMap.tMax = 0.95f;
  EXPECT_THAT(errorOf([&] {
                readFrom<vfr_SimMapClusterRelator>(written(sizeRelator));
              }),
              HasSubstr("tMaxE + aE > 1.0"));
  // An object, but a relator of cues and not of clusters, so the class check has to refuse it.
  sizeRelator.clusterRelator.set(relator);
  EXPECT_THAT(errorOf([&] { sizeRelator.checkConsistency(); }),
              HasSubstr("missing or incorrect clusterRelatorE"));
}

TEST_F(ClusterRelatorTest, HasTheFormOfStoredFiles) {
  // Holds the labels, their padding and the default values in place; a change to one of them shows
  // up here.
  EXPECT_EQ(written(clusterRelator),
            "vfr_StdClusterRelator 1.00\n"
            "compare clusters pairs cap = 10000\n"
            "compare clusters norm =      vfr_SIM_NORM_RMS\n"
            "compare to cluster norm =    vfr_SIM_NORM_MAX\n");
}

}  // namespace

FACE_NAMESPACE_END
