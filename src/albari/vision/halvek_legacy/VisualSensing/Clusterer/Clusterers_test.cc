/*
 * Checks two clusterers on small sets of cues whose pairwise similarities are written out, so that
 * the expected clusters can be worked out by hand. The typed tests make the same calls on both;
 * the plain tests after them cover ties, limited memory, the class factory and the text form. Cues
 * builds the input, and a call leaves its ids and confidences in the infos, where the tests read
 * them. The in ids stay as they are, so one set of cues serves several calls in a row.
 */
#include <cmath>
#include <random>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Clusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const evc_Relator kRelator;

// Cues and the clusters that they have, counted from 1, 0 for none.
struct Cues {
  // The infos point at objects in cues, so both live in one struct, with cues declared first to be
  // destroyed last.
  Cues(int32 countA, const std::vector<TestSim>& simsA)
      : cues(makeCues(countA, simsA)) {
    infos.size(countA, false);
    infos.convertCuePtrFrom(cues);
  }
  Cues(const std::vector<int64>& clustersA, const std::vector<TestSim>& simsA)
      : Cues(static_cast<int32>(clustersA.size()), simsA) {
    for (int32 i = 0; i < infos.size(); ++i) {
      infos[i].inClusterId = clustersA[i];
    }
  }

  // Reads the ids that a call wrote, not those that were given to the constructor.
  std::vector<int64> clusters() const {
    std::vector<int64> clusters;
    for (const evc_CueInfo& info : infos) clusters.push_back(info.outClusterId);
    return clusters;
  }

  const ebs_ObjectArr cues;
  evc_CueInfoArr infos;
};

// Both clusterers agree.
template <typename Clusterer>
class ClusterersTest : public testing::Test {
 protected:
  // GoogleTest makes a new fixture for each test, so a threshold, cache or fallback set in one
  // does not reach the next. The base class depends on the type, which is why the tests have to
  // write this->.
  Clusterer clusterer;
};

using Clusterers = testing::Types<vcr_Clusterer, vcr_DistributedClusterer>;
TYPED_TEST_SUITE(ClusterersTest, Clusterers);

TYPED_TEST(ClusterersTest, GroupSimilarCues) {
  // At 0.5, the pairs of 0.4 and 0.45 are no links. The link of 0.75 between 2 and 3 does not join
  // the two groups: 2 goes with its closer neighbour 1, and 3 with 4.
  Cues cues(6, {{0, 1, .9f},
                {1, 2, .8f},
                {0, 2, .4f},
                {2, 3, .75f},
                {3, 4, .9f},
                {4, 5, .45f}});
  ebs_IntArr ids = intArr({-1, -1, -1, -1, -1, -1});
  // This form counts clusters from 0 and has -1 for none; the form with infos below counts from 1
  // and has 0 for none.
  EXPECT_EQ(this->clusterer.createClusters(cues.cues, kRelator, ids, 0.5f), 2);
  EXPECT_THAT(ids, ElementsAre(0, 0, 0, 1, 1, -1));

  EXPECT_EQ(this->clusterer.createClusters(kRelator, 0.5f, cues.infos), 2);
  EXPECT_THAT(cues.clusters(), ElementsAre(1, 1, 1, 2, 2, 0));
  // Cue 1 is the seed and has full confidence. Cue 2 joined it at 0.8, which gives 0.8 * 1. Cue 5
  // has no cluster, hence 0.
  EXPECT_EQ(cues.infos[1].outConfidence, 1);
  EXPECT_NEAR(cues.infos[2].outConfidence, 0.8f, 1e-5);
  EXPECT_EQ(cues.infos[5].outConfidence, 0);
}

TYPED_TEST(ClusterersTest, LinkOnlyWhatIsAboveTheThreshold) {
  Cues cues(2, {{0, 1, 0.72f}});
  // Measured instead of taken from the list, because the first case needs the very value that the
  // clusterer compares.
  const float sim = kRelator.sim(*cues.infos[0].cue, *cues.infos[1].cue);
  // A similarity equal to the threshold makes no link, but one 0.001 above it does. With 0, -1 and
  // NaN the pair is still found, as 0.72 is above the default minSimThr of 0.7.
  const struct {
    float thr;
    int32 clusters;
  } kCases[] = {{sim, 0}, {sim - 0.001f, 1}, {0, 1}, {-1, 1}, {NAN, 1},
                {1, 0},   {1.5f, 0}};
  for (const auto& c : kCases) {
    EXPECT_EQ(this->clusterer.createClusters(kRelator, c.thr, cues.infos),
              c.clusters)
        << c.thr;
  }
  // Now 0.72 is too low, which shows that -1 stands for minSimThr and not for a threshold below
  // everything.
  this->clusterer.minSimThr = 0.8f;
  EXPECT_EQ(this->clusterer.createClusters(kRelator, -1, cues.infos), 0);
}

