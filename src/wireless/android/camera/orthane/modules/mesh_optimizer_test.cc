/*
 * Tests what the base class does around a solver, with a subclass whose solver moves a single
 * vertex by a fixed rule. The first test follows the grid from its padded form through Solve to
 * the returned vertices and the history, and then runs a second frame. The death test gives input
 * of sizes that don't match and leaves out the weights.
 */
#include "wireless/android/camera/orthane/modules/mesh_optimizer.h"

#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "wireless/android/camera/orthane/modules/test_util.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Plane;
using common::Vector2_32f;
using common::Vector2_32i;
using common::WarpMesh;
using Vertex = common::Vector<double, 2>;

// Notes the padded grid and moves the vertex at its (3, 2).
class RecordingOptimizer : public MeshOptimizer {
 public:
  std::string SolverReport() const override { return ""; }
  Plane<double, 2> grid;

 private:
  void Solve(const MeshOptimizerInput&, Plane<double, 2>* padded_grid,
             MeshOptimizerOutput* output) override {
    grid = *padded_grid;
    // The history is noted before the vertex moves, so its entry must still show the old place.
    AddToHistory(*padded_grid);
    // With a padding of (2, 1) this is vertex (1, 1) of the mesh.
    padded_grid->At(3, 2) = {-7, 8};
    output->add_data_face_scale(1);
  }
};

TEST(MeshOptimizerTest, ExtendsTheGrid) {
  MeshOptimizerOptions options;
  options.set_padding_x(2);
  options.set_padding_y(1);
  // Three by two cells have 4 by 3 vertices. The padding makes that 4 + 2 * 2 = 8 by 3 + 2 * 1 =
  // 5.
  const WarpMesh mesh(3, 2, {10, 20});
  RecordingOptimizer optimizer;
  optimizer.Initialize(mesh, mesh, {}, {}, {}, options);
  optimizer.SetWeights(FullWeights(mesh));
  std::vector<Plane<float, 2>> history;
  optimizer.EnableMeshHistory(&history);
  const Plane<float, 2> vertices = optimizer.Optimize();

  ASSERT_EQ(optimizer.grid.Size(), (Vector2_32i{8, 5}));
  EXPECT_EQ(optimizer.grid.At(0, 0), (Vertex{-20, -20}));
  // The last vertex is (7 - 2) * 10 = 50 and (4 - 1) * 20 = 60 away from the origin of the mesh.
  EXPECT_EQ(optimizer.grid.At(7, 4), (Vertex{50, 60}));
  ASSERT_EQ(vertices.Size(), (Vector2_32i{4, 3}));
  EXPECT_EQ(vertices.At(1, 1), (Vector2_32f{-7, 8}));
  EXPECT_EQ(vertices.At(3, 2), (Vector2_32f{30, 40}));
  ASSERT_EQ(history.size(), 1);
  EXPECT_EQ(history[0].At(1, 1), (Vector2_32f{10, 20}));

  // The next frame leaves both lists alone.
  optimizer.Initialize(mesh, mesh, {}, {}, {}, options);
  optimizer.SetWeights(FullWeights(mesh));
  optimizer.Optimize();
  EXPECT_EQ(history.size(), 1);
  // The solver adds one scale per run, so a count of 1 shows that Optimize cleared the output
  // first.
  EXPECT_EQ(optimizer.Output().data_face_scale_size(), 1);
}

TEST(MeshOptimizerDeathTest, NeedsInputThatFitsTogether) {
  const WarpMesh mesh(3, 2, 10);
  const common::PixelBox face = {0, 0, 2, 2};
  RecordingOptimizer optimizer;
  EXPECT_DEATH(optimizer.Initialize(mesh, WarpMesh(2, 3, 10), {}, {}, {}, {}),
               "Mesh size mismatch.");
  EXPECT_DEATH(optimizer.Initialize(mesh, mesh, {}, {face}, {}, {}),
               "Face info size mismatch.");
  // Two faces with two scales pass the check before, so only the single homography is wrong.
  EXPECT_DEATH(optimizer.Initialize(mesh, mesh, {common::HomographyTransform()},
                                    {face, face}, {1, 1}, {}),
               "Homography size mismatch.");
  // This input fits together, but no weights follow.
  optimizer.Initialize(mesh, mesh, {}, {face}, {1}, {});
  EXPECT_DEATH(optimizer.Optimize(), "Empty weight map.");
  // Weights belong to vertices, so 4 by 3 are needed, not one for each of the 3 by 2 cells.
  EXPECT_DEATH(optimizer.SetWeights(Plane<float, 1>(3, 2)),
               "Unexpected weight map size.");
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
