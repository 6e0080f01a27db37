/*
 * Tests both searchers against a small set of cues with known similarities, and the exhaustive one
 * also with vectors and with pictures of persons. The fixture's found() runs a search, checks
 * sizes and similarities against the relator, and returns the indexes for the tests to compare.
 * Since the cluster searcher cannot prepare itself, a derived class in the test fills in its
 * state.
 */
#include <algorithm>
#include <cmath>
#include <functional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Exhaustive.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/RandomFlatCluster.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_model_set.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

testing::Environment* const searcherLibrary = startBeforeTests(&vcs_initLib);

// The last one is the probe.
class SearcherTest : public testing::Test {
 protected:
  std::vector<int32> found(const evc_Searcher& searcherA, int32 sizeA) const {
    // Starts with old entries, so a search that does not resize the array is noticed.
    ebs_IntArr indexes = intArr({7, 8, 9});
    ebs_FloatArr sims;
    const int32 count =
        searcherA.search(cues.elementAs<evc_Cue>(6), sizeA, indexes, sims);
    EXPECT_EQ(count, indexes.size());
    EXPECT_EQ(count, sims.size());
    for (int32 i = 0; i < count; ++i) {
      // Compared exactly, though the searchers pass the probe first and this passes it second, so
      // the relator must give the same value both ways.
      EXPECT_EQ(sims[i], relator.sim(cues.elementAs<evc_Cue>(indexes[i]),
                                     cues.elementAs<evc_Cue>(6)));
    }
    return {indexes.begin(), indexes.end()};
  }

  // Cue 2 is at .9 to the probe, cue 4 at .8, cues 1 and 3 tie at .5, and cue 0 is at .3. Cue 5
  // has no entry and ranks last.
  const ebs_ObjectArr cues = makeCues(
      7, {{0, 6, .3f}, {1, 6, .5f}, {2, 6, .9f}, {3, 6, .5f}, {4, 6, .8f}});
  const evc_Relator relator{};
};

TEST_F(SearcherTest, ExhaustiveFindsTheBest) {
  vcs_Exhaustive searcher;
  EXPECT_THAT(errorOf([&] { found(searcher, 3); }),
              HasSubstr("Relator missing. Call function 'assign' first."));
  ebs_ObjectArr stored;
  // Leaves out cue 6, so that the probe cannot find itself.
  stored.select(cues, intArr({0, 1, 2, 3, 4, 5}), ebs_SHARE);
  searcher.assign(stored, relator);
  EXPECT_THAT(found(searcher, 0), ElementsAre());
  // Cue 1 takes the last place ahead of its equal, cue 3, because it is offered first.
  EXPECT_THAT(found(searcher, 3), ElementsAre(2, 4, 1));
  EXPECT_THAT(found(searcher, 9), ElementsAre(2, 4, 1, 3, 0, 5));
  // A copy does not take over the assignment, so it must be assigned anew.
  const vcs_Exhaustive copy = searcher;
  EXPECT_THAT(errorOf([&] { found(copy, 3); }), HasSubstr("Relator missing"));
}

// Vectors are compared several at a time, which must not show.
TEST_F(SearcherTest, ExhaustiveComparesVectorsAsTheirRelator) {
  ebs_ObjectArr vectors;
  // 157 cues make batches of 64, 64 and 29. The short vectors are 13, 53, 93 and 133, so each
  // batch has at least one.
  for (int32 i = 0; i < 157; ++i) {
    evc_FloatCue cue;
    // Some are shorter than the others.
    for (int32 k = 0; k < (i % 40 == 13 ? 20 : 30); ++k) {
      cue.features.append(std::sin(static_cast<float>(i * i + 7 * k)));
    }
    vectors.append().set(cue);
  }
  vcs_Exhaustive searcher;
  searcher.assign(vectors, relator);
  const auto& probe = vectors.elementAs<evc_Cue>(77);
  ebs_IntArr indexes;
  ebs_FloatArr sims;
  EXPECT_EQ(searcher.search(probe, 157, indexes, sims), 157);
  for (int32 i = 0; i < 157; ++i) {
    EXPECT_EQ(sims[i],
              relator.sim(probe, vectors.elementAs<evc_Cue>(indexes[i])));
  }
  EXPECT_TRUE(std::is_sorted(sims.begin(), sims.end(), std::greater<float>()));
}

