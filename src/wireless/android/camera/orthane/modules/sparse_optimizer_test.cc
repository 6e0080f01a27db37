/*
 * Builds small regular meshes, gives one face a target that is stretched, turned or too large, and
 * checks the vertices, costs and face scales that come out. Most runs go through Optimize(), which
 * sets input, weights and history before it solves. Expected values come from a separately solved
 * system, from short formulas or from a second run with other options.
 */
#include "wireless/android/camera/orthane/modules/sparse_optimizer.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "gtest/gtest.h"
#include "wireless/android/camera/orthane/modules/test_util.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::HomographyTransform;
using common::Plane;
using common::Vector2_32f;
using common::WarpMesh;

WarpMesh Stretched(const WarpMesh& mesh) {
  return Moved(mesh, [](const Vector2_32f& p) {
    return Vector2_32f{p.x() * 1.2f, p.y()};
  });
}

TEST(SparseOptimizerTest, StretchesAFace) {
  const WarpMesh regular(4, 4, 10);
  // Both frames share this optimizer, so the second meets the solvers that the first left in
  // solvers_.
  SparseOptimizer optimizer;
  // The second frame starts afresh.
  for (int frame = 0; frame < 2; ++frame) {
    optimizer.Initialize(regular, Stretched(regular), {}, {{1, 1, 4, 4}}, {1},
                         WithPadding(1));
    optimizer.SetWeights(FullWeights(regular));
    const Plane<float, 2> vertices = optimizer.Optimize();
    // From the linear system that these terms make, solved independently.
    EXPECT_NEAR(vertices.At(1, 2).x(), 9.2147f, 1e-3f);
    // The box holds vertices 1 to 3 on each axis, so by symmetry its middle row and column stay at
    // 20.
    EXPECT_NEAR(vertices.At(1, 2).y(), 20, 1e-3f);
    EXPECT_NEAR(vertices.At(2, 1).x(), 20, 1e-3f);
    EXPECT_NEAR(vertices.At(2, 1).y(), 10.9423f, 1e-3f);

    const MeshOptimizerOutput& output = optimizer.Output();
    EXPECT_NEAR(output.final_cost(), 1054.591f, 0.01f);
    ASSERT_EQ(output.data_face_scale_size(), 1);
    // One scale has to serve both axes: x would need 1 / 1.2 and y 1, and least squares settle at
    // (1.2 + 1) / (1.2 * 1.2 + 1) = 0.90164.
    EXPECT_NEAR(output.data_face_scale(0), 0.90164f, 1e-4f);
    // FillOutput() adds a 1 for a face without homographies, so the list still has an entry.
    EXPECT_EQ(output.homography_face_scale_size(), 1);
    ASSERT_EQ(output.layer_output_size(), 1);
    EXPECT_EQ(output.layer_output(0).level(), 0);
  }
}

// What the optimiser makes of a mesh with 17 x 13 vertices and one face.
struct Result {
  Plane<float, 2> vertices;
  MeshOptimizerOutput output;
  std::vector<Plane<float, 2>> history;
};

// Never deleted, so no destructor runs when the program exits.
const WarpMesh& Regular() {
  static const auto& mesh = *new WarpMesh(16, 12, 10);
  return mesh;
}

Result Optimize(const WarpMesh& data, const MeshOptimizerOptions& options,
                float native_scale = 1,
                const std::vector<HomographyTransform>& homographies = {}) {
  SparseOptimizer optimizer;
  optimizer.Initialize(Regular(), data, homographies, {{10, 3, 15, 9}},
                       {native_scale}, options);
  optimizer.SetWeights(FullWeights(Regular()));
  Result result;
  optimizer.EnableMeshHistory(&result.history);
  result.vertices = optimizer.Optimize();
  result.output = optimizer.Output();
  return result;
}

// Compares coordinates and not distances: (3, -4) counts as 4. `b` must be at least as large as
// `a`.
float LargestDifference(const Plane<float, 2>& a, const Plane<float, 2>& b) {
  float largest = 0;
  for (int y = 0; y < a.Height(); ++y) {
    for (int x = 0; x < a.Width(); ++x) {
      const Vector2_32f d = a.At(x, y) - b.At(x, y);
      largest = std::max({largest, std::abs(d.x()), std::abs(d.y())});
    }
  }
  return largest;
}

TEST(SparseOptimizerTest, SeesNoDifferenceInSimilarTargets) {
  const Vector2_32f unit{1.2f * std::cos(0.3f), 1.2f * std::sin(0.3f)};
  const WarpMesh turned = Moved(Regular(), [&](const Vector2_32f& p) {
    return Vector2_32f{unit.x() * p.x() - unit.y() * p.y() + 30,
                       unit.y() * p.x() + unit.x() * p.y() - 50};
  });
  const Result result = Optimize(turned, WithPadding(4));
  EXPECT_LT(LargestDifference(result.vertices, Regular().GridData()), 0.01f);
  // The vertices stay, so the face has to undo the target's scale; hypot() leaves the angle of 0.3
  // out of it.
  EXPECT_NEAR(result.output.data_face_scale(0), 1 / 1.2f, 1e-4f);
}

