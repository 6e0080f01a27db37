/*
 * Checks area, containment, bounds, mapping and storage of polygons with small shapes whose
 * results can be counted by hand. The hardest cases are rows that pass exactly through vertices,
 * so containment is also counted over a whole grid of points and with the vertices in both
 * directions.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Polygon.h"

#include <algorithm>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Appends the vertices in the given order, which decides the sign of the area.
ets_FloatPolygon polygon(std::initializer_list<ets_Float2DVec> verticesA) {
  ets_FloatPolygon polygon;
  for (const ets_Float2DVec& vertex : verticesA) polygon.append(vertex);
  return polygon;
}

TEST(PolygonTest, HasASignedArea) {
  ets_FloatPolygon square = polygon({{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  EXPECT_EQ(square.area(), 1);
  std::reverse(square.begin(), square.end());
  EXPECT_EQ(square.area(), -1);
  EXPECT_EQ(polygon({{0, 0}, {1, 0}}).area(), 0);
}

TEST(PolygonTest, ContainsWhatARayCrossesOnce) {
  // An arrow head, whose tip the ray of the last point meets.
  const ets_FloatPolygon arrow = polygon({{0, 0}, {4, 2}, {0, 4}, {1, 2}});
  // The row at 2.5 crosses the arrow at 0.75 and 3, so one crossing lies to the right of x = 2.
  EXPECT_TRUE(arrow.contains(2, 2.5f));
  EXPECT_TRUE(arrow.contains(2, 2));
  EXPECT_FALSE(arrow.contains(0.25f, 2.5f));
  EXPECT_FALSE(arrow.contains(5, 2.5f));
  // The row at 2 meets the notch at 1 and the tip at 4. Each counts once, which makes two from
  // here, so the point is outside.
  EXPECT_FALSE(arrow.contains(-1, 2));
  // Two vertices enclose nothing, even for a point on the line between them.
  EXPECT_FALSE(polygon({{0, 0}, {4, 4}}).contains(1, 1));
}

// Landmarks often lie on whole rows.
TEST(PolygonTest, ContainsNothingBesideItsCorners) {
  // Each row counts the whole x beyond its left crossing up to and including the right one, and
  // the lowest row is left out. The square thus has 6 rows of 6 places, the triangle 0 + 1 + ... +
  // 9 = 45.
  const struct {
    ets_FloatPolygon polygon;
    int32 places;
  } kCases[] = {{polygon({{2, 2}, {8, 2}, {8, 8}, {2, 8}}), 36},
                {polygon({{5, 0}, {10, 10}, {0, 10}}), 45},
                {polygon({{5, 0}, {10, 5}, {5, 10}, {0, 5}}), 50},
                {polygon({{0, 0}, {5, 5}, {10, 0}, {10, 10}, {0, 10}}), 70}};
  for (const auto& c : kCases) {
    for (const bool isReversed : {false, true}) {
      ets_FloatPolygon polygon = c.polygon;
      if (isReversed) std::reverse(polygon.begin(), polygon.end());
      int32 places = 0;
      // The grid reaches beyond the shapes on all sides, so a row miscounted at a corner would add
      // places outside.
      for (int32 y = -5; y < 15; ++y) {
        for (int32 x = -5; x < 15; ++x) {
          places +=
              polygon.contains(static_cast<float>(x), static_cast<float>(y));
        }
      }
      EXPECT_EQ(places, c.places) << written(polygon);
    }
  }
}

TEST(PolygonTest, HasABoundingRect) {
  EXPECT_EQ(polygon({{1, 5}, {-2, 3}, {4, 4}}).boundingRect(),
            ets_FloatRect(-2, 3, 4, 5));
  EXPECT_EQ(ets_FloatPolygon().boundingRect().vecMin.x,
            std::numeric_limits<float>::max());
}

TEST(PolygonTest, MapsItsVertices) {
  ets_FloatPolygon triangle = polygon({{10, 10}, {30, 10}, {30, 50}});
  const ets_FloatPolygon grid = triangle.toGrid({10, 10, 50, 90}, 8, 8);
  // The frame is 40 wide and 80 high, so (30, 50) moves to (20, 40) and is scaled by 0.2 and 0.1.
  EXPECT_EQ(grid[2], ets_Float2DVec(4, 4));
  // The matrix swaps x and y, then the shift adds 1 to x: (30, 50) becomes (50, 30), then (51,
  // 30).
  EXPECT_EQ(triangle.transform(ets_Float2DAlt({1, 0}, {0, 1, 1, 0}))[2],
            ets_Float2DVec(51, 30));
}

TEST(PolygonTest, CutsFractionsOff) {
  // The cut goes towards zero: -2.9 becomes -2, not -3.
  EXPECT_EQ(written(ets_IntPolygon(ets_FloatRect(1.9f, -2.9f, 3, 4))),
            "ets_IntPolygon size = 4 ( ( 1, -2 ), ( 3, -2 ), ( 3, 4 ), "
            "( 1, 4 ) )");
  EXPECT_EQ(written(ets_IntPolygon(polygon({{1.9f, -2.9f}}))),
            "ets_IntPolygon size = 1 ( ( 1, -2 ) )");
}

TEST(PolygonTest, IsStoredAsItsVertices) {
  EXPECT_EQ(
      written(ets_IntPolygon(ets_IntRect(1, 2, 3, 4))),
      "ets_IntPolygon size = 4 ( ( 1, 2 ), ( 3, 2 ), ( 3, 4 ), ( 1, 4 ) )");
  const ets_FloatPolygon triangle = polygon({{1, 5}, {-2, 3}, {4, 4}});
  ets_FloatPolygon read;
  readFrom(written(triangle, esm_IO_BINARY), read, esm_IO_BINARY);
  EXPECT_EQ(read, triangle);
  ets_Int2DVecArr points;
  points.append({7, 8});
  // Copying from an array of another element type converts the vertices and replaces the three
  // that were read.
  read.copy(points);
  EXPECT_EQ(read[0], ets_Float2DVec(7, 8));
}

}  // namespace

FACE_NAMESPACE_END
