/*
 * Compares the pixels that single triangles cover, written as text, with rows worked out by hand.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Scanlines.h"

#include <gmock/gmock.h>

#include <string>

FACE_NAMESPACE_BEGIN

namespace {

std::string rowsOf(const ets_Float2DVec& p1A, const ets_Float2DVec& p2A,
                   const ets_Float2DVec& p3A) {
  ets_Triangle3D triangle;
  triangle.p1 = p1A;
  triangle.p2 = p2A;
  triangle.p3 = p3A;
  std::string rows;
  // The image is 6 wide and 4 high. A row reads as y:left-right, with right outside, and empty
  // rows leave no text.
  vtp_Scanlines(triangle, {0, 0, 6, 4})
      .forRows([&](int32 y, int32 left, int32 right) {
        rows += std::to_string(y) + ":" + std::to_string(left) + "-" +
                std::to_string(right) + " ";
      });
  return rows;
}

TEST(ScanlinesTest, CoverPixels) {
  // In the first case the long edge crosses the row middles at 3.5, 2.5, 1.5 and 0.5, which round
  // to 4, 2, 2 and 0, so the last row is empty.
  const struct {
    const char* name;
    ets_Float2DVec corners[3];
    const char* rows;
  } kCases[] = {
      {"ties to even", {{0, 0}, {4, 0}, {0, 4}}, "0:0-4 1:0-2 2:0-2 "},
      {"middle corner left",
       {{4, 0}, {0, 2}, {4, 4}},
       "0:3-4 1:1-4 2:1-4 3:3-4 "},
      {"middle corner right",
       {{1, 0}, {5, 2}, {1, 4}},
       "0:1-2 1:1-4 2:1-4 3:1-2 "},
      {"beyond the image",
       {{-9, -9}, {30, -9}, {-9, 30}},
       "0:0-6 1:0-6 2:0-6 3:0-6 "},
      {"outside", {{7, 0}, {9, 0}, {7, 3}}, ""},
      {"two equal corners", {{1, 1}, {1.00005f, 1}, {5, 3}}, ""},
      {"no height", {{0, 1}, {3, 1}, {5, 1}}, ""},
  };
  for (const auto& c : kCases) {
    const auto& p = c.corners;
    EXPECT_EQ(rowsOf(p[0], p[1], p[2]), c.rows) << c.name;
    // The order of the sorting swaps changes with the first corner, but the rows must not.
    EXPECT_EQ(rowsOf(p[2], p[0], p[1]), c.rows) << c.name << ", rotated";
  }
}

}  // namespace

FACE_NAMESPACE_END
