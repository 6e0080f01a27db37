/*
 * Tests filling, limiting and converting on small maps written out as grids of weights. MakeMap
 * builds tiles that did not move, the tests shift a few of them, and whole entries are compared
 * afterwards. The comparison and print functions stand outside the unnamed namespace, beside the
 * entry type, so that gtest finds them by argument-dependent lookup.
 */
#include "wireless/android/camera/llv/lib_align/alignment_map.h"

#include <cstddef>
#include <cstdint>
#include <ostream>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {

bool operator==(const AlignmentMapEntry& a, const AlignmentMapEntry& b) {
  return a.x == b.x && a.y == b.y && a.fx == b.fx && a.fy == b.fy &&
         a.weight == b.weight;
}

void PrintTo(const AlignmentMapEntry& entry, std::ostream* out) {
  *out << "(" << entry.x << ", " << entry.y << ") from (" << entry.fx << ", "
       << entry.fy << ") weight " << entry.weight;
}

namespace {

using testing::ElementsAre;

constexpr uint16_t kUnknown = AlignmentMapEntry::kUnknown;

// Tiles that did not move, with these weights.
AlignmentMap MakeMap(int32_t columns, const std::vector<uint16_t>& weights) {
  AlignmentMap map;
  map.columns = columns;
  map.rows = static_cast<int32_t>(weights.size()) / columns;
  // The extra pixel lets the last tile pass the strict edge test in FillInvalidTiles: with 2
  // columns, 16 + 16 < 33.
  map.width = columns * 16 + 1;
  map.height = map.rows * 16 + 1;
  for (size_t i = 0; i < weights.size(); ++i) {
    const uint16_t x = i % columns * 16, y = i / columns * 16;
    map.entries.push_back({x, y, x * 1.0f, y * 1.0f, weights[i]});
  }
  return map;
}

TEST(FillInvalidTilesTest, TakesTheNearestTileTowardsTheCentre) {
  AlignmentMap map = MakeMap(4, {kUnknown, 5, 5, kUnknown,  //
                                 5, kUnknown, 7, 5,         //
                                 5, 5, 8, 5,                //
                                 5, 5, 5, 9});
  map.At(2, 2).fx += 3;
  map.At(2, 2).fy -= 2;
  map.At(2, 1).fx -= 1;
  FillInvalidTiles(&map);
  // The first tile passes over an unknown one.
  EXPECT_EQ(map.At(0, 0), (AlignmentMapEntry{0, 0, 3, 0, 8}));
  // Tile (2, 2) moved by (3, -2), which gives 19 and 14 here. For tile (0, 0) the -2 would leave
  // the frame, so its y stays 0. The shift of (2, 1) must not show, as it lies off this diagonal.
  EXPECT_EQ(map.At(1, 1), (AlignmentMapEntry{16, 16, 19, 14, 8}));
}

TEST(FillInvalidTilesTest, UsesWhatItFilledBefore) {
  // From the lower half, the way leads up.
  AlignmentMap map = MakeMap(3, {6, kUnknown, 5,  //
                                 5, kUnknown, 5,  //
                                 5, 5, kUnknown});
  FillInvalidTiles(&map);
  EXPECT_EQ(map.At(1, 1).weight, 6);
  // Tile (2, 2) finds (1, 1), which has just taken its weight of 6 from (0, 0).
  EXPECT_EQ(map.At(2, 2).weight, 6);
}

TEST(FillInvalidTilesTest, KeepsTilesInTheFrame) {
  AlignmentMap map = MakeMap(2, {9, 5, 5, kUnknown});
  map.At(0, 0).fx += 1;
  map.At(0, 0).fy += 0.5f;
  FillInvalidTiles(&map);
  // Along x, 17 + 16 reaches the width of 33, so x goes back to 16; along y, 16.5 + 16 still fits.
  EXPECT_EQ(map.At(1, 1), (AlignmentMapEntry{16, 16, 16, 16.5f, 9}));
}

TEST(FillInvalidTilesTest, GivesUpWhereNothingIsKnown) {
  AlignmentMap map = MakeMap(2, {5, kUnknown, kUnknown, 5});
  FillInvalidTiles(&map);
  EXPECT_EQ(map.At(1, 0), (AlignmentMapEntry{16, 0, 16, 0, 255}));
  // This tile's diagonal leads to (1, 0), already marked 255, and copies that.
  EXPECT_EQ(map.At(0, 1).weight, 255);
}

TEST(LimitMotionTest, StopsTilesThatWentTooFar) {
  AlignmentMap map = MakeMap(3, {5, 5, 5});
  map.At(0, 0).fx = 8;
  map.At(1, 0).fx -= 9;
  map.At(2, 0).fy += 9;
  LimitMotion(8, &map);
  EXPECT_THAT(map.entries, ElementsAre(AlignmentMapEntry{0, 0, 8, 0, 5},
                                       AlignmentMapEntry{16, 0, 16, 0, 255},
                                       AlignmentMapEntry{32, 0, 32, 0, 255}));
}

TEST(ConvertAlignmentMapTest, SaysHowFarToThePreviousFrame) {
  AlignmentMap map = MakeMap(3, {5, 255, 5});
  map.At(1, 0).fx = 14.4f;
  map.At(1, 0).fy = 3.9f;
  common::Plane<int16_t, 3> dxdy(2, 1);
  ConvertAlignmentMap(map, &dxdy);
  EXPECT_EQ(dxdy.At(0, 0), (common::Vector<int16_t, 3>{0, 0, 5}));
  // 14.4 - 16 is -1.6 and becomes -1, where rounding down would give -2. The plane is one tile
  // narrower than the map, so the third tile is left out.
  EXPECT_EQ(dxdy.At(1, 0), (common::Vector<int16_t, 3>{-1, 3, 255}));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