TEST_F(SearcherTest, ClustersAreLookedIntoByTheirCentres) {
  // Cues 1 and 4 are the centres, of 0 and 3, and of 2 and 5.
  struct Clustered : vcs_RandomFlatCluster {
    Clustered(const ebs_ObjectArr& cuesA, const evc_Relator& relatorA) {
      for (int32 i = 0; i < 6; ++i) {
        preparedE.cues.push_back(&cuesA.elementAs<evc_Cue>(i));
      }
      preparedE.relator.set(relatorA);
      preparedE.memberIndices = intArr({1, 4, 0, 3, 2, 5});
      // Centre 1 owns places 2 and 3 of the member indices, which are cues 0 and 3; centre 4 owns
      // places 4 and 5, which are cues 2 and 5.
      preparedE.clusterStarts = intArr({2, 4, 6});
      preparedE.centreCount = clusters = 2;
    }
    using vcs_RandomFlatCluster::preparedE;
  };
  Clustered searcher(cues, relator);
  // The density is still 0, yet one cluster is visited. Centre 4 beats centre 1 by .8 to .5, so
  // cues 2 and 5 are compared, while 0 and 3 are never seen.
  EXPECT_THAT(found(searcher, 5), ElementsAre(2, 4, 1, 5));
  EXPECT_THAT(found(searcher, 2), ElementsAre(2, 4));
  searcher.searchDensity = 1;
  // Both clusters are visited now. The huge size reserves nothing, as the buffer grows with the
  // offers.
  EXPECT_THAT(found(searcher, 0x7FFFFFFF), ElementsAre(2, 4, 1, 3, 0, 5));

  // No cluster is better than the others.
  struct Unsure : evc_Relator {
    float sim(const evc_Cue&, const evc_Cue&) const override { return NAN; }
  };
  searcher.preparedE.relator.ptr.adopt(new Unsure);
  // NaN is not above any limit, so no centre is accepted and no cluster visited.
  EXPECT_THAT(found(searcher, 3), ElementsAre());

  // Leaves five cues for six member indices.
  searcher.preparedE.cues.pop_back();
  EXPECT_THAT(errorOf([&] { found(searcher, 3); }),
              HasSubstr("Index array mismatch"));
  // The counts still differ, but readiness is checked before them.
  searcher.preparedE.isReady = false;
  EXPECT_THAT(errorOf([&] { found(searcher, 3); }),
              HasSubstr("Search engine is not ready"));
}

TEST_F(SearcherTest, ClustersCannotBeMadeHere) {
  auto searcher = readFrom<vcs_RandomFlatCluster>(
      "vcs_RandomFlatCluster 1.00\nrandom seed = 3 clusters = 40 "
      "search density = 0.25");
  EXPECT_EQ(written(searcher),
            "vcs_RandomFlatCluster 1.00\n"
            "random seed =    3\n"
            "clusters =       40\n"
            "search density = 0.25\n");
  const std::string threads = "This function uses the Threads library.";
  EXPECT_THAT(errorOf([&] { searcher.assign(cues, relator); }),
              HasSubstr(threads));
  EXPECT_THAT(errorOf([&] { searcher.clusterStep(nullptr); }),
              HasSubstr(threads));
  EXPECT_THAT(errorOf([&] {
                esm_OutMemStream out(esm_IO_TEXT);
                searcher.saveClusterData(out);
              }),
              HasSubstr(threads));
  EXPECT_THAT(errorOf([&] {
                esm_InMemStream in("", 0, esm_IO_TEXT);
                searcher.loadClusterData(in);
              }),
              HasSubstr(threads));
  // Reading the settings from text brings no relator, so the first check of the search fails.
  EXPECT_THAT(errorOf([&] { found(searcher, 3); }),
              HasSubstr("relator missing ('assign' was not called)"));
}

TEST(PersonSearchTest, FindsTheOtherPicturesOfAPersonFirst) {
  const TestModelSet models;
  const ebs_ObjectArr cues = models.convertPersons(12, 4);
  vcs_Exhaustive searcher;
  searcher.assign(cues, models.relator());
  for (int32 i = 0; i < cues.size(); ++i) {
    ebs_IntArr indexes;
    ebs_FloatArr sims;
    searcher.search(cues.elementAs<evc_Cue>(i), 4, indexes, sims);
    // Pictures of a person stand four in a row, so probe 13 must find 12 to 15, itself among them.
    for (const int32 index : indexes) EXPECT_EQ(index / 4, i / 4);
  }
}

TEST(SearcherLibraryTest, CreatesItsClasses) {
  EXPECT_EQ(createdClasses(&vcs_create, 0x426000, 0x426002),
            "vcs_Exhaustive vcs_RandomFlatCluster ");
}

}  // namespace

FACE_NAMESPACE_END
