#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrow.h"

#include <map>

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;

vfr_SowGrowCues block(const ebs_ObjectArr& cueArrA,
                      const evc_Relator& relatorA) {
  vfr_SowGrowCues cues{{}, relatorA};
  for (int32 i = 0; i < cueArrA.size(); ++i) {
    cues.cues.push_back(&cueArrA.elementAs<evc_Cue>(i));
  }
  return cues;
}

vfr_SowGrowGraph graph(int32 sizeA, const std::vector<TestSim>& linksA) {
  vfr_SowGrowGraph graph(static_cast<size_t>(sizeA));
  for (const TestSim& link : linksA) {
    graph[link.index1].links.push_back({link.index2, link.sim});
    graph[link.index2].links.push_back({link.index1, link.sim});
  }
  return graph;
}

vfr_SowGrowThresholds thresholds(float simA) {
  vfr_SowGrowThresholds thresholds;
  thresholds.sim = simA;
  return thresholds;
}

struct SowGrowTest : testing::Test {
  const ebs_ObjectArr cues = makeCues(6, {{0, 1, .9f},
                                          {1, 2, .8f},
                                          {0, 2, .4f},
                                          {2, 3, .75f},
                                          {3, 4, .9f},
                                          {4, 5, .45f}});
  const evc_Relator relator{};
};

TEST_F(SowGrowTest, GroupsSimilarCues) {
  EXPECT_THAT(vfr_sowGrowCreate(thresholds(0.5f), block(cues, relator), -1),
              ElementsAre(0, 0, 0, 1, 1, -1));
  EXPECT_THAT(vfr_sowGrowCreate(thresholds(0.5f), block(cues, relator), 2),
              ElementsAre(0, 1, 0, 2, 2, -1));
  EXPECT_THAT(vfr_sowGrowCreate(thresholds(0.95f), block(cues, relator), -1),
              ElementsAre(-1, -1, -1, -1, -1, -1));
  EXPECT_EQ(vfr_sowGrowCreate({}, {{}, relator}, -1).size(), 0);
}

TEST_F(SowGrowTest, AssignsToTheClustersThatThereAre) {
  ebs_IntArr ids = intArr({-1, -1, -1, -1, 7, -1});
  vfr_sowGrowAssign(thresholds(0.5f), block(cues, relator), ids);
  EXPECT_THAT(ids, ElementsAre(7, 7, 7, 7, 7, -1));
  ids.fill(-1);
  vfr_sowGrowAssign(thresholds(0.5f), block(cues, relator), ids);
  EXPECT_THAT(ids, ElementsAre(-1, -1, -1, -1, -1, -1));
}

struct StampRelator : evc_Relator {
  uint32 imageStamp(const evc_Cue& cueA) const override {
    return stamps.at(&cueA);
  }
  using evc_Relator::imageStamp;
  std::map<const evc_Cue*, uint32> stamps;
};

// Cues 0 and 1 are of one image, and both look like cue 2.
TEST(SowGrowStampTest, KeepsPeopleOfOneImageApart) {
  const struct {
    const char* name;
    float sim01;
    uint32 stamp;
    bool keepImageApart, together;
  } kCases[] = {
      {"two people", 0.9f, 5, true, false},
      {"one person, twice", 0.99f, 5, true, true},
      {"of unknown images", 0.9f, 0, true, true},
      {"images don't matter", 0.9f, 5, false, true},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const ebs_ObjectArr cues =
        makeCues(3, {{0, 1, c.sim01}, {0, 2, 0.8f}, {1, 2, 0.85f}});
    StampRelator relator;
    vfr_SowGrowCues all = block(cues, relator);
    all.keepImageApart = c.keepImageApart;
    relator.stamps = {
        {all.cues[0], c.stamp}, {all.cues[1], c.stamp}, {all.cues[2], 6}};
    const ebs_IntArr ids = vfr_sowGrowCreate({}, all, -1);
    EXPECT_EQ(ids[1], 0);
    EXPECT_EQ(ids[2], 0);
    EXPECT_EQ(ids[0], c.together ? 0 : -1);
  }
}

TEST(SowGrowStepTest, WeighsCopiesLess) {
  EXPECT_NEAR(vfr_sowGrowWeight(0.9f, 0.5f, 0.98f), 0.4f, 1e-6);
  EXPECT_NEAR(vfr_sowGrowWeight(0.985f, 0.5f, 0.98f), 0.485f * 0.015f, 1e-6);
  EXPECT_NEAR(vfr_sowGrowWeight(1, 0.5f, 0.98f), 0.005f, 1e-6);
  EXPECT_NEAR(vfr_sowGrowWeight(1, 0.99f, 0.98f), 0.01f, 1e-6);
  EXPECT_EQ(vfr_sowGrowWeight(0.4f, 0.5f, 0.98f), 0);
}

TEST(SowGrowStepTest, SowsNothingForWeakLinks) {
  ebs_IntArr ids = intArr({-1, -1});
  vfr_sowGrowSow(thresholds(0.5f), graph(2, {{0, 1, 0.50005f}}), ids);
  EXPECT_THAT(ids, ElementsAre(-1, -1));
}

TEST(SowGrowStepTest, FusesLinkedClusters) {
  // Two of the three cues of cluster 1 are linked with cluster 0, one of the
  // two of cluster 2 is.
  const vfr_SowGrowGraph links = graph(9, {{0, 4, 1}, {1, 5, 1}, {2, 7, 1}});
  ebs_IntArr ids = intArr({0, 0, 0, 0, 1, 1, 1, 2, 2});
  vfr_sowGrowFuse(links, 0.6f, ids);
  EXPECT_THAT(ids, ElementsAre(0, 0, 0, 0, 0, 0, 0, 2, 2));
}

TEST(SowGrowStepTest, DissolvesClustersOfOne) {
  ebs_IntArr ids = intArr({0, 0, 1, 2, 2});
  vfr_sowGrowDissolve(graph(5, {{2, 3, 0.8f}}), ids);
  EXPECT_THAT(ids, ElementsAre(0, 0, 1, 1, 1));
  // Numbers without a cue go, too.
  ids = intArr({0, 3, 3, 5, 5});
  vfr_sowGrowDissolve(graph(5, {}), ids);
  EXPECT_THAT(ids, ElementsAre(-1, 0, 0, 1, 1));
}

TEST(SowGrowStepTest, DealsLargeClustersOut) {
  ebs_IntArr ids = intArr({0, 1, 1, 2, 1, 1, 1, 1, 1, 0});
  vfr_sowGrowSplit(3, ids);
  EXPECT_THAT(ids, ElementsAre(0, 1, 2, 4, 3, 1, 2, 3, 1, 0));
}

}  // namespace

FACE_NAMESPACE_END
