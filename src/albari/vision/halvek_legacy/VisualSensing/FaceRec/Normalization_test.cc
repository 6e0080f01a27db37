/*
 * Checks how far apart the eyes of a graph, the nodes with ids 0 and 1, are found to be, and that
 * a graph scaled to a new eye distance keeps its centre.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

egp_SpatialGraph graphOf(std::initializer_list<int32> idsA) {
  egp_SpatialGraph graph;
  for (const int32 id : idsA) {
    const auto i = static_cast<float>(graph.nodeCount());
    // Neighbours lie 5 apart in x and y, from sides of 3 and 4. With z it would be about 7.07, so
    // the expected values also show that depth is left out.
    graph.addNode(id, {3 * i, 4 * i, 5 * i});
  }
  return graph;
}

TEST(NormalizationTest, MeasuresBetweenTheEyes) {
  EXPECT_FLOAT_EQ(vfr_eyeDistance(graphOf({7, 0, 1})), 5);
  // The first 1 is two places before the 0, hence 10.
  EXPECT_FLOAT_EQ(vfr_eyeDistance(graphOf({1, 2, 0, 1})), 10);
  // The last one of those before the other eye.
  EXPECT_FLOAT_EQ(vfr_eyeDistance(graphOf({0, 0, 1, 1})), 5);
  EXPECT_EQ(vfr_eyeDistance(graphOf({0, 2, 0})), -1);
}

TEST(NormalizationTest, ScalesGraphsAboutTheirCentre) {
  egp_SpatialGraph graph = graphOf({0, 2, 1});
  const ets_Float3DVec center = graph.center();
  vfr_setEyeDistance(graph, 40, "");
  EXPECT_FLOAT_EQ(vfr_eyeDistance(graph), 40);
  EXPECT_LT((graph.center() - center).norm(), 1e-4);
  for (egp_SpatialGraph blind : {graphOf({0, 2}), egp_SpatialGraph()}) {
    EXPECT_THAT(errorOf([&] { vfr_setEyeDistance(blind, 40, "f()"); }),
                HasSubstr("f():\nreference graph has no eye nodes"));
  }
}

}  // namespace

FACE_NAMESPACE_END
