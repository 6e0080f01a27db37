/*
 * Tests the relators that compare jets at their best displacement. For the graph relator, a bunch
 * graph is made from three drawn textures and laid on the same, moved or other pictures, to check
 * similarities, displacements and what the cache keeps. For the relators of two faces, jets of
 * known similarity show how thresholds, weights and mismatched input are handled.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/DispRelator.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Graph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

ege_Cluster2D makePositions() {
  ege_Cluster2D positions;
  positions.add({20, 20});
  positions.add({44, 20});
  positions.add({32, 44});
  return positions;
}

evc_CueImagePtr makeImage(const ets_Float2DVec& offsetA, int32 seedA) {
  auto* const image = new egc_APhSpcCueImg;
  evc_CueImagePtr ptr;
  ptr.adopt(image);
  image->init(makeTexture(offsetA, seedA), makeGaborParam());
  return ptr;
}

// Of several pictures.
evc_CueGraphPtr makeGraph() {
  egc_APhBunchCueArr bunches;
  bunches.init(3, makeGaborParam());
  for (int32 node = 0; node < 3; ++node) {
    egc_APhHomCueArr jets;
    jets.init(3, makeGaborParam());
    for (int32 seed = 1; seed <= 3; ++seed) {
      const evc_CueImagePtr image = makeImage({}, seed);
      // Seeds 1 to 3 become jets 0 to 2 of the node's bunch, so the graph knows each of the three
      // pictures.
      jets.setCue(seed - 1, static_cast<const egc_APhCue&>(
                                image->cue(makePositions()[node])));
    }
    bunches.setBunch(node, jets);
  }
  auto* const graph = new egc_APhBunchGraph;
  evc_CueGraphPtr ptr;
  ptr.adopt(graph);
  graph->clusterRef.set(makePositions());
  graph->cueCollectionRef.set(bunches);
  return ptr;
}

TEST(DispGraphImageRelatorTest, FitsBestAtItsOwnNodes) {
  egc_DispGraphImageRelator relator;
  relator.assign(makeGraph());
  for (int32 seed = 1; seed <= 3; ++seed) {
    relator.assign(makeImage({}, seed));
    const float best = relator.sim(makePositions());
    // The bunch of each node holds the very jet found there, so the best fit is nearly 1 for each
    // picture.
    EXPECT_NEAR(best, 1, 1e-3);
    for (const ets_Float2DVec& offset :
         {ets_Float2DVec(8, 0), {0, -8}, {-15, 12}}) {
      ege_Cluster2D moved = makePositions();
      moved.translate(offset);
      // Away from the nodes, the similarity has to fall clearly, not just by rounding.
      EXPECT_LT(relator.sim(moved), best - 0.02);
    }
  }
}

TEST(DispGraphImageRelatorTest, FindsWhereAPictureMoved) {
  const struct {
    float fraction;
    // Covers the four ways through the comparison: all jets or a part of them, each with whole
    // jets and with a range of levels.
    int32 high, low;
  } kCases[] = {{1, 0, 0}, {0.3f, 0, 0}, {1, 1, 0}, {0.3f, 0, 1}};
  for (const auto& c : kCases) {
    egc_DispGraphImageRelator relator;
    relator.fastDispFraction = c.fraction;
    relator.ignoreHighLevels = c.high;
    relator.ignoreLowLevels = c.low;
    relator.assign(makeGraph());
    relator.assign(makeImage({1, -1}, 2));
    ets_Float2DVecArr vecs;
    ebs_FloatArr sims;
    EXPECT_GT(relator.disp(vecs, sims), 0.9);
    for (const ets_Float2DVec& vec : vecs) {
      // Each node has to find the offset of the picture by itself, to within a third of a pixel or
      // so.
      EXPECT_NEAR(vec.x, 1, 0.3);
      EXPECT_NEAR(vec.y, -1, 0.3);
    }
  }
}

TEST(DispGraphImageRelatorTest, RemembersSomePositions) {
  egc_DispGraphImageRelator relator;
  relator.cachedPositions = 2;
  relator.assign(makeGraph());
  // Kept here because the relator shares this image, so the test can change it without calling
  // assign().
  const evc_CueImagePtr image = makeImage({}, 1);
  relator.assign(image);
  const float sim1 = relator.sim(0, {20, 20});
  const float sim2 = relator.sim(0, {21, 20});
  // Behind its back, the image becomes another one.
  static_cast<egc_APhSpcCueImg&>(*image).init(makeTexture({9, 9}, 2),
                                              makeGaborParam());
  // The picture is another one now, so the old value can only come from the cache.
  EXPECT_EQ(relator.sim(0, {20, 20}), sim1);
  EXPECT_EQ(relator.sim(0, {21, 20}), sim2);
  relator.sim(0, {22, 20});  // Takes the place of the second one.
  EXPECT_EQ(relator.sim(0, {20, 20}), sim1);
  // No longer kept, so it is computed from the new picture.
  EXPECT_NE(relator.sim(0, {21, 20}), sim2);
  // Assigning even the same image empties the cache.
  relator.assign(image);
  EXPECT_NE(relator.sim(0, {20, 20}), sim1);

  evc_CueGraphPtr other;
  other.create();
  EXPECT_THAT(errorOf([&] { relator.assign(other); }),
              HasSubstr("cannot assign graph 'evc_CueGraph'"));
}

TEST(DispGraphImageRelatorTest, ForgetsResultsOfOtherSettings) {
  egc_DispGraphImageRelator relator, other;
  other.ignoreHighLevels = 1;
  for (auto* const each : {&relator, &other}) {
    each->assign(makeGraph());
    each->assign(makeImage({3, 1}, 1));
  }
  const float sim = relator.sim(0, {20, 20});
  const float otherSim = other.sim(0, {20, 20});
  EXPECT_NE(sim, otherSim);
  // Copying and reading change the settings without assigning a graph or image. The result kept
  // for the same position must not be returned.
  relator.copy(other);
  EXPECT_EQ(relator.sim(0, {20, 20}), otherSim);
  readFrom(written(egc_DispGraphImageRelator()), relator);
  // The settings read are the defaults, which relator had at first, so the first result comes
  // back.
  EXPECT_EQ(relator.sim(0, {20, 20}), sim);
}

TEST(DispCueArrThrRelatorTest, CountsOnlyGoodNodes) {
  egc_APhHomCueArr jets1, jets2;
  jets1.init(2, makeGaborParam());
  jets2.init(2, makeGaborParam());
  const evc_CueImagePtr image = makeImage({}, 1);
  const egc_APhCue jet = static_cast<const egc_APhCue&>(image->cue(20, 30));
  egc_APhCue half = jet;
  // Magnitudes half as large make the similarity half as large, because the jet is not scaled
  // again.
  for (ebs_AbsPhase& component : half.components) component.abs /= 2;
  jets1.setCue(0, jet);
  jets1.setCue(1, jet);
  jets2.setCue(0, jet);
  jets2.setCue(1, half);
  egc_DispCueArrThrRelator relator;
  // The nodes give 1 and 0.5, so the mean is 0.75.
  EXPECT_NEAR(relator.sim(jets1, jets2), 0.75, 1e-4);
  relator.threshold = 0.9f;
  EXPECT_NEAR(relator.sim(jets1, jets2), 0.5, 1e-4);
  egc_DispCueArrThrWgtRelator weighted;
  weighted.threshold = 0.2f;
  weighted.nodeWeightArr.append(0.1f);
  // Node 0 gives 1 * 0.1, which is below 0.2 and dropped. Node 1 has no weight and keeps 0.5, so
  // the mean is 0.5 / 2 = 0.25.
  EXPECT_NEAR(weighted.sim(jets1, jets2), 0.25, 1e-4);

  egc_APhHomCueArr empty;
  empty.init(0, makeGaborParam());
  EXPECT_EQ(relator.sim(empty, empty), 0);
  EXPECT_THAT(errorOf([&] { relator.sim(jets1, empty); }),
              HasSubstr("0 cues for 2 places"));
  // This array is empty as well, but the parameters are compared before the sizes.
  EXPECT_THAT(errorOf([&] { relator.sim(jets1, egc_APhHomCueArr()); }),
              HasSubstr("different gabor parameters"));
  EXPECT_THAT(errorOf([&] { relator.sim(jets1, jet); }),
              HasSubstr("sim( const evc_Cue& cue2A, const evc_Cue& cue2A ) "
                        "const:\ncue2A 'egc_APhCue' is incompatible"));
}

}  // namespace

FACE_NAMESPACE_END
