/*
 * Checks which neighbours a cache keeps under a threshold, a memory limit and the pair filters,
 * and how a list of the best pairs is kept, changed and stored.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/SimCache.h"

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;

std::vector<std::vector<int32>> neighbours(const vcr_SimCache& cacheA) {
  std::vector<std::vector<int32>> rows;
  for (const vcr_IdxSimArr& row : cacheA.rows) {
    rows.emplace_back();
    for (const vcr_IdxSim& pair : row) rows.back().push_back(pair.index);
  }
  return rows;
}

// Four pairs are above 0.5: 0-2, 0-4, 2-3 and 2-4; 1-3 is not. Records 2 and 4 share cluster 5, 3
// is in cluster 6, and 0 and 1 have none.
class SimCacheTest : public testing::Test {
 protected:
  SimCacheTest()
      : cues(makeCues(5, {{0, 2, 0.6f},
                          {0, 4, 0.9f},
                          {2, 3, 0.8f},
                          {2, 4, 0.7f},
                          {1, 3, 0.4f}})),
        infos(cues, intArr({-1, -1, 5, 6, 5})),
        base(relator) {
    base.create(infos, vcr_ALL_CUES);
  }

  const ebs_ObjectArr cues;
  const evc_Relator relator;
  const evc_CueInfoArr infos;
  vcr_CueInfoBase base;
  vcr_SimCache cache;
};

TEST_F(SimCacheTest, HoldsAllThatIsAboveTheThreshold) {
  cache.create(0.5f, base);
  EXPECT_THAT(
      neighbours(cache),
      ElementsAre(ElementsAre(2, 4), ElementsAre(), ElementsAre(0, 3, 4),
                  ElementsAre(2), ElementsAre(0, 2)));
  EXPECT_NEAR(cache.rows[4][1].sim, 0.7f, 1e-5);
  // Four pairs, each in two rows, with 8 bytes an entry.
  EXPECT_EQ(cache.bytes(), 8 * 8);
  cache.create(base.sim(2, 4), base);  // Not what equals it.
  EXPECT_THAT(neighbours(cache),
              ElementsAre(ElementsAre(4), ElementsAre(), ElementsAre(3),
                          ElementsAre(2), ElementsAre(0)));
}

TEST_F(SimCacheTest, StopsWhereMemoryEnds) {
  // The limit is checked after a row is added, so even 0 leaves the first one. It still names 2
  // and 4, which have no rows themselves.
  cache.maxCacheBytes = 0;
  cache.create(0.5f, base);
  EXPECT_THAT(neighbours(cache), ElementsAre(ElementsAre(2, 4)));
  // Row 0 takes 16 bytes and row 1 none, which is not above the limit. Row 2 brings the total to
  // 40 and is the last.
  cache.maxCacheBytes = 16;
  cache.create(0.5f, base);
  EXPECT_THAT(neighbours(cache), ElementsAre(ElementsAre(2, 4), ElementsAre(),
                                             ElementsAre(0, 3, 4)));
  const vcr_SimCache copy = cache;
  EXPECT_EQ(copy.maxCacheBytes, 16);
  EXPECT_TRUE(copy.rows.empty());
}

TEST_F(SimCacheTest, SkipsPairsThatNobodyNeeds) {
  // Drops 2-3 and 2-4, whose records all have a cluster.
  cache.filter.skipBothClustered = true;
  cache.create(0.5f, base);
  EXPECT_THAT(neighbours(cache),
              ElementsAre(ElementsAre(2, 4), ElementsAre(), ElementsAre(0),
                          ElementsAre(), ElementsAre(0)));
  cache.filter = {};
  // Leaves 2-4 alone, the only similar pair within one cluster.
  cache.filter.skipUnequalClusterId = true;
  cache.create(0.5f, base);
  EXPECT_THAT(neighbours(cache),
              ElementsAre(ElementsAre(), ElementsAre(), ElementsAre(4),
                          ElementsAre(), ElementsAre(2)));
  cache.filter = {};
  cache.filter.skipEqualClusterId = true;
  cache.create(0.5f, base);
  EXPECT_THAT(neighbours(cache),
              ElementsAre(ElementsAre(2, 4), ElementsAre(), ElementsAre(0, 3),
                          ElementsAre(2), ElementsAre(0)));
}

TEST(IdxSimArrTest, KeepsTheBest) {
  // Takes a copy, as popping empties the list.
  const auto indexes = [](vcr_IdxSimArr arrA) {
    std::vector<int32> indexes;
    while (arrA.size() > 0) indexes.push_back(arrA.popLast().index);
    return indexes;
  };
  vcr_IdxSimArr best;
  // An empty list has no worst pair to beat, so an update adds nothing.
  best.updateTopN({7, 1}, 3);
  EXPECT_EQ(best.size(), 0);
  for (const vcr_IdxSim& pair :
       {vcr_IdxSim{0, .5f}, {1, .9f}, {2, .1f}, {3, .7f}, {4, .2f}}) {
    best.insertTopN(pair, 3);
  }
  EXPECT_THAT(indexes(best), ElementsAre(1, 3, 0));
  best.updateTopN({0, 0.8f}, 3);  // Better than it was.
  EXPECT_THAT(indexes(best), ElementsAre(1, 0, 3));
  best.updateTopN({5, 0.75f}, 3);  // In place of the worst.
  EXPECT_THAT(indexes(best), ElementsAre(1, 0, 5));
  // Not above the 0.75 that is now the worst, so it is ignored.
  best.updateTopN({6, 0.6f}, 3);
  EXPECT_THAT(indexes(best), ElementsAre(1, 0, 5));

  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read = readFrom<vcr_IdxSimArr>(written(best, ioType), ioType);
    EXPECT_THAT(indexes(read), ElementsAre(1, 0, 5));
  }
  // Stored from worst to best, the reverse of the order in which pairs are popped.
  EXPECT_EQ(written(best),
            "vcr_IdxSimArr 1.00\n{\n\tsize = 3 ( 5, 0.75) ( 0, 0.8) "
            "( 1, 0.9) \n}\n");
}

}  // namespace

FACE_NAMESPACE_END
