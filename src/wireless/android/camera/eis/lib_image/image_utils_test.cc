/*
 * Checks the warp helpers with small grids whose results can be worked out by hand. The two forms
 * of a zoom are tested against each other: the matrix is applied to one grid, the other is scaled
 * directly, and their raw data must match. Error paths are checked through the captured log as
 * well as the results.
 */
#include "wireless/android/camera/eis/lib_image/image_utils.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using ::testing::ElementsAre;
using ::testing::FloatNear;
using ::testing::Pointwise;

std::vector<float> RawData(const VertexGrid& grid) {
  std::vector<float> data;
  grid.GetRawData(&data);
  return data;
}

TEST(ImageUtilsTest, HomographyMovesVerticesInNormalisedCoordinates) {
  HomographyTransform transform;
  // Right and up by a tenth of the image, with a division by 2.
  ASSERT_TRUE(transform.Set({2, 0, 0.4f, 0, 2, 0.4f, 0, 0, 2}));
  // With 3 columns and 2 rows, vertex (1, 1) is the middle of the bottom edge, (0.5, 1).
  VertexGrid grid(3, 2);
  ASSERT_TRUE(ApplyHomographyToVertexGrid(transform, &grid));
  const Vertex vertex = grid.GetVertex(1, 1);
  EXPECT_NEAR(vertex.warped_x, 0.6f, 1e-6f);
  EXPECT_NEAR(vertex.warped_y, 0.9f, 1e-6f);
  // Only the warped half of a vertex may change. The grid half still names the source point.
  EXPECT_EQ(vertex.grid_x, 0.5f);
  EXPECT_EQ(vertex.grid_y, 1);
}

TEST(ImageUtilsTest, HomographyNeedsAGrid) {
  base::LogCapture log;
  VertexGrid empty;
  EXPECT_FALSE(ApplyHomographyToVertexGrid(HomographyTransform(), nullptr));
  // A default grid has 0 columns and 0 rows, so it is refused before the reset, whose own checks
  // would be fatal.
  EXPECT_FALSE(ApplyHomographyToVertexGrid(HomographyTransform(), &empty));
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("vertex_grid is nullptr",
                  "number of vertices on either dimension should be >= 2"));
}

TEST(ImageUtilsTest, BothFormsOfAZoomAgree) {
  // No change, enlarging and shrinking.
  for (float zoom : {1.0f, 2.0f, 0.8f}) {
    HomographyTransform transform;
    MakeZoomTransform(zoom, &transform);
    EXPECT_THAT(transform.Values(),
                Pointwise(FloatNear(1e-6f), {zoom, 0.0f, 0.0f, 0.0f, zoom, 0.0f,
                                             0.0f, 0.0f, 1.0f}));
    VertexGrid by_transform(4, 3), by_zoom(4, 3);
    ASSERT_TRUE(ApplyHomographyToVertexGrid(transform, &by_transform));
    MakeZoomVertexGrid(zoom, &by_zoom);
    // Raw data holds the grid coordinates too, so this also shows that both ways leave the same
    // regular grid behind.
    EXPECT_THAT(RawData(by_transform),
                Pointwise(FloatNear(1e-6f), RawData(by_zoom)));
  }
}

TEST(ImageUtilsTest, ZoomByZeroLeavesTheIdentity) {
  base::LogCapture log;
  HomographyTransform transform;
  MakeZoomTransform(0, &transform);
  EXPECT_THAT(transform.Values(), ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1));
  // The first message comes from the transform itself, the second from MakeZoomTransform, which
  // then returns before normalising.
  EXPECT_THAT(log.Errors(), ElementsAre("The zoom factor can't be 0!",
                                        "cannot zoom transform by 0"));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
