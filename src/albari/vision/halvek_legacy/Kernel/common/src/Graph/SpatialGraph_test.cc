/*
 * Tests how spatial graphs move, measure, warp and paint their nodes, mostly on the face from
 * makeFace(), which is made afresh wherever the unmoved positions are needed for comparison.
 * Several tests also check when the principal matrix follows the nodes. The expected numbers are
 * worked out by hand, and errors are caught with errorOf and known by a part of their message.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_graphics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// A quarter turn in radians, rounded to float, which is why its results are compared with a
// tolerance.
constexpr float kQuarter = 1.57079633f;
// No node of the face is in this group, so it stands for the empty case.
constexpr ebs_BitField kNobody{4};

TEST(SpatialGraphTest, TellsWhereGroupsAre) {
  const egp_SpatialGraph face = makeFace();
  EXPECT_EQ(face.center(kEyes), ets_Float3DVec(50, 40, 5));
  EXPECT_EQ(face.boundingBox(kMouth), ets_FloatRect(38, 75, 62, 75));
  EXPECT_EQ(face.center(kNobody), ets_Float3DVec());
  EXPECT_EQ(face.boundingBox(kNobody), ets_FloatRect());
}

TEST(SpatialGraphTest, TurnsItsAxesWithAllNodes) {
  egp_SpatialGraph graph;
  graph.addNode().position = {1, 0, 5};
  graph.rotate(kQuarter, {}, graph);
  EXPECT_LT((graph.position(0) - ets_Float3DVec(0, 1, 5)).norm(), 1e-6);
  EXPECT_LT((graph.principalMat.column(0) - ets_Float3DVec(0, 1, 0)).norm(),
            1e-6);
  EXPECT_NEAR(graph.roll(), kQuarter, 1e-6);

  egp_SpatialGraph face = makeFace();
  // Only the eyes turn, so neither the matrix nor node 2, which is no eye, may change.
  face.rotate(1, {}, makeFace(), kEyes);
  EXPECT_EQ(face.principalMat, makeFace().principalMat);
  EXPECT_EQ(face.position(2), makeFace().position(2));
}

TEST(SpatialGraphTest, MovesOnlyItsGroups) {
  egp_SpatialGraph face = makeFace();
  face.translate(ets_Float2DVec(1, 2), kMouth);
  EXPECT_EQ(face.position(3), ets_Float3DVec(39, 77, 10));
  EXPECT_EQ(face.position(0), makeFace().position(0));

  // Other nodes take the positions of the source.
  face.scale(3, {}, makeFace(), kEyes);
  EXPECT_EQ(face.position(0), makeFace().position(0) * 3);
  EXPECT_EQ(face.position(3), makeFace().position(3));
  EXPECT_EQ(face.principalMat, makeFace().principalMat);
  // Node 0 is the centre itself and stays where it is, while the matrix doubles because all nodes
  // take part.
  face.scale(2, face.position(0));
  EXPECT_EQ(face.position(0), makeFace().position(0) * 3);
  EXPECT_EQ(face.principalMat, ets_Float3DMat().setIdentity() * 2);
  EXPECT_THAT(errorOf([&] { face.scale(2, {}, egp_SpatialGraph()); }),
              HasSubstr("'6' nodes cannot take the positions of '0'"));
}

TEST(SpatialGraphTest, TurnsItsAxesWithoutTranslatingThem) {
  // Takes (x, y) to (100 - 2y, 200 + 2x), so the eye at (30, 40) goes to (20, 260). The matrix
  // gets the factors but not the 100 and 200.
  const ets_Float2DAlt alt({100, 200}, {0, -2, 2, 0});
  egp_SpatialGraph face = makeFace();
  face.mapXY(alt);
  EXPECT_EQ(face.position(0), ets_Float3DVec(20, 260, 0));
  EXPECT_EQ(face.principalMat, ets_Float3DMat(0, -2, 0, 2, 0, 0, 0, 0, 1));

  const ets_Float3DAlt spatialAlt(alt);
  egp_SpatialGraph byMap = makeFace();
  egp_SpatialGraph byAlt;
  // The cast picks the overload for general maps, which has to agree with the one for an
  // ets_Float3DAlt. There, byAlt starts without nodes and gets them from the source.
  byMap.map(static_cast<const ets_VectorMap3D&>(spatialAlt));
  byAlt.map(spatialAlt, makeFace());
  EXPECT_EQ(byMap, byAlt);
}

TEST(SpatialGraphTest, IsRescaledToSections) {
  egp_SpatialGraph face;
  // The section is 100 by 100, so x is halved and y doubled: (30 - 10) / 2 = 10 and (40 - 20) * 2
  // = 40. Depth takes the mean of both factors, 1.25, which makes 6.25 of 5.
  face.rescale(makeFace(), {10, 20, 110, 120}, 50, 200);
  EXPECT_EQ(face.position(0), ets_Float3DVec(10, 40, 6.25f));
  EXPECT_EQ(face.principalMat, makeFace().principalMat);
}

TEST(SpatialGraphTest, HasAHull) {
  egp_SpatialGraph graph;
  for (const ets_Float3DVec& position :
       {ets_Float3DVec(0, 0, 0), {4, 0, 0}, {2, 2, 0}, {4, 4, 0}, {0, 4, 0}}) {
    graph.addNode().position = position;
  }
  // The node at (2, 2) is inside and left out. The others come in the order of the walk, which
  // starts at (0, 0) and goes along the x axis first.
  EXPECT_EQ(written(graph.convexHull()),
            "ets_FloatPolygon size = 4 ( ( 0, 0 ), ( 4, 0 ), ( 4, 4 ), "
            "( 0, 4 ) )");
  EXPECT_EQ(egp_SpatialGraph().convexHull().size(), 0);
  graph.init(3);  // All in one place.
  EXPECT_EQ(graph.convexHull().size(), 1);
}

TEST(SpatialGraphTest, TakesDepthFromImages) {
  eim_ByteImage depths;
  depths.size(20, 20);
  depths.fill(0);
  depths.pixel(5, 5) = 10;
  depths.pixel(8, 5) = 30;
  egp_SpatialGraph graph;
  graph.addNode().position = {5.9f, 5, 1};
  graph.addNode().position = {50, 5, 1};
  // The closest known pixel holds 10, and the factor 2 makes it 20. The second node is outside the
  // image, 20 pixels wide, and gets 0.
  EXPECT_EQ(graph.import(depths, 2, 1).position(0).z, 20);
  EXPECT_EQ(graph.position(1).z, 0);
  // Two pixels are needed now, so the depth is the mean of 10 and 30.
  EXPECT_EQ(graph.import(depths, 1, 2).position(0).z, 20);
  // There are only two known pixels, so asking for more gives the mean of those two and no error.
  EXPECT_EQ(graph.import(depths, 1, 1000).position(0).z, 20);
  EXPECT_THAT(errorOf([&] { graph.import(depths, 1, 0); }),
              HasSubstr("minAveragePixelsA < 1"));
  EXPECT_THAT(errorOf([&] { graph.import(eim_IntImage(), 1, 1); }),
              HasSubstr("unhandled image type: IntImage"));
}

// The place expected for a node at (2, 2) once it has followed the corners.
struct WarpCase {
  const char* name;
  int32 count;  // Of the corners of a square to go by.
  ets_Float2DVec middle;
};

class WarpTest : public testing::TestWithParam<WarpCase> {};

TEST_P(WarpTest, FollowsTheReference) {
  const ets_Float3DVec corners[] = {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {4, 4, 0}};
  const ets_Float3DVec moved[] = {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {5, 6, 0}};
  egp_SpatialGraph from, to, middle;
  // Takes the last corners, so that the one that moves, from (4, 4) to (5, 6), is there whenever
  // there is any.
  for (int32 i = 4 - GetParam().count; i < 4; ++i) {
    from.addNode().position = corners[i];
    to.addNode().position = moved[i];
  }
  middle.addNode().position = {2, 2, 7};
  // The graph is its own source here, which has to work too.
  middle.warpSimilarXY(middle, from, to);
  EXPECT_NEAR(middle.position(0).x, GetParam().middle.x, 1e-5);
  EXPECT_NEAR(middle.position(0).y, GetParam().middle.y, 1e-5);
  EXPECT_EQ(middle.position(0).z, GetParam().count < 2 ? 7 : 0);
}

// One node gives a shift by (1, 2). Two also give a turn and a scale: (4, 0) becomes (5, 2), so
// (2, -2), seen from (0, 4), becomes (3.5, -1.5). With the square, its centre goes to the mean of
// the moved corners, (9 / 4, 10 / 4).
INSTANTIATE_TEST_SUITE_P(SpatialGraph, WarpTest,
                         testing::Values(WarpCase{"NoNode", 0, {2, 2}},
                                         WarpCase{"OneNode", 1, {3, 4}},
                                         WarpCase{"TwoNodes", 2, {3.5f, 2.5f}},
                                         WarpCase{"Square", 4, {2.25f, 2.5f}}),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

TEST(WarpTest, RefusesReferencesThatTellNothing) {
  const egp_SpatialGraph face = makeFace();
  egp_SpatialGraph point, warped;
  // Two nodes in one place show neither a turn nor a scale.
  point.init(2);
  EXPECT_THAT(errorOf([&] { warped.warpSimilarXY(face, point, point); }),
              HasSubstr("refGraph is degenerate"));
  egp_SpatialGraph line;
  // Three nodes on a line do not tell what happens across it. As x / 3 is rounded, they may be
  // slightly off the line and still have to be refused.
  for (const float x : {1.1f, 2.3f, 4.9f}) {
    line.addNode().position = {x, x / 3, 0};
  }
  EXPECT_THAT(errorOf([&] { warped.warpSimilarXY(face, line, line); }),
              HasSubstr("refGraph is degenerate"));
  EXPECT_THAT(errorOf([&] { warped.warpSimilarXY(face, point, face); }),
              HasSubstr("different topologies"));
}

TEST(SpatialGraphTest, IsPainted) {
  // Painting starts from the base class, so the virtual methods have to find the spatial graph.
  // The reference keeps the temporary alive to the end of the test.
  egp_Graph&& face = makeFace();
  egr_Bitmap bitmap;
  bitmap.create(egr_LONG_RGB, 100, 100);
  const TestGraphics graphics(bitmap);
  face.paint(graphics, 0, 0);
  EXPECT_EQ(bitmap.pixel(30, 40), 0xFF0000u);  // An eye,
  EXPECT_EQ(bitmap.pixel(38, 75), 0xFFFF00u);  // a corner of the mouth,
  EXPECT_EQ(bitmap.pixel(50, 60), 0x00FF00u);  // the nose,
  EXPECT_EQ(bitmap.pixel(40, 50), 0x0040C0u);  // and an edge.
  // The face is fitted into the rectangle, which puts the eyes into its upper corners.
  face.paint(graphics, ets_IntRect(0, 0, 11, 11));
  EXPECT_EQ(bitmap.pixel(0, 0), 0xFF0000u);
  EXPECT_EQ(bitmap.pixel(10, 0), 0xFF0000u);
  makeFace().paintAxes(0, 0, graphics);
  EXPECT_EQ(bitmap.pixel(82, 64), 0xFF0000u);

  egp_SpatialGraph line;
  line.addNode(0, {50, 20, 0});
  // This is far beyond the range of int32, yet the part of the edge inside the bitmap has to
  // appear.
  line.addNode(1, {1e10f, 20, 0});
  line.connect(0, 1);
  line.paint(graphics, 1, 0);
  EXPECT_EQ(bitmap.pixel(90, 20), 0x0040C0u);  // To the right, however far.
  // Both nodes are in one place, so no factor could stretch them to 9 by 9.
  line.init(2);
  EXPECT_THAT(errorOf([&] { line.paint(graphics, 0, 0, 9, 9); }),
              HasSubstr("unable to expand"));
  EXPECT_THAT(errorOf([&] { egp_RawGraph().paint(graphics, 0, 0); }),
              HasSubstr("'egp_RawGraph' cannot be displayed"));
}

}  // namespace

FACE_NAMESPACE_END
