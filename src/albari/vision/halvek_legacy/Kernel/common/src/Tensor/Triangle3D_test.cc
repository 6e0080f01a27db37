/*
 * Tests filling a triangle by index, its geometry in the plane, the map between two triangles, and
 * reading and writing as text and binary. The local helper builds the expected triangles from
 * three corners.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Triangle3D.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

ets_Triangle3D triangle(const ets_Float3DVec& p1A, const ets_Float3DVec& p2A,
                        const ets_Float3DVec& p3A) {
  ets_Triangle3D triangle;
  triangle.p1 = p1A;
  triangle.p2 = p2A;
  triangle.p3 = p3A;
  return triangle;
}

TEST(Triangle3DTest, TakesPointsByTheirIndices) {
  ets_Float3DVecArr points;
  for (const float x : {1, 2, 3}) points.append({x, 0, 5});
  ets_Triangle3D mesh;
  mesh.set({2, 0, 1}, points);
  EXPECT_EQ(mesh, triangle({3, 0, 5}, {1, 0, 5}, {2, 0, 5}));
  // With three points, 3 is the first index past the end and -1 the last before the start.
  for (const ets_Int3DVec& indices :
       {ets_Int3DVec(0, 1, 3), ets_Int3DVec(-1, 1, 2)}) {
    EXPECT_THAT(errorOf([&] { mesh.set(indices, points); }),
                testing::StartsWith("ert_RangeError"));
  }
  // Both failed calls left the old corners in place, even {0, 1, 3}, whose first two indices are
  // valid.
  EXPECT_EQ(mesh, triangle({3, 0, 5}, {1, 0, 5}, {2, 0, 5}));

  ets_Float2DVecArr flat;
  flat.copy(points);
  mesh.set({2, 0, 1}, flat);
  // Plane points bring z = 0, which replaces the earlier 5.
  EXPECT_EQ(mesh.p1, ets_Float3DVec(3, 0, 0));
}

TEST(Triangle3DTest, KnowsItsShadow) {
  const ets_Triangle3D mesh = triangle({0, 0, 7}, {4, 0, 8}, {0, 4, 9});
  // The same corners in the opposite order flip every side test, yet the answers must stay the
  // same.
  const ets_Triangle3D back = triangle(mesh.p1, mesh.p3, mesh.p2);
  EXPECT_EQ(mesh.boundingRect(), ets_FloatRect(0, 0, 4, 4));
  for (const ets_Triangle3D& side : {mesh, back}) {
    EXPECT_TRUE(side.containsXY({1, 1}));
    // Inside the bounding rectangle, but beyond the slanted edge x + y = 4.
    EXPECT_FALSE(side.containsXY({3, 3}));
    EXPECT_FALSE(side.containsXY({-1, 1}));
    EXPECT_FALSE(side.containsXY({1, -1}));
  }
  // Legs of 2 and 3 give an area of 3, so the normal has length 6.
  EXPECT_EQ(triangle({0, 0, 0}, {2, 0, 0}, {0, 3, 0}).normal(),
            ets_Float3DVec(0, 0, 6));
}

TEST(Triangle3DTest, MapsOneShadowToAnother) {
  const ets_Triangle3D from = triangle({1, 1, 0}, {3, 1, 0}, {1, 5, 0});
  const ets_Triangle3D to = triangle({0, 0, 0}, {0, 2, 0}, {-2, 0, 0});
  // The matrix comes out as {{0, -0.5}, {1, 0}} and the offset as (0.5, -1); (1, 5) thus goes to
  // (-2.5 + 0.5, 1 - 1) = (-2, 0).
  const ets_Float2DAlt alt = ets_Triangle3D::alt(from, to);
  EXPECT_EQ(alt.mapVec({1, 1}), ets_Float2DVec(0, 0));
  EXPECT_EQ(alt.mapVec({3, 1}), ets_Float2DVec(0, 2));
  EXPECT_EQ(alt.mapVec({1, 5}), ets_Float2DVec(-2, 0));
  // Corners on one line span no area, so even (9, 9) lands on the target's p1.
  EXPECT_EQ(ets_Triangle3D::alt(triangle({1, 1, 0}, {2, 2, 0}, {3, 3, 0}), from)
                .mapVec({9, 9}),
            ets_Float2DVec(1, 1));
}

TEST(Triangle3DTest, ReadsPointsInAnyOrder) {
  const ets_Triangle3D mesh = triangle({1, 2, 3}, {4, 5, 6}, {7, 8, 9});
  EXPECT_EQ(written(mesh),
            "ets_Triangle3D 1.00\n{\n\tp1 = ( 1, 2, 3 )\n\tp2 = ( 4, 5, 6 "
            ")\n\tp3 = ( 7, 8, 9 )\n}\n");
  ets_Triangle3D read;
  readFrom(written(mesh), read);
  EXPECT_EQ(read, mesh);
  // Fields may come in any order, and one left out keeps its value: p2 is still (4, 5, 6) from the
  // previous read.
  readFrom("ets_Triangle3D 1.00 { p3 = ( 0, 0, 1 ) p1 = ( 1, 0, 0 ) }", read);
  EXPECT_EQ(read, triangle({1, 0, 0}, {4, 5, 6}, {0, 0, 1}));
  EXPECT_THAT(errorOf([&] {
                readFrom("ets_Triangle3D 1.00 { p4 = ( 0, 0, 1 ) }", read);
              }),
              testing::HasSubstr("'}' expected"));
  readFrom(written(mesh, esm_IO_BINARY), read, esm_IO_BINARY);
  EXPECT_EQ(read, mesh);
}

}  // namespace

FACE_NAMESPACE_END
