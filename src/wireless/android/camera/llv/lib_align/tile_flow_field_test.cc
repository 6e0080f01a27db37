/*
 * Checks how a level is divided into tiles and how a finer level takes over the flows of a coarser
 * one. Number() gives each coarser tile a flow that encodes its place, so after Upsample() the
 * flow of a finer tile reveals which coarser tile it came from.
 */
#include "wireless/android/camera/llv/lib_align/tile_flow_field.h"

#include <string>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// Fills the field with flows that tell their place.
void Number(TileFlowField* field) {
  for (int row = 0; row < field->rows(); ++row) {
    for (int column = 0; column < field->columns(); ++column) {
      field->At(column, row) = {column * 1.0f, row * 1.0f, 100.0f + column};
    }
  }
}

TEST(TileFlowFieldTest, CoversTheLevel) {
  // 120 / 12 is exactly 10, but 68 / 12 leaves a rest, so a sixth row covers the last 8 lines.
  // Centres lie at 12 * i + 6.
  const TileFlowField field(120, 68, 12);
  EXPECT_EQ(field.columns(), 10);
  EXPECT_EQ(field.rows(), 6);
  EXPECT_EQ(field.Centre(0), 6);
  EXPECT_EQ(field.Centre(9), 114);
}

struct UpsampleCase {
  const char* name;
  int coarser_stride;
  int column, row;                  // Of the finer tile.
  int coarser_column, coarser_row;  // Whose flow it takes over.
};

class UpsampleTest : public testing::TestWithParam<UpsampleCase> {};

TEST_P(UpsampleTest, TakesTheFlowOfTheCoarserTile) {
  const UpsampleCase& c = GetParam();
  TileFlowField coarser(120, 68, c.coarser_stride);
  TileFlowField finer(240, 135, 16);
  Number(&coarser);
  finer.Upsample(coarser);
  const TileFlow& flow = finer.At(c.column, c.row);
  // Finer column 14 has its centre at 14 * 16 + 8 = 232, which is 116 in the coarser level; with a
  // stride of 12 that is column 9. Vectors double with the resolution, while the error is taken
  // over as it is.
  EXPECT_EQ(flow.dx, 2 * c.coarser_column);
  EXPECT_EQ(flow.dy, 2 * c.coarser_row);
  EXPECT_EQ(flow.error, 100 + c.coarser_column);
}

// The last finer row lies at 136, just below the level.
INSTANTIATE_TEST_SUITE_P(
    TileFlowField, UpsampleTest,
    testing::Values(UpsampleCase{"SameStride", 16, 5, 3, 2, 1},
                    UpsampleCase{"SameStrideLast", 16, 14, 8, 7, 4},
                    UpsampleCase{"OtherStride", 12, 5, 3, 3, 2},
                    UpsampleCase{"OtherStrideLast", 12, 14, 8, 9, 5}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