TEST(SparseOptimizerTest, RefinesACoarseGrid) {
  const Result fine = Optimize(Stretched(Regular()), WithPadding(4));
  MeshOptimizerOptions options = WithPadding(4);
  // Steps of 4, 2 and 1, which divide the padding of 4 and the 24 x 20 padded cells.
  options.set_pyramid_depth(3);
  const Result pyramid = Optimize(Stretched(Regular()), options);
  EXPECT_LT(LargestDifference(pyramid.vertices, fine.vertices), 0.01f);
  ASSERT_EQ(pyramid.output.layer_output_size(), 3);
  EXPECT_EQ(pyramid.output.layer_output(0).level(), 2);
  EXPECT_EQ(pyramid.output.layer_output(2).level(), 0);

  // It remembers only what has all vertices.
  EXPECT_EQ(pyramid.history.size(),
            pyramid.output.layer_output(2).iterations());
  // Exact, as nothing moves the vertices after the last step at level 0.
  EXPECT_EQ(LargestDifference(pyramid.history.back(), pyramid.vertices), 0);
}

TEST(SparseOptimizerTest, FollowsHomographies) {
  MeshOptimizerOptions options = WithPadding(4);
  options.set_face_weight(0);
  // Has to equal the face weight that the data run below leaves at its default, or the two would
  // pull with different force.
  options.set_homography_weight(4);
  HomographyTransform stretch;
  ASSERT_TRUE(stretch.Set({1.2f, 0, 0, 0, 1, 0, 0, 0, 1}));
  const Result homography = Optimize(Regular(), options, 1, {stretch});
  const Result data = Optimize(Stretched(Regular()), WithPadding(4));
  EXPECT_LT(LargestDifference(homography.vertices, data.vertices), 0.01f);
  EXPECT_NEAR(homography.output.homography_face_scale(0),
              data.output.data_face_scale(0), 1e-4f);
  // Without homographies there is nothing to follow.
  EXPECT_LT(LargestDifference(Optimize(Regular(), options).vertices,
                              Regular().GridData()),
            0.01f);
}

TEST(SparseOptimizerTest, ShrinksFacesThatAreTooLarge) {
  // A native scale above 1 adds a term that pulls the face's scale to scale_target / 1.25, here
  // 0.8. Four cells would then span 32 instead of 40; the bound of 37 leaves room for the other
  // terms.
  const Result result = Optimize(Regular(), WithPadding(4), 1.25f);
  EXPECT_NEAR(result.output.data_face_scale(0), 0.8f, 0.01f);
  EXPECT_LT(result.vertices.At(14, 6).x() - result.vertices.At(10, 6).x(), 37);
}

TEST(SparseOptimizerTest, LetsTheBorderMoveOutwards) {
  // The face touches the right border and should become twice as wide.
  const WarpMesh wide = Moved(Regular(), [](const Vector2_32f& p) {
    return Vector2_32f{p.x() * 2, p.y()};
  });
  const auto right_border = [&](bool relax) {
    MeshOptimizerOptions options = WithPadding(4);
    options.set_relax_boundary(relax);
    // A border vertex is freed only after a step has carried it past 160, and then the terms are
    // built anew, which takes further steps.
    options.set_max_num_iterations(20);
    SparseOptimizer optimizer;
    optimizer.Initialize(Regular(), wide, {}, {{12, 3, 17, 9}}, {1}, options);
    optimizer.SetWeights(FullWeights(Regular()));
    return optimizer.Optimize().At(16, 6).x();
  };
  EXPECT_NEAR(right_border(false), 160, 0.2f);
  EXPECT_GT(right_border(true), 162);
}

TEST(SparseOptimizerTest, KeepsCellsSquare) {
  // How much wider than high the middle of the face becomes.
  const auto stretch = [](float weight) {
    MeshOptimizerOptions options = WithPadding(4);
    options.set_quad_similarity_weight(weight);
    const Plane<float, 2> v = Optimize(Stretched(Regular()), options).vertices;
    // Width over height of one cell: the target asks for 1.2, a square has 1.
    return (v.At(13, 6).x() - v.At(12, 6).x()) /
           (v.At(12, 7).y() - v.At(12, 6).y());
  };
  EXPECT_GT(stretch(0), 1.1f);
  EXPECT_LT(stretch(20), 1.05f);
}

TEST(SparseOptimizerDeathTest, NeedsGridsThatFitThePyramid) {
  MeshOptimizerOptions options = WithPadding(4);
  options.set_pyramid_depth(0);
  EXPECT_DEATH(Optimize(Regular(), options), "Invalid pyramid depth.");
  options.set_pyramid_depth(4);  // 8 does not divide 12 + 2 * 4 cells.
  EXPECT_DEATH(Optimize(Regular(), options), "Invalid mesh boundary.");
  options.set_padding_y(2);  // Nor 2 rows, though 12 + 2 * 2.
  // The 24 x 16 cells now pass the first check, but the padding of 4 columns fails the next, as 4
  // % 8 is not 0. The pattern matches the text of that condition.
  EXPECT_DEATH(Optimize(Regular(), options), "padding");
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
