/*
 * Checks plane, space and ball clusters and arrays of them: their exact text form, conversions,
 * movement, growth, grids and painting. Small clusters are built by helpers, changed, and compared
 * with values worked out by hand. Several tests go on with the result of an earlier step, so their
 * statements depend on order.
 */
#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/BallCluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/ClusterArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_graphics.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Puts each ball at (radius, 2 * radius), so one number fixes both place and size. The radius is
// set after add, which appends a 0.
ege_BallCluster2D balls(std::initializer_list<float> radiiA) {
  ege_BallCluster2D balls;
  for (const float radius : radiiA) {
    balls.add({radius, 2 * radius});
    balls.radii[balls.size() - 1] = radius;
  }
  return balls;
}

TEST(ClusterTest, IsStoredToTheByte) {
  EXPECT_EQ(written(cluster2D({{1, 2}, {3, 4.5f}})),
            "ege_Cluster2D 1.00 size = 2\n( 1, 2 )\n( 3, 4.5 )\n");
  EXPECT_EQ(written(cluster3D({{1, 2, 3}})),
            "ege_Cluster3D ege_Object3D version = 1.00 \n"
            "version nr. of ege_Cluster3D = 1.00 \n"
            "size = 1\n( 1, 2, 3 )\n");
  // The class name appears twice: once at the head of the points and once in the version line of
  // the radii.
  EXPECT_EQ(written(balls({2})),
            "ege_BallCluster2D 1.00 size = 1\n( 2, 4 )\n"
            "ege_BallCluster2D version = 1.00 \n"
            "radius arr = ets_FloatVec size = 1 ( 2 )\n");
  ege_Cluster2DArr arr;
  EXPECT_EQ(written(arr),
            "ege_Cluster2DArr ege_Cluster2DArr version = 1.00 \n"
            "size = 0 (  )");
  arr.append(cluster2D({{1, 2}}));
  EXPECT_EQ(written(arr),
            "ege_Cluster2DArr ege_Cluster2DArr version = 1.00 \n"
            "size = 1 ( ege_Cluster2D 1.00 size = 1\n"
            "( 1, 2 )\n )");
  // Header, version, count, components.
  EXPECT_EQ(written(cluster2D({{1, 2}}), esm_IO_BINARY).size(), 6u + 4 + 4 + 8);
}

TEST(ClusterTest, ConvertsBetweenPlaneAndSpace) {
  ege_Cluster3D spatial = cluster3D({{1, 2, 3}});
  ege_Cluster2D flat;
  flat.copy(spatial);
  EXPECT_EQ(flat, cluster2D({{1, 2}}));
  spatial.copy(flat);
  EXPECT_EQ(spatial, cluster3D({{1, 2, 0}}));
  // Balls take clusters of the plane only, so this has to raise rather than drop z.
  EXPECT_THAT(errorOf([&] { balls({1}).copy(spatial); }),
              HasSubstr("cannot convert class 'ege_Cluster3D&' into "
                        "'ege_BallCluster2D&'"));
}

TEST(ClusterTest, MovesItsPoints) {
  ege_Cluster2D cluster = cluster2D({{1, 0}, {3, 0}});
  EXPECT_EQ(cluster.center(), ets_Float2DVec(2, 0));
  // A quarter turn about the first point takes (3, 0) to (1, 2).
  cluster.rotate(1.57079633f, {1, 0});
  EXPECT_NEAR(cluster[1].x, 1, 1e-6);
  EXPECT_NEAR(cluster[1].y, 2, 1e-6);
  // The second point goes on to (1, 4), and the translation then takes it to (2, 5).
  cluster.scale(2, {1, 0});
  cluster.translate({1, 1});
  EXPECT_NEAR(cluster[1].y, 5, 1e-5);
  EXPECT_FLOAT_EQ(cluster.rmsRadius(), 2);
  // Adding +0 to -0 gives +0, so this notices a translation that loses the sign of an unmoved
  // coordinate.
  ege_Cluster2D zero = cluster2D({{-0.0f, 0}});
  zero.translate({0, 1});
  EXPECT_TRUE(std::signbit(zero[0].x));
  EXPECT_EQ(cluster.boundingBox(), ets_FloatRect(2, 1, 2, 5));

  // An image of 20 x 10 pixels that shows a section of 10 x 10.
  ege_Cluster2D pixels;
  // Only x is stretched, by 20 / 10, so (2, 1) becomes (4, 1).
  pixels.rescale(cluster, {0, 0, 10, 10}, 20, 10);
  EXPECT_EQ(pixels[0], ets_Float2DVec(4, 1));
  cluster.invRescale(pixels, {0, 0, 10, 10}, 20, 10);
  EXPECT_EQ(cluster[0], ets_Float2DVec(2, 1));
}