TYPED_TEST(ClusterersTest, GiveNewClustersFreeIds) {
  // Cues with an in id take no part in new clusters. So 5 goes with 6 at 0.8, although it is
  // closer to 1 with 0.99.
  Cues cues({0, 1, 3, 0, 2, 0, 0}, {{0, 3, 0.9f}, {5, 6, 0.8f}, {1, 5, 0.99f}});
  EXPECT_EQ(this->clusterer.createClusters(kRelator, 0.5f, cues.infos), 2);
  // The ids 1 to 3 are taken, so the two new clusters get 4 and 5. The pair of 0.9 is denser than
  // that of 0.8 and is numbered first.
  EXPECT_THAT(cues.clusters(), ElementsAre(4, 1, 3, 4, 2, 5, 5));
  EXPECT_EQ(cues.infos[1].outConfidence, 1);
}

TYPED_TEST(ClusterersTest, KeepRepelledCuesApart) {
  Cues cues(5, {{0, 2, .9f}, {1, 2, .8f}, {1, 3, .7f}, {3, 4, .9f}});
  EXPECT_EQ(this->clusterer.createClusters(kRelator, 0.5f, cues.infos), 2);
  EXPECT_THAT(cues.clusters(), ElementsAre(1, 1, 1, 2, 2));

  // Cues 0 and 1 both want to be with 2. Cue 0 wins with 0.9 against 0.8, and 1 falls back on cue
  // 3 at 0.7, which moves it to the second cluster.
  cues.infos[0].inRepelId = cues.infos[1].inRepelId = 12;
  EXPECT_EQ(this->clusterer.createClusters(kRelator, 0.5f, cues.infos), 2);
  EXPECT_THAT(cues.clusters(), ElementsAre(1, 2, 1, 2, 2));

  // Unless they are known to be one person.
  cues.infos[0].inAttractId = cues.infos[1].inAttractId = 12;
  // A common attract id overrides the common repel id, which is still set here.
  this->clusterer.createClusters(kRelator, 0.5f, cues.infos);
  EXPECT_EQ(cues.clusters()[0], cues.clusters()[1]);
}

TYPED_TEST(ClusterersTest, AssignToTheClustersThatThereAre) {
  Cues cues({7, 0, 0, 4, 0, 0}, {{0, 1, .9f},
                                 {1, 2, .8f},
                                 {2, 3, .7f},
                                 {3, 4, .6f},
                                 {0, 3, .9f},
                                 {4, 5, .4f}});
  // Returns how many cues found a cluster, here 1, 2 and 4. Clusters 7 and 4 stay apart in spite
  // of the 0.9 between 0 and 3, since assigning never joins clusters that exist.
  EXPECT_EQ(this->clusterer.assignClusters(kRelator, 0.5f, cues.infos), 3);
  EXPECT_THAT(cues.clusters(), ElementsAre(7, 7, 7, 4, 4, 0));
  // Confidence is multiplied along the chain: 1 joins 0 at 0.9, then 2 joins 1 at 0.8, which makes
  // 0.72. The direct 0.7 to cue 3 loses against the 0.8.
  EXPECT_NEAR(cues.infos[2].outConfidence, 0.72f, 1e-5);

  // Cue 4 is above the threshold to 3 alone, so once 3 repels it, it has nowhere to go.
  cues.infos[3].inRepelId = cues.infos[4].inRepelId = 1;
  EXPECT_EQ(this->clusterer.assignClusters(kRelator, 0.5f, cues.infos), 2);
  EXPECT_THAT(cues.clusters(), ElementsAre(7, 7, 7, 4, 0, 0));

  // Without in ids there is no cluster to join, and assigning makes no new ones.
  for (evc_CueInfo& info : cues.infos) info.inClusterId = 0;
  EXPECT_EQ(this->clusterer.assignClusters(kRelator, 0.5f, cues.infos), 0);
  EXPECT_THAT(cues.clusters(), ElementsAre(0, 0, 0, 0, 0, 0));
}

