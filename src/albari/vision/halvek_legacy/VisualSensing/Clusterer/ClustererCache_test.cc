/*
 * Tests that a cache made in parts holds the same as one made at once, and that parts which don't
 * fit are refused. The fixture makes 20 cues with six known similarities, five of them above the
 * threshold of 0.5 that the tests use. It fills whole in one go, as the result to compare with.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/ClustererCache.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/SimCache.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Writes the rows as text, so that two caches can be compared by content and not by the addresses
// of their rows.
std::string text(const std::vector<const vcr_IdxSimArr*>& rowsA) {
  std::string text;
  for (const vcr_IdxSimArr* const row : rowsA) text += written(*row);
  return text;
}

class ClustererCacheTest : public testing::Test {
 protected:
  ClustererCacheTest()
      : cues(makeCues(20, {{0, 2, 0.6f},
                           {0, 19, 0.9f},
                           {2, 11, 0.8f},
                           {2, 4, 0.7f},
                           {1, 3, 0.4f},
                           {12, 17, 0.99f}})),
        infos(cues, ids()),
        base(relator) {
    base.create(infos, vcr_ALL_CUES);
    whole.createPartialCache(0.5f, base, 0, 1);
  }
  static ebs_IntArr ids() {
    ebs_IntArr ids;
    ids.size(20, false);
    ids.fill(-1);
    return ids;
  }

  const ebs_ObjectArr cues;
  const evc_Relator relator;
  const evc_CueInfoArr infos;
  vcr_CueInfoBase base;
  vcr_ClustererCache whole;
};

TEST_F(ClustererCacheTest, FindsTheSameInParts) {
  vcr_ClustererCache cache;
  std::vector<int32> starts;
  int64 pairs = 0;
  // Out of order, as the order of merging mustn't matter.
  for (const int64 part : {2, 0, 3, 1}) {
    vcr_ClustererCache quarter;
    pairs += quarter.createPartialCache(0.5f, base, part, 4);
    starts.push_back(quarter.cachedOffset);
    // An empty cache counts as complete, so its rows are looked at too. Before the fourth part is
    // merged, some are missing.
    EXPECT_FALSE(cache.isComplete() && cache.rows > 0);
    cache.mergeFrom(quarter);
    EXPECT_EQ(quarter.rows, 0);
  }
  // A part begins at sqrt(part / 4) * 20, rounded down: part 2 gives 14.1 and part 3 gives 17.3.
  EXPECT_THAT(starts, ElementsAre(14, 0, 17, 10));
  EXPECT_EQ(pairs, 5);
  EXPECT_TRUE(cache.isComplete());
  EXPECT_EQ(text(cache.rowPtrs()), text(whole.rowPtrs()));

  cache.symmetrize();
  // Each of the 5 pairs is now in the rows of both its records.
  EXPECT_EQ(cache.cachedValues, 10);
  vcr_SimCache simCache;
  simCache.create(0.5f, base);
  std::vector<const vcr_IdxSimArr*> expected;
  for (const vcr_IdxSimArr& row : simCache.rows) expected.push_back(&row);
  EXPECT_EQ(text(cache.rowPtrs()), text(expected));

  // A symmetric cache takes only the like.
  EXPECT_THAT(errorOf([&] { cache.mergeFrom(whole); }),
              HasSubstr("symmetricE == true"));
  whole.symmetrize();
  vcr_ClustererCache other;
  // The empty cache takes the symmetric rows together with their flag and count.
  other.mergeFrom(whole);
  EXPECT_TRUE(other.symmetric);
  EXPECT_EQ(other.cachedValues, 10);
}

TEST_F(ClustererCacheTest, CountsRowsOnce) {
  vcr_ClustererCache cache, first, second, empty;
  first.createPartialCache(0.5f, base, 1, 2);
  second.createPartialCache(0.5f, base, 1, 2);
  cache.mergeFrom(empty);
  EXPECT_EQ(cache.rows, 0);
  cache.mergeFrom(first);
  cache.mergeFrom(second);
  // The second half begins at row 14 and has 6 rows. Merged twice, they still count as 6 and not
  // as 12.
  EXPECT_EQ(cache.cachedRows, 6);
  EXPECT_FALSE(cache.isComplete());
  EXPECT_THAT(errorOf([&] { cache.symmetrize(); }),
              HasSubstr("cache is incomplete"));
}

TEST_F(ClustererCacheTest, RefusesRowsThatDontFit) {
  vcr_ClustererCache cache, part;
  part.createPartialCache(0.5f, base, 1, 2);
  // 15 + 6 is 21, one more than the base has rows.
  EXPECT_THAT(errorOf([&] { part.createRawCache(0.5f, base, 15, 6); }),
              HasSubstr("row range outside source data range"));
  // The part begins at row 14, so it has no place for row 13.
  EXPECT_THAT(errorOf([&] { part.createRawCache(0.5f, base, 13, 2); }),
              HasSubstr("row range outside target data range"));
  EXPECT_THAT(errorOf([&] { part.createPartialCache(0.5f, base, 2, 2); }),
              HasSubstr("partIndexA (2) >= partsA (2)"));
  // The six rows would now reach from 15 to 20, past the last row, 19.
  part.cachedOffset = 15;
  EXPECT_THAT(errorOf([&] { cache.mergeFrom(part); }),
              HasSubstr("Row index (20) out of range [0, 19]"));
  part.cachedOffset = 14;
  cache.merging = true;  // But there is no row to merge with.
  EXPECT_THAT(errorOf([&] { cache.mergeFrom(part); }),
              HasSubstr("data size mismatch"));
  part.rows = 21;
  EXPECT_THAT(errorOf([&] { whole.mergeFrom(part); }),
              HasSubstr("Rows size mismatch (rowsE = 20, "
                        "partialCacheA.rows() = 21)"));
  EXPECT_TRUE(whole.isComplete());

  // Row 3 may hold just the indices 0 to 2 before the cache is symmetric.
  whole.data[3].object<vcr_IdxSimArr>().append({3, 0.9f});
  EXPECT_THAT(errorOf([&] { whole.symmetrize(); }),
              HasSubstr("Row index (3) out of range [0, 2]"));
  whole.data[3].set(evc_Relator());
  EXPECT_FALSE(whole.isComplete());
}

// Whatever a part holds, it is used safely or refused.
TEST_F(ClustererCacheTest, SurvivesDamagedParts) {
  const ebs_ObjectArr few = makeCues(3, {{0, 1, 0.9f}, {1, 2, 0.8f}});
  const evc_CueInfoArr fewInfos(few, intArr({-1, -1, -1}));
  base.create(fewInfos, vcr_ALL_CUES);
  vcr_ClustererCache part;
  part.createPartialCache(0.5f, base, 0, 1);
  int32 refused = 0;
  forDamagedData(part, [&](const std::string& dataA, esm_IOType ioTypeA) {
    // Reading, merging and symmetrizing may each raise, and a damaged part counts once whichever
    // does.
    refused += !errorOf([&] {
                  auto damaged = readFrom<vcr_ClustererCache>(dataA, ioTypeA);
                  vcr_ClustererCache cache;
                  cache.rows = 3;  // Else it has room for what a part says.
                  cache.mergeFrom(damaged);
                  cache.symmetrize();
                }).empty();
  });
  // Shows that damage was noticed. Without this, the test would pass even if nothing were ever
  // refused.
  EXPECT_GT(refused, 100);
}

TEST_F(ClustererCacheTest, HasTheFormOfStoredFiles) {
  // The names and their order come from forFields, so a change there changes the form of stored
  // files and fails here.
  EXPECT_EQ(written(vcr_ClustererCache()),
            "vcr_ClustererCache 1.00\n{\n"
            "\tskip both clustered =     false\n"
            "\tskip equal cluster id =   false\n"
            "\tskip unequal cluster id = false\n"
            "\trows =                    0\n"
            "\tcached offset =           0\n"
            "\tcached rows =             0\n"
            "\tcached values =           0\n"
            "\tmerging =                 false\n"
            "\tsymmetric =               false\n"
            "\tdata =                    ebs_ObjectArr size = 0\n\n}\n");
}

}  // namespace

FACE_NAMESPACE_END
