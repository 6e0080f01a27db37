/*
 * Tests how a graph of cues is compared with an image, and how the best displacement of a node is
 * found by scanning a square around it. makeGraph() and makeImage() supply two nodes at (10, 20)
 * and (10, 21) and an image with its best match at a chosen point; a relator normally gets both
 * through assign() before it is asked. The cache tests run a plain scan beside a cached one and
 * demand equal answers. The last two tests cover cues handed out by images and the reading of
 * older graph text.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/GraphImageRelator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Integrator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Two nodes that look for high features.
evc_CueGraphPtr makeGraph() {
  evc_CueGraphPtr graph;
  graph.create();
  evc_CueArr cues;
  ege_Cluster3D cluster;
  // Cue i belongs to node i, so both lists grow in the same pass.
  for (int32 i = 0; i < 2; ++i) {
    cues.cues.append().set(makeFloatCue({1}));
    cluster.add({10, static_cast<float>(20 + i), 5});
  }
  graph->clusterRef.set(cluster);
  graph->cueCollectionRef.set(cues);
  return graph;
}

evc_CueImagePtr makeImage(const ets_Float2DVec& peakA) {
  evc_CueImagePtr image;
  image.adopt(new TestCueImage(peakA));
  return image;
}

TEST(GraphImageRelatorTest, TakesTheMeanOfAllNodes) {
  evc_GraphImageRelator relator;
  const evc_CueGraphPtr graph = makeGraph();
  const evc_CueImagePtr image = makeImage({10, 20});
  relator.assign(graph);
  // The missing image is reported before the empty positions are; with an image, the same call
  // raises "array is empty" instead.
  EXPECT_THAT(errorOf([&] { relator.sim(ege_Cluster2D()); }),
              HasSubstr("no image was assigned"));
  relator.assign(image);
  const float sim0 = relator.sim(0, {10, 20});
  const float sim1 = relator.sim(1, {10, 21});
  EXPECT_GT(sim0, sim1);
  EXPECT_FLOAT_EQ(relator.sim(*graph, *image), (sim0 + sim1) / 2);
  // More places than cues is an error. Fewer are accepted: other tests pass one position for this
  // graph of two nodes.
  ege_Cluster2D three;
  three.size(3);
  EXPECT_THAT(errorOf([&] { relator.sim(three); }),
              HasSubstr("2 cues for 3 places"));
  // The relator shares the graph, so taking the cues away after assign() shows at the next call.
  graph->cueCollectionRef.ptr.release();
  EXPECT_THAT(errorOf([&] { relator.sim(0, {}); }),
              HasSubstr("evc_CueCollection"));
}

TEST(GraphImageRelatorTest, LetsTheGraphPutSimilaritiesTogether) {
  // Returns the similarity of node 0 alone, which differs from the mean because node 1 lies one
  // pixel off the peak.
  class First : public evc_Integrator {
    float integrate(const ebs_FloatArr& simArrA) const override {
      return simArrA[0];
    }
  };
  const evc_CueGraphPtr graph = makeGraph();
  graph->integratorRef.ptr.adopt(new First);
  evc_GraphImageRelator relator;
  relator.assign(graph);
  relator.assign(makeImage({10, 20}));
  EXPECT_EQ(relator.sim(graph->positions()), relator.sim(0, {10, 20}));
}

TEST(ScanRelatorTest, FindsTheBestPlaceOfASquare) {
  // The peak is (2, 1) away from the start. Offsets on each axis begin at minus half the width and
  // stop short of plus half: width 3 with step 1 tries -1.5, -0.5 and 0.5, so (0.5, 0.5) is the
  // nearest it gets, while width 8 tries -4 to 3 and hits (2, 1). Width 2 with step 0.0625 ends at
  // -1 + 31 * 0.0625 = 0.9375. A width of 0 leaves the node where it is, even with a step of 0.
  const struct {
    float width, step;
    ets_Float2DVec found;
  } kCases[] = {{0, 0, {0, 0}},
                {3, 1, {0.5f, 0.5f}},
                {8, 1, {2, 1}},
                {8, 0.5f, {2, 1}},
                {2, 0.0625f, {0.9375f, 0.9375f}}};
  const evc_CueGraphPtr graph = makeGraph();
  for (const auto& c : kCases) {
    evc_ScanDispGraphImageRelator relator;
    relator.scanWidth = c.width;
    relator.scanStep = c.step;
    relator.assign(graph);
    relator.assign(makeImage({12, 21}));
    ets_Float2DVec vec;
    const float sim = relator.disp(0, {10, 20}, vec);
    // The tolerance is far below the smallest step, 0.0625, so a neighbouring grid place would
    // fail.
    EXPECT_NEAR(vec.x, c.found.x, 5e-3) << c.width;
    EXPECT_NEAR(vec.y, c.found.y, 5e-3) << c.width;
    // The returned similarity belongs to the place found, not to the start.
    EXPECT_FLOAT_EQ(sim, relator.sim(0, ets_Float2DVec(10, 20) + vec));
  }
}

TEST(ScanRelatorTest, RefusesStepsThatNeverEnd) {
  evc_ScanDispGraphImageRelator relator;
  relator.scanWidth = 3;
  relator.assign(makeGraph());
  relator.assign(makeImage({12, 21}));
  ets_Float2DVec vec;
  // A step of 0 or below never reaches the far side, and comparisons with NaN are false. The step
  // of 1e-3 would end, but only after about 3000 places on each axis, and is refused as well.
  for (const float step : {0.0f, -1.0f, 1e-3f, std::nanf("")}) {
    relator.scanStep = step;
    EXPECT_THAT(errorOf([&] {
                  relator.disp(0, {10, 20}, vec);
                }),
                HasSubstr("cannot scan a width of 3"));
  }
}

// The cache compares nothing again, which must not show.
TEST(ScanRelatorTest, FindsTheSameWithACache) {
  const evc_CueGraphPtr graph = makeGraph();
  const evc_CueImagePtr image = makeImage({13.2f, 21.4f});
  // Even, odd and broken widths put the grid at different fractions of a pixel.
  for (const float width : {3.f, 4.f, 5.f, 5.5f}) {
    evc_ScanDispGraphImageRelator plain, cached;
    for (auto* const relator : {&plain, &cached}) {
      relator->scanWidth = width;
      relator->scanStep = 1;
      relator->useCache = relator == &cached;
      relator->assign(graph);
      relator->assign(image);
    }
    ege_Cluster2D positions;
    positions.add({8, 17});
    for (int32 i = 0; i < 12; ++i) {
      // Moves by one pixel on both axes, so successive squares overlap in part: with width 3, 2 *
      // 2 of the 9 places were already compared.
      positions[0] += ets_Float2DVec(1, i % 2 == 0 ? 1 : -1);
      ets_Float2DVecArr vecs, cachedVecs;
      ebs_FloatArr sims, cachedSims;
      plain.disp(positions, vecs, sims);
      cached.disp(positions, cachedVecs, cachedSims);
      EXPECT_EQ(cachedVecs, vecs) << width << ' ' << i;
      EXPECT_EQ(cachedSims, sims) << width << ' ' << i;
    }
  }
}

TEST(ScanRelatorTest, LeadsNodesToTheSamePlaceWithACache) {
  const evc_CueGraphPtr graph = makeGraph();
  const evc_CueImagePtr image = makeImage({25, 23});
  // The peak is (5, 3) away from the start, beyond half of each width, so the node needs several
  // calls to get there. Each result moves the start of the next scan, which lets an error of the
  // cache add up.
  for (const float width : {3.f, 4.f, 5.f}) {
    ege_Cluster2D places[2];
    for (const bool useCache : {false, true}) {
      evc_ScanDispGraphImageRelator relator;
      relator.scanWidth = width;
      relator.scanStep = 1;
      relator.useCache = useCache;
      relator.assign(graph);
      relator.assign(image);
      places[useCache].add({20, 20});
      for (int32 i = 0; i < 12; ++i) {
        ets_Float2DVecArr vecs;
        ebs_FloatArr sims;
        relator.disp(places[useCache], vecs, sims);
        places[useCache][0] += vecs[0];
      }
    }
    EXPECT_EQ(places[1], places[0]) << width;
  }
}

// Only disp() of all assigned nodes answers from the cache, which takes moves
// of less than a pixel for none.
TEST(ScanRelatorTest, ScansAnewForOneNodeOrAGivenGraph) {
  const evc_CueGraphPtr graph = makeGraph();
  const evc_CueImagePtr image = makeImage({12, 21});
  evc_ScanDispGraphImageRelator relator;
  relator.scanWidth = 6;
  relator.scanStep = 1;
  relator.useCache = true;
  relator.assign(graph);
  relator.assign(image);
  ege_Cluster2D positions;
  positions.add({10, 20});
  ets_Float2DVecArr vecs;
  ebs_FloatArr sims;
  relator.disp(positions, vecs, sims);
  positions[0] = {10.25f, 20};
  relator.disp(positions, vecs, sims);
  // The move of 0.25 counts as none, so this is the answer kept from (10, 20).
  EXPECT_EQ(vecs[0], ets_Float2DVec(2, 1));
  relator.disp(*graph, positions, *image, vecs, sims);
  EXPECT_EQ(vecs[0], ets_Float2DVec(2, 1));
  // The scan of a given graph measures at (12.25, 21), a quarter pixel off the peak. The
  // displacement is still (2, 1), but the similarity is that of the new place.
  EXPECT_EQ(sims[0], relator.sim(0, positions[0] + vecs[0]));
  ets_Float2DVec vec;
  EXPECT_EQ(relator.disp(0, positions[0], vec), sims[0]);
}

TEST(GraphImageRelatorTest, HasNoMeanOfNothing) {
  evc_GraphImageRelator plain;
  evc_ScanDispGraphImageRelator scanning;
  ets_Float2DVecArr vecs;
  ebs_FloatArr sims;
  // The cast gives both list elements one pointer type, without which the loop could not deduce
  // the type of the list.
  for (evc_GraphImageRelator* const relator :
       {&plain, static_cast<evc_GraphImageRelator*>(&scanning)}) {
    relator->assign(makeGraph());
    relator->assign(makeImage({10, 20}));
    EXPECT_THAT(errorOf([&] { relator->sim(ege_Cluster2D()); }),
                HasSubstr("array is empty"));
  }
  // Without a scan there is nothing to average for no nodes and the result is 0; the scanning
  // relator raises.
  EXPECT_EQ(plain.disp(ege_Cluster2D(), vecs, sims), 0);
  EXPECT_THAT(errorOf([&] { scanning.disp(ege_Cluster2D(), vecs, sims); }),
              HasSubstr("array is empty"));
}

TEST(ScanRelatorTest, ComparesNothingTwice) {
  const evc_CueGraphPtr graph = makeGraph();
  const evc_CueImagePtr image = makeImage({12, 21});
  int32& calls = static_cast<TestCueImage&>(*image).calls;
  // The first scan costs 3 * 3 + 1 = 10 comparisons, or 4 * 4 + 1 = 17. Standing still costs none.
  // A move by one pixel adds one new column, 3 + 1 or 4 + 1, and a move by two adds two rows, 6 +
  // 1 or 8 + 1. The last two moves leave no overlap with the scan just before, so all is compared
  // again.
  const struct {
    ets_Float2DVec move;
    int32 calls[2];  // With a width of 3, and of 4.
  } kCases[] = {{{0, 0}, {10, 17}}, {{0, 0}, {0, 0}},    {{1, 0}, {4, 5}},
                {{0, -2}, {7, 9}},  {{30, 0}, {10, 17}}, {{-29, 2}, {10, 17}}};
  for (const int32 width : {3, 4}) {
    evc_ScanDispGraphImageRelator plain, cached;
    for (auto* const relator : {&plain, &cached}) {
      relator->scanWidth = static_cast<float>(width);
      relator->scanStep = 1;
      relator->useCache = relator == &cached;
      relator->assign(graph);
      relator->assign(image);
    }
    ege_Cluster2D positions;
    positions.add({10, 20});
    for (const auto& c : kCases) {
      positions[0] += c.move;
      ets_Float2DVecArr vecs, cachedVecs;
      ebs_FloatArr sims, cachedSims;
      plain.disp(positions, vecs, sims);
      // Both relators use the same image, so the count of the plain scan must be cleared first.
      calls = 0;
      cached.disp(positions, cachedVecs, cachedSims);
      EXPECT_EQ(calls, c.calls[width - 3]);
      EXPECT_EQ(cachedVecs, vecs);
      EXPECT_EQ(cachedSims, sims);
    }
  }
}

TEST(ScanRelatorTest, ForgetsResultsOfOtherSettings) {
  evc_ScanDispGraphImageRelator relator;
  relator.scanWidth = 2;
  relator.scanStep = 1;
  relator.useCache = true;
  relator.assign(makeGraph());
  relator.assign(makeImage({14, 20}));
  ets_Float2DVec vec;
  relator.disp(0, {10, 20}, vec);
  EXPECT_EQ(vec, ets_Float2DVec(0, 0));
  // Width 40 reaches the peak at (4, 0), width 2 again finds (0, 0) and width 1.5 tries only -0.75
  // and 0.25 on each axis. An answer kept from the settings before would therefore show.
  for (const float width : {40.0f, 2.0f, 1.5f}) {
    evc_ScanDispGraphImageRelator wanted;
    wanted.scanWidth = width;
    wanted.scanStep = 1;
    // Copied before the other relator has a graph or image. The target keeps its own assignments,
    // as it is asked below without a new assign().
    relator.copy(wanted);
    wanted.assign(makeGraph());
    wanted.assign(makeImage({14, 20}));
    ets_Float2DVec expected;
    const float sim = wanted.disp(0, {10, 20}, expected);
    EXPECT_EQ(relator.disp(0, {10, 20}, vec), sim) << width;
    EXPECT_EQ(vec, expected) << width;
  }
}

TEST(CueImageTest, HandsOutCuesAtPoints) {
  const TestCueImage image({1, 2});
  ege_Cluster2D points;
  points.add({1, 2});
  points.add({3, 2});
  evc_CueArr cues;
  image.extractCues(points, cues);
  ASSERT_EQ(cues.size(), 2);
  ebs_FloatArr sims;
  image.simArr(points, cues, sims);
  // The second cue was taken at (3, 2) and is compared with the image there again.
  EXPECT_EQ(sims[1], cues.cue(1).sim(makeFloatCue({4})));
  EXPECT_THAT(
      errorOf([] { evc_CueImagePtr().create(evc_CueArr::staticClassId()); }),
      HasSubstr("'evc_CueArr' is not a cue image"));
}

TEST(CueGraphTest, ReadsOldFiles) {
  const evc_CueGraphPtr graph = makeGraph();
  graph->spatialTag = "new";
  std::string text = written(*graph);
  // Removes text from the label to the end of its line. A label that is not found makes erase()
  // throw, so the test cannot pass by removing nothing.
  const auto erase = [&](const char* lineA) {
    const size_t begin = text.find(lineA);
    text.erase(begin, text.find('\n', begin) + 1 - begin);
  };
  // Turns the text into version 1.00, which has neither of the two lines erased next.
  text.replace(text.find("1.02"), 4, "1.00");
  erase("spatial tag");
  erase("integrator ref");
  evc_CueGraph old;
  old.spatialTag = "old";
  readFrom(text, old);
  // The two graphs are equal although their spatial tags differ, so the comparison leaves the tag
  // out. Reading a text without the tag also keeps the value set before.
  EXPECT_TRUE(old == *graph);
  EXPECT_EQ(old.spatialTag, "old");
}

}  // namespace

FACE_NAMESPACE_END
