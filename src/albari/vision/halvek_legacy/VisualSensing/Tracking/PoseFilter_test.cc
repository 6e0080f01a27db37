/*
 * Runs the same typed tests over both pose filters, and checks how vtr_Range is read. makeFilter()
 * reads a filter in which x alone is smoothed, so whatever else a face does has to come out as it
 * went in. The tests move, turn or bend the face of makeFace(), hand it to process() and compare
 * the result with the face itself or with the numbers that the Kalman filter gives.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/PoseFilter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Range.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScalarFilter.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

template <typename Filter>
class PoseFilterTest : public testing::Test {
 protected:
  // With a Kalman filter for x.
  Filter makeFilter() {
    // The fields must stand in the order in which forFields() visits them. Pan and tilt come
    // between roll and smoothness, and the planar filter has neither.
    return readFrom<Filter>(
        std::string(Filter::staticClassId().name) +
        " 1.00 ref graph = " + written(makeFace()) +
        " x filter = vtr_KalmanScalarFilter 1.00 p init = ( 1, 1, 0 ) "
        "q = ( 0, 0, 0 ) r = 1 y filter = NULL scale filter = NULL "
        "roll filter = NULL " +
        std::string(std::is_same_v<Filter, vtr_RigidFilter>
                        ? "pan filter = NULL tilt filter = NULL "
                        : "") +
        "smoothness = 1");
  }
};

using Filters = testing::Types<vtr_RigidFilter, vtr_RigidPlanarFilter>;
TYPED_TEST_SUITE(PoseFilterTest, Filters);

TYPED_TEST(PoseFilterTest, SmoothsOnlyWhatHasAFilter) {
  TypeParam filter = this->makeFilter();
  // What the Kalman filter makes of x = 0, 1, 2, 3 at weight 1. At the second step the gain is 2 /
  // (2 + 1), hence 0.6667.
  const float x[] = {0, 0.6667f, 1.6667f, 2.75f};
  for (int32 i = 0; i < 4; ++i) {
    const auto step = static_cast<float>(i);
    egp_SpatialGraph face = makeFace();
    face.rotate(0.1, face.center(), face);
    // The planar pose has no number for depth, so the center is put at z = 0 for both filters. y
    // goes twice as fast as x, and without a filter it must not lag.
    face.translate({step, 2 * step, -face.center().z});
    egp_SpatialGraph smoothed;
    EXPECT_EQ(filter.process(1, i, face, smoothed), 1);
    EXPECT_NEAR(smoothed.center().x, makeFace().center().x + x[i], 1e-3);
    EXPECT_NEAR(smoothed.center().y, face.center().y, 1e-3);
    // Takes the lag in x out of the face. What is left of the distance would come from size,
    // angles or y, which have no filter.
    face.translate({x[i] - step, 0, 0});
    EXPECT_LT(distance(face, smoothed), 0.01);
  }
  egp_SpatialGraph next;
  EXPECT_EQ(filter.predict(4, next), 1);
  // The last x is 2.75 and the speed 0.8333 a step, which makes 3.5833 one step later.
  EXPECT_NEAR(next.center().x, makeFace().center().x + 3.5833, 1e-3);
}

egp_SpatialGraph withoutDepth(egp_SpatialGraph graphA) {
  for (int32 i = 0; i < graphA.nodeCount(); ++i) graphA.position(i).z = 0;
  return graphA;
}

// The graph must have at least countA nodes.
egp_SpatialGraph firstNodes(const egp_SpatialGraph& graphA, int32 countA) {
  egp_SpatialGraph graph;
  for (int32 i = 0; i < countA; ++i) graph.addNode() = graphA.node(i);
  return graph;
}

// Three nodes always lie in a plane and two on a line, so the turn in space is not fully
// determined by them. The fit must still give a pose close to the face.
TYPED_TEST(PoseFilterTest, FitsFacesThatLieInAPlaneOrALine) {
  const egp_SpatialGraph deep = makeFace();
  const egp_SpatialGraph flat = withoutDepth(deep);
  for (const auto& [reference, seen] : {std::pair(deep, flat),
                                        {flat, deep},
                                        {deep, firstNodes(deep, 3)},
                                        {deep, firstNodes(deep, 2)}}) {
    TypeParam filter = this->makeFilter();
    // Replaces the reference graph that makeFilter() has read.
    filter.refGraph.set(reference);
    for (int32 i = 0; i < seen.nodeCount(); ++i) {
      egp_SpatialGraph face = seen;
      face.position(i).x += 2;  // No face is quite like the reference.
      face.rotate(0.4, face.center(), face);
      egp_SpatialGraph smoothed;
      // Without this, x would be smoothed against the face of the round before.
      filter.reset();
      filter.process(1, 0, face, smoothed);
      EXPECT_GT(egp_sim(face, smoothed), 0.85) << i;
    }
  }
}

// At weight 1, a filter that kept its state would have a gain of 2/3 here and lag 10 of the 30
// behind. As setSmoothness() resets it, the face comes out where it is.
TYPED_TEST(PoseFilterTest, BeginsAnewWhenItIsToldHowSmooth) {
  TypeParam filter = this->makeFilter();
  egp_SpatialGraph face = makeFace();
  face.translate({0, 0, -face.center().z});
  egp_SpatialGraph smoothed;
  filter.process(1, 0, face, smoothed);
  face.translate({30, 0, 0});
  filter.setSmoothness(0.5f);
  filter.process(1, 1, face, smoothed);
  EXPECT_LT(distance(face, smoothed), 0.01);
}

// The roll swings by 0.02 to both sides of half a turn, where an angle between -pi and pi jumps
// from one end to the other. Smoothing -3.12 and 3.12 as plain numbers with a gain of 2/3 would
// give about 1.04, a face turned quite elsewhere.
TYPED_TEST(PoseFilterTest, TurnsFacesTheShortWay) {
  const std::string text = written(this->makeFilter());
  const std::string kNone = "roll filter =  ebs_ObjectRef to NULL";
  const size_t place = text.find(kNone);
  // replace() would raise for a place that is not in the text, so the test ends here and shows the
  // text.
  ASSERT_NE(place, std::string::npos) << text;
  auto filter = readFrom<TypeParam>(
      std::string(text).replace(place, kNone.size(),
                                "roll filter = vtr_KalmanScalarFilter 1.00 "
                                "p init = ( 1, 0, 0 ) q = ( 1, 0, 0 ) r = 1"));
  for (int32 i = 0; i < 8; ++i) {
    egp_SpatialGraph face = makeFace();
    face.translate({0, 0, -face.center().z});
    face.rotate(M_PI + (i % 2 == 0 ? 0.02 : -0.02), face.center(), face);
    egp_SpatialGraph smoothed;
    filter.process(1, i, face, smoothed);
    EXPECT_LT(distance(face, smoothed), 1) << i;
  }
}

TYPED_TEST(PoseFilterTest, NeedsAReferenceGraph) {
  TypeParam filter;
  egp_SpatialGraph smoothed;
  EXPECT_THAT(errorOf([&] { filter.process(1, 0, makeFace(), smoothed); }),
              HasSubstr("reference graph missing"));
}

// The setting runs against the interval: at(0) is max and at(1) is min. The long form and the
// binary one must give the same range back.
TEST(RangeTest, ReadsItsShortForm) {
  const auto range = readFrom<vtr_Range>("[ 0.2, 0.8 ]");
  EXPECT_FLOAT_EQ(range.at(0), 0.8f);
  EXPECT_FLOAT_EQ(range.at(1), 0.2f);
  const std::string binary = written(range, esm_IO_BINARY);
  EXPECT_EQ(written(readFrom<vtr_Range>(binary, esm_IO_BINARY)),
            written(range));
  EXPECT_EQ(written(readFrom<vtr_Range>(written(range))), written(range));
}

}  // namespace

FACE_NAMESPACE_END