TEST(ClusterTest, WithoutPointsLiesAtTheOrigin) {
  const ege_Cluster2D none;
  EXPECT_EQ(none.center(), ets_Float2DVec());
  EXPECT_EQ(none.boundingBox(), ets_FloatRect());
  EXPECT_EQ(none.rmsRadius(), 0);
}

TEST(ClusterTest, AddsPointsAndItself) {
  ege_Cluster2D cluster = cluster2D({{1, 0}, {3, 0}});
  // The source grows while it is being read, so its old size has to be the one that counts.
  cluster.add(cluster);
  EXPECT_EQ(cluster, cluster2D({{1, 0}, {3, 0}, {1, 0}, {3, 0}}));
  ege_BallCluster2D some = balls({1, 2});
  some.add(some);
  // A plain cluster brings no radius, hence the 0 at the end.
  some.add(cluster2D({{5, 5}}));
  EXPECT_THAT(some.radii, ElementsAre(1, 2, 1, 2, 0));
}

TEST(ClusterTest, FillsGrids) {
  ege_Cluster2D grid;
  // Two columns and two rows reach from edge to edge, with steps of 3 and 5.
  grid.grid(2, 2, ets_FloatRect(0, 0, 3, 5));
  EXPECT_EQ(grid, cluster2D({{0, 0}, {3, 0}, {0, 5}, {3, 5}}));
  ege_Cluster3D spatial;
  spatial.grid(1, 2, 3, 2, 1, 2, 1);
  EXPECT_EQ(spatial, cluster3D({{1, 2, 3}, {2, 2, 3}, {1, 2, 4}, {2, 2, 4}}));
  // 70000 * 70000 is 4.9 billion, more than an int32 holds.
  EXPECT_THAT(errorOf([&] { grid.grid(0, 0, 70000, 70000, 1); }),
              HasSubstr("ert_RangeError"));
}

TEST(BallClusterTest, KeepsRadiiInStep) {
  ege_BallCluster2D some = balls({1, 2});
  some.scale(2);
  EXPECT_THAT(some.radii, ElementsAre(2, 4));
  // A reflection that doubles lengths.
  some.map(ets_Float2DMat(-2, 0, 0, 2));
  // The determinant is -4; the root of its absolute value doubles the radii.
  EXPECT_THAT(some.radii, ElementsAre(4, 8));

  ege_BallCluster2D pixels;
  // The factors are 2 across and 4 down, so radii grow by their mean, 3.
  pixels.rescale(balls({1, 2}), {0, 0, 10, 10}, 20, 40);
  EXPECT_THAT(pixels.radii, ElementsAre(3, 6));
  // Growing clears the earlier radii 3 and 6 as well.
  pixels.size(3);
  EXPECT_THAT(pixels.radii, ElementsAre(0, 0, 0));

  // Assigning through the base reference must still reach the override that copies radii.
  ege_Cluster2D& cluster = pixels;
  cluster = some;
  EXPECT_THAT(pixels.radii, ElementsAre(4, 8));
}

TEST(BallClusterTest, RefusesOtherNumbersOfRadii) {
  std::string text = written(balls({1, 2}));
  // The 17 characters replaced are those of the radii. The size of the points is followed by a
  // line end, so the search passes over it.
  text.replace(text.find("size = 2 ( 1, 2 )"), 17, "size = 1 ( 1 )");
  ege_BallCluster2D read;
  EXPECT_THAT(errorOf([&] { readFrom(text, read); }),
              HasSubstr("'1' radii of '2' points"));
}

TEST(ClusterArrTest, IsClonedWithItsClusters) {
  ege_Cluster3DArr arr;
  arr.append(cluster3D({{1, 2, 3}}));
  const ebs_ObjectPtr clone = arr.clone();
  EXPECT_EQ(*clone, arr);
  // A clone that shared its points with arr would change along and still be equal.
  arr[0][0].x = 7;
  EXPECT_NE(*clone, arr);
}

TEST(ClusterTest, IsPainted) {
  egr_Bitmap bitmap;
  bitmap.create(egr_LONG_RGB, 8, 8);
  // The offset moves x to 3.4, which lands in column 3; z plays no part.
  cluster3D({{2.4f, 3, 9}}).paint(TestGraphics(bitmap), 1, 0);
  EXPECT_EQ(bitmap.pixel(3, 3), 0x00FF00u);
  EXPECT_EQ(bitmap.pixel(5, 3), 0u);
  // The ball at (2, 4) moves to (3, 4), and its radius of 2 puts the rim at (5, 4).
  balls({2}).paint(TestGraphics(bitmap), {1, 0});
  EXPECT_EQ(bitmap.pixel(5, 4), 0x00FF00u);
}

}  // namespace

FACE_NAMESPACE_END
