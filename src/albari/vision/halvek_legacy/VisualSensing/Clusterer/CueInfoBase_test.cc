/*
 * Tests how a base is built from cue infos, how its records compare and repel, and how it is
 * checked, hashed and stored. The fixture holds six cue infos and an empty base with a relator.
 * Its tests fill the base with create and then look at records by position, which differs from the
 * position in infos; sourceIndex leads from one to the other. Cluster numbers in the base are
 * indices of the sorted earlier ids.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/CueInfoBase.h"

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Three clusters that had ids before, two groups and a group of one.
class CueInfoBaseTest : public testing::Test {
 protected:
  CueInfoBaseTest()
      : cues(makeCues(6, {{0, 2, 0.5f}, {1, 4, 0.5f}})),
        infos(cues, intArr({-1, 4, -1, 9, 4, 6})),
        base(relator) {
    // Sources 1 and 4 share 7, sources 0 and 2 share 8. The 3 occurs once and 0 stands for no
    // group, so create leaves sources 5 and 3 without a repel id.
    const int64 repelIds[] = {8, 7, 8, 0, 7, 3};
    for (int32 i = 0; i < 6; ++i) infos[i].inRepelId = repelIds[i];
    infos[0].inAttractId = infos[2].inAttractId = -5;
  }

  template <typename Field>
  std::vector<int32> fields(Field vcr_CueInfo::*fieldA) const {
    std::vector<int32> values;
    for (const vcr_CueInfo& record : base) values.push_back(record.*fieldA);
    return values;
  }

  const ebs_ObjectArr cues;
  const evc_Relator relator;
  evc_CueInfoArr infos;
  vcr_CueInfoBase base;
};

TEST_F(CueInfoBaseTest, PutsGroupsThatRepelSideBySide) {
  base.create(infos, vcr_ALL_CUES);
  EXPECT_THAT(fields(&vcr_CueInfo::sourceIndex), ElementsAre(1, 4, 0, 2, 3, 5));
  EXPECT_THAT(fields(&vcr_CueInfo::repelId), ElementsAre(0, 0, 1, 1, -1, -1));
  EXPECT_THAT(fields(&vcr_CueInfo::attractId),
              ElementsAre(-1, -1, 0, 0, -1, -1));
  // The earlier ids are 5, 7 and 10, so source 3, which had 10, is in cluster 2, and source 5,
  // which had 7, is in cluster 1.
  EXPECT_THAT(fields(&vcr_CueInfo::id), ElementsAre(0, 0, -1, -1, 2, 1));
  ebs_Int64Arr map;
  base.idMap(map);
  EXPECT_THAT(map, ElementsAre(5, 7, 10));
  EXPECT_EQ(base.maxId(), 2);
  EXPECT_EQ(base.clusters(), 3);

  base.create(infos, vcr_UNCLUSTERED_CUES);
  EXPECT_THAT(fields(&vcr_CueInfo::sourceIndex), ElementsAre(0, 2));
  // Clustered cues are left out as records, but their three ids still count, so that new clusters
  // can keep clear of them.
  EXPECT_EQ(base.srcIdFrq.size(), 3);
  base.create(infos, vcr_CLUSTERED_CUES);
  EXPECT_THAT(fields(&vcr_CueInfo::sourceIndex), ElementsAre(1, 4, 3, 5));
}

TEST_F(CueInfoBaseTest, AttractionIsStrongerThanRepulsion) {
  base.create(infos, vcr_ALL_CUES);
  EXPECT_EQ(base.sim(0, 1), 0);             // They repel each other.
  EXPECT_NEAR(base.sim(2, 3), 1.5f, 1e-5);  // These attract each other, too.
  EXPECT_EQ(base.sim(3, 2), base.sim(2, 3));
  EXPECT_TRUE(base[0].repels(base[1]));
  EXPECT_FALSE(base[2].repels(base[3]));
  EXPECT_FALSE(base[4].repels(base[5]));

  EXPECT_FALSE(base.isRepelled(0, 1));  // Not until record 0 is placed.
  base[0].place();
  EXPECT_TRUE(base.isRepelled(0, 1));
  EXPECT_FALSE(base.isRepelled(1, 1));
  // A record is not kept away by itself, and its partner, record 1, is not placed yet.
  EXPECT_FALSE(base.isRepelled(0, 0));
  EXPECT_FALSE(base.isRepelled(0, 4));
}

TEST(CueInfoBaseIdTest, FindsFreeIds) {
  // Offsets start at 1, since 0 means no cluster. With 1, 2, 3 and 10 taken, three clusters get 4
  // to 6. With 5 and 6 taken, five clusters from 1 on would run into 5, so they begin at 7.
  // Negative ids are not in the way.
  const struct {
    std::vector<int64> taken;
    int64 maxId, offset;
  } kCases[] = {
      {{}, 5, 1},     {{1, 2, 3, 10}, 2, 4}, {{5, 6}, 2, 1},
      {{5, 6}, 4, 7}, {{-7, -1}, 0, 1},      {{-1, 1}, 0, 2},
  };
  for (const auto& c : kCases) {
    vcr_CueInfoBase base;
    for (const int64 id : c.taken) base.srcIdFrq.set(id);
    base.srcIdFrq.mergeBlocks();
    EXPECT_EQ(base.freeIdOffset(c.maxId), c.offset)
        << testing::PrintToString(c.taken);
  }
}

TEST_F(CueInfoBaseTest, SaysWhatIsInconsistent) {
  const auto error = [&] { return errorOf([&] { base.checkConsistency(); }); };
  base.create(infos, vcr_ALL_CUES);
  EXPECT_EQ(error(), "");
  base[4].repelId = 0;
  EXPECT_THAT(error(), HasSubstr("incorrect repel id (0) at position 4"));
  base[4].repelId = -1;
  base[5].repelId = 2;
  EXPECT_THAT(error(), HasSubstr("incorrect repel id (2) at position 5"));
  // Position 5 is still wrong here, which shows that a null cue is reported ahead of it, and a
  // missing relator ahead of both.
  base[1].cue = nullptr;
  EXPECT_THAT(error(), HasSubstr("cue pointer is NULL at index position 1"));
  base.relator = nullptr;
  EXPECT_THAT(error(), HasSubstr("relator not defined"));

  ebs_Int64Arr map;
  map.size(3, false);
  map.fill(1);
  base.testIdMap(map);
  map[1] = 0;
  EXPECT_THAT(errorOf([&] { base.testIdMap(map); }),
              HasSubstr("id 1 is mapped to zero"));
  map.size(1, true);
  EXPECT_THAT(errorOf([&] { base.testIdMap(map); }),
              HasSubstr("id 2 is out of range"));
}

TEST_F(CueInfoBaseTest, HashesCuesAndGroups) {
  base.create(infos, vcr_ALL_CUES);
  const uint32 hash = base.hash();
  EXPECT_EQ(base.hash(), hash);
  base[1].attractId = 3;
  EXPECT_NE(base.hash(), hash);

  // Templates count word by word: here the size, 1 and 2.
  const uint32 words[] = {12, 1, 2};
  const evc_ExtCue cue(words);
  vcr_CueInfo record;
  // Without a cue the hash is its start value; the words then go through vcr_hashStep in order.
  EXPECT_EQ(record.tmplHash(), 5678u);
  record.cue = &cue;
  EXPECT_EQ(record.tmplHash(),
            vcr_hashStep(vcr_hashStep(vcr_hashStep(5678, 12), 1), 2));
}

TEST_F(CueInfoBaseTest, IsStored) {
  base.create(infos, vcr_CLUSTERED_CUES);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Cue and relator pointers are not stored, so the written forms are compared.
    const auto read = readFrom<vcr_CueInfoBase>(written(base, ioType), ioType);
    EXPECT_EQ(written(read), written(base));
  }
  EXPECT_EQ(readFrom<vcr_CueInfoBase>("vcr_CueInfoBase 1.00 { size = 1 "
                                      "vcr_CueInfo 1.00 { id = 3 } }")[0]
                .id,
            3);
}

}  // namespace

FACE_NAMESPACE_END