TYPED_TEST(ClusterersTest, MergeClustersWithSimilarCentres) {
  // 1 and 4 are in the centres of the first two clusters; 2 and 7 are at the
  // edges of theirs.
  Cues cues({8, 8, 8, 5, 5, 5, 9, 9}, {{0, 1, .9f},
                                       {1, 2, .9f},
                                       {3, 4, .9f},
                                       {4, 5, .9f},
                                       {6, 7, .9f},
                                       {1, 4, .8f},
                                       {2, 7, .95f}});
  cues.infos[0].inRepelId = cues.infos[3].inRepelId = 12;  // No centres.
  // The centres 1 and 4 are similar at 0.8, so 8 goes into 5, the lower id. The 0.95 between 2 and
  // 7 does not count: in the pair 6 and 7 both are equally central, and the first is taken.
  EXPECT_EQ(this->clusterer.mergeClusters(kRelator, 0.5f, cues.infos), 1);
  EXPECT_THAT(cues.clusters(), ElementsAre(5, 5, 5, 5, 5, 5, 9, 9));
  // Now 0.8 is too low. The merge of the last call is gone, because each call starts from the in
  // ids.
  EXPECT_EQ(this->clusterer.mergeClusters(kRelator, 0.85f, cues.infos), 0);
  EXPECT_THAT(cues.clusters(), ElementsAre(8, 8, 8, 5, 5, 5, 9, 9));

  // Numbers without a cue are a mistake.
  vcr_CueInfoBase base(kRelator);
  base.create(cues.infos, vcr_CLUSTERED_CUES);
  // The numbers 0, 1 and 2 become 0, 2 and 4, which leaves 1 and 3 without a record and so without
  // a centre.
  for (vcr_CueInfo& record : base) record.id *= 2;
  EXPECT_THAT(errorOf([&] { this->clusterer.mergeClusters(0.5f, base); }),
              HasSubstr("indexing failure"));
}

TYPED_TEST(ClusterersTest, TakeABaseAgain) {
  Cues cues(5, {{0, 1, .9f}, {1, 2, .6f}, {3, 4, .8f}});
  vcr_CueInfoBase base(kRelator);
  base.create(cues.infos, vcr_ALL_CUES);
  const auto ids = [&] {
    std::vector<int32> ids;
    for (const vcr_CueInfo& record : base) ids.push_back(record.id);
    return ids;
  };
  // Without a threshold, that of the clusterer counts.
  EXPECT_EQ(this->clusterer.createClusters(-1, base), 2);
  EXPECT_THAT(ids(), ElementsAre(0, 0, -1, 1, 1));
  // Record 2 joins through record 1 at 0.6. The ids that the last call left in the base are the
  // clusters to join here.
  EXPECT_EQ(this->clusterer.assignClusters(0.5f, base), 0);
  EXPECT_THAT(ids(), ElementsAre(0, 0, 0, 1, 1));
  // Old ids do not hold records together: 3 and 4 shared a cluster, but their 0.8 is below 0.85,
  // so both end with -1.
  EXPECT_EQ(this->clusterer.createClusters(0.85f, base), 1);
  EXPECT_THAT(ids(), ElementsAre(0, 0, -1, -1, -1));
}

TYPED_TEST(ClusterersTest, DoNothingWithNothing) {
  Cues cues(0, {});
  // No records means no ids and no centres either, so all three calls have to cope with empty
  // tables.
  EXPECT_EQ(this->clusterer.createClusters(kRelator, 0.5f, cues.infos), 0);
  EXPECT_EQ(this->clusterer.assignClusters(kRelator, 0.5f, cues.infos), 0);
  EXPECT_EQ(this->clusterer.mergeClusters(kRelator, 0.5f, cues.infos), 0);
}

