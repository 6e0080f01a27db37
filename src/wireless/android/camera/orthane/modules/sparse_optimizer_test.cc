#include "wireless/android/camera/orthane/modules/sparse_optimizer.h"

#include <cmath>
#include <string>
#include <vector>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::PixelBox;
using common::Plane;
using common::Vector2_32f;
using common::WarpMesh;

// The regular grid after `warp`.
template <typename Warp>
WarpMesh Warped(const WarpMesh& regular, const Warp& warp) {
  WarpMesh mesh = regular;
  for (int y = 0; y < mesh.GridData().Height(); ++y) {
    for (int x = 0; x < mesh.GridData().Width(); ++x) {
      mesh.GridData().At(x, y) = warp(regular.GridData().At(x, y));
    }
  }
  return mesh;
}

Plane<float, 1> Weights(int width, int height) {
  Plane<float, 1> weights(width, height);
  weights.Fill(1);
  return weights;
}

MeshOptimizerOptions Padding(int padding) {
  MeshOptimizerOptions options;
  options.set_padding_x(padding);
  options.set_padding_y(padding);
  return options;
}

TEST(SparseOptimizerTest, StretchesAFace) {
  const WarpMesh regular(4, 4, 10);
  const WarpMesh stretched = Warped(regular, [](const Vector2_32f& p) {
    return Vector2_32f{p.x() * 1.2f, p.y()};
  });
  SparseOptimizer optimizer;
  // The second round starts afresh.
  for (int round = 0; round < 2; ++round) {
    optimizer.Initialize(regular, stretched, {}, {{1, 1, 4, 4}}, {1},
                         Padding(1));
    optimizer.SetWeights(Weights(5, 5));
    const Plane<float, 2> vertices = optimizer.Optimize();
    EXPECT_NEAR(vertices.At(1, 2).x(), 9.2147f, 1e-3f);
    EXPECT_NEAR(vertices.At(1, 2).y(), 20, 1e-3f);
    EXPECT_NEAR(vertices.At(2, 1).x(), 20, 1e-3f);
    EXPECT_NEAR(vertices.At(2, 1).y(), 10.9423f, 1e-3f);

    const MeshOptimizerOutput& output = optimizer.Output();
    EXPECT_NEAR(output.final_cost(), 1054.591f, 0.01f);
    ASSERT_EQ(output.data_face_scale_size(), 1);
    EXPECT_NEAR(output.data_face_scale(0), 0.90164f, 1e-4f);
    ASSERT_EQ(output.layer_output_size(), 1);
    EXPECT_EQ(output.layer_output(0).level(), 0);
  }
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