TYPED_TEST(ClusterersTest, HaveAnotherOneChooseCues) {
  // Chooses the first countA cues, so the result below can come from nowhere but the fallback.
  struct FirstCues : evc_Clusterer {
    int32 createClusterSubSet(const ebs_ObjectCollection&, const evc_Relator&,
                              int32 countA,
                              ebs_IntArr& indexArrA) const override {
      indexArrA.setRange(0, countA - 1);
      return countA;
    }
  };
  const ebs_ObjectArr cues = makeCues(3, {});
  ebs_IntArr chosen;
  const auto choose = [&] {
    return this->clusterer.createClusterSubSet(cues, kRelator, 2, chosen);
  };
  // The clusterers cannot choose cues themselves. Both a missing fallback and an object of another
  // class have to end in an error, the latter with the name of that class.
  EXPECT_THAT(errorOf(choose), HasSubstr("No fallback clusterer was defined"));
  this->clusterer.fallbackClusterer.set(kRelator);
  EXPECT_THAT(errorOf(choose),
              HasSubstr("Invalid fallback clusterer (evc_Relator)"));
  this->clusterer.fallbackClusterer.ptr.adopt(new FirstCues);
  EXPECT_EQ(choose(), 2);
  EXPECT_THAT(chosen, ElementsAre(0, 1));
}

TYPED_TEST(ClusterersTest, RefuseOtherCaches) {
  Cues cues(2, {});
  // A relator is an object that the field takes but that is no cache. The error comes from a
  // different method depending on processor support, hence the two signatures.
  this->clusterer.cache.set(kRelator);
  EXPECT_THAT(
      errorOf(
          [&] { this->clusterer.createClusters(kRelator, 0.5f, cues.infos); }),
      testing::AllOf(HasSubstr(this->clusterer.hasProcessorSupport()
                                   ? "::createCache( "
                                   : "::createClusters( "),
                     HasSubstr(" const:\ninvalid cache object (evc_Relator)")));
}

TEST(ClustererTest, TakesTheFirstOfEquals) {
  // All six cues have the same density, so the order of seeds, and with it the numbering, rests on
  // the rule that the first of equals wins.
  Cues pairs(6, {{0, 1, .9f}, {2, 3, .9f}, {4, 5, .9f}});
  EXPECT_EQ(vcr_Clusterer().createClusters(kRelator, 0.5f, pairs.infos), 3);
  EXPECT_THAT(pairs.clusters(), ElementsAre(1, 1, 2, 2, 3, 3));
  for (const int32 seed : {0, 2, 4}) {
    EXPECT_EQ(pairs.infos[seed].outConfidence, 1);
    EXPECT_NEAR(pairs.infos[seed + 1].outConfidence, 0.9f, 1e-5);
  }

  // The last cue is as close to the first cluster as to the second.
  Cues between(9, {{0, 1, .9f},
                   {0, 2, .9f},
                   {0, 3, .8f},
                   {4, 5, .9f},
                   {4, 6, .9f},
                   {4, 7, .8f},
                   {3, 8, .7f},
                   {7, 8, .7f}});
  EXPECT_EQ(vcr_Clusterer().createClusters(kRelator, 0.5f, between.infos), 2);
  // Cue 8 has 0.7 to both 3 and 7. Cue 3 is placed before 7 and makes its offer first, and an
  // equal offer later does not replace it.
  EXPECT_THAT(between.clusters(), ElementsAre(1, 1, 1, 1, 2, 2, 2, 2, 1));
  // 0.8 for the step from 0 to 3, times 0.7 for the step from 3 to 8.
  EXPECT_NEAR(between.infos[8].outConfidence, 0.56f, 1e-5);
}

// Forty cues, of which some are similar, some repel each other and some have
// clusters already.
Cues manyCues() {
  // The standard fixes the numbers of this generator for a given seed, so each call gives the same
  // cues. Taking remainders keeps it so, as distributions may differ between libraries.
  std::mt19937 random(5);
  std::vector<TestSim> sims;
  for (int32 i = 0; i < 40; ++i) {
    for (int32 j = i + 1; j < 40; ++j) {
      // Leaves about one pair in six of the 780, with similarities from 0.4 to 0.999, thus on both
      // sides of the 0.6 used below.
      if (random() % 6 > 0) continue;
      sims.push_back(
          {i, j, 0.4f + 0.001f * static_cast<float>(random() % 600)});
    }
  }
  return Cues(40, sims);
}

TEST(ClustererTest, FindsTheSameWithLittleMemory) {
  for (const bool repelling : {false, true}) {
    Cues cues = manyCues();
    // Groups of three neighbours in the list. The first three get 0, which means no group, and cue
    // 39 is alone with 13, which makes no group either.
    for (int32 i = 0; repelling && i < 40; ++i) {
      cues.infos[i].inRepelId = i / 3;
    }
    vcr_Clusterer clusterer;
    const int32 clusters = clusterer.createClusters(kRelator, 0.6f, cues.infos);
    EXPECT_GT(clusters, 3);
    const std::vector<int64> expected = cues.clusters();
    const int64 bytes = clusterer.memoryUsage();
    EXPECT_EQ(clusterer.efficiency(), 1);
    // With less memory, similarities are measured again instead of looked up, in the same order of
    // indices. That costs time but must not change any cluster.
    for (const int64 limit : {int64{0}, bytes / 3}) {
      clusterer.setMemoryLimit(limit);
      EXPECT_EQ(clusterer.createClusters(kRelator, 0.6f, cues.infos), clusters);
      EXPECT_EQ(cues.clusters(), expected);
      EXPECT_LT(clusterer.memoryUsage(), bytes);
      EXPECT_LT(clusterer.efficiency(), 0.6f);
    }
    vcr_DistributedClusterer distributed;
    // Without a limit, the distributed one must find the same clusters and report the same amount
    // of memory.
    EXPECT_EQ(distributed.createClusters(kRelator, 0.6f, cues.infos), clusters);
    EXPECT_EQ(cues.clusters(), expected);
    EXPECT_EQ(distributed.memoryUsage(), bytes);
  }
}

TEST(ClustererTest, DoesNotBeginWithTooLittleMemory) {
  Cues cues = manyCues();
  cues.infos[0].inClusterId = 5;
  vcr_Clusterer clusterer;
  // No memory at all cannot reach an efficiency of one half, so the calls give up with -1 instead
  // of running slowly.
  clusterer.setMemoryLimit(0);
  clusterer.setMinEfficiency(0.5f);
  EXPECT_EQ(clusterer.createClusters(kRelator, 0.6f, cues.infos), -1);
  EXPECT_EQ(clusterer.assignClusters(kRelator, 0.6f, cues.infos), -1);
  // Even then the out ids are filled, with what the in ids say.
  EXPECT_EQ(cues.infos[0].outClusterId, 5);
  EXPECT_EQ(cues.infos[1].outClusterId, 0);
}

TEST(ClustererLibraryTest, CreatesItsClasses) {
  // Compares the whole list at once, so a class that joins, leaves or changes its place makes this
  // fail.
  EXPECT_EQ(createdClasses(&vcr_create, 0x431000, 0x43100C),
            "vcr_Thread vcr_ThreadPool vcr_CueInfo vcr_CueInfoBase "
            "vcr_SimCache vcr_Clusterer vcr_IdxSimArr vcr_ClustererCache "
            "vcr_DistributedClustererJobResult vcr_DistributedClustererJob "
            "vcr_DistributedClusterer ");
}

TEST(ClustererLibraryTest, HasTheFormOfStoredFiles) {
  // Spaces and tabs count, also those at the ends of lines. The second class writes neither a
  // memory limit nor a minimal coverage.
  EXPECT_EQ(written(vcr_Clusterer()),
            "vcr_Clusterer 1.00\n{\n"
            "\tmin sim thr =        0.7\n"
            "\tmax sim thr =        0.98\n"
            "\tthreads =            0\n"
            "\tmemory limit =       -1\n"
            "\tmin cache coverage = 0\n"
            "\tcache =              ebs_ObjectRef to NULL \n"
            "\tfallback clusterer = ebs_ObjectRef to NULL \n}\n");
  EXPECT_EQ(written(vcr_DistributedClusterer()),
            "vcr_DistributedClusterer 1.00\n{\n"
            "\tmin sim thr =        0.7\n"
            "\tmax sim thr =        0.98\n"
            "\tthreads =            0\n"
            "\tcache =              ebs_ObjectRef to NULL \n"
            "\tfallback clusterer = ebs_ObjectRef to NULL \n}\n");
}

}  // namespace

FACE_NAMESPACE_END
