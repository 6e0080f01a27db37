#include "wireless/android/camera/orthane/modules/gradient_optimizer.h"

#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "wireless/android/camera/orthane/modules/test_util.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::PixelBox;
using common::Plane;
using common::Vector2_32f;
using common::WarpMesh;

// 5 x 5 vertices, 10 pixels apart.
WarpMesh Regular() { return WarpMesh(4, 4, 10); }

WarpMesh Stretched() {
  return Moved(Regular(), [](const Vector2_32f& p) {
    return Vector2_32f{p.x() * 1.2f, p.y()};
  });
}

TEST(GradientOptimizerTest, WidensAFace) {
  GradientOptimizer optimizer;
  optimizer.Initialize(Regular(), Stretched(), {}, {{1, 1, 4, 4}}, {1},
                       WithPadding(1));
  optimizer.SetWeights(FullWeights(Regular()));
  std::vector<Plane<float, 2>> history;
  optimizer.EnableMeshHistory(&history);
  const Plane<float, 2> vertices = optimizer.Optimize();
  // The neighbours hold back a part of the 12 pixels between the columns.
  const float middle = vertices.At(2, 2).x();
  EXPECT_NEAR(middle, 20, 0.01f);
  EXPECT_NEAR(vertices.At(3, 2).x() - middle, 11.4f, 0.1f);
  EXPECT_NEAR(middle - vertices.At(1, 2).x(), 11.4f, 0.1f);
  EXPECT_NEAR(vertices.At(1, 2).y(), 20, 0.01f);
  EXPECT_LT(optimizer.Output().final_cost(), 2600);

  ASSERT_GT(history.size(), 2);
  EXPECT_EQ(history[0].At(1, 2), (Vector2_32f{10, 20}));
}

struct EnergyCase {
  const char* name;
  std::vector<PixelBox> faces;
  float face_weight;
  float energy;
};

class EnergyTest : public testing::TestWithParam<EnergyCase> {};

TEST_P(EnergyTest, StartsFromTheRegularGrid) {
  MeshOptimizerOptions options = WithPadding(1);
  options.set_face_weight(GetParam().face_weight);
  const std::vector<float> scales(GetParam().faces.size(), 1);
  GradientOptimizer optimizer;
  optimizer.Initialize(Regular(), Stretched(), {}, GetParam().faces, scales,
                       options);
  // The last column belongs to no face.
  Plane<float, 1> weights = FullWeights(Regular());
  for (int y = 0; y < 5; ++y) weights.At(4, y) = 0;
  optimizer.SetWeights(weights);
  const Plane<float, 2> vertices = optimizer.Optimize();
  EXPECT_NEAR(optimizer.Output().initial_cost(), GetParam().energy, 0.01f);
  EXPECT_NEAR(vertices.At(2, 2).y(), 20, 0.1f);
}

// Each of the 25 vertices has two neighbours at a distance of 0.5 * 10 and two
// of them at 0.5 * 10 the other way. A column of a face lies 2 pixels off for
// each column from the face's centre.
INSTANTIATE_TEST_SUITE_P(
    GradientOptimizer, EnergyTest,
    testing::Values(
        EnergyCase{"NoFaces", {}, 4, 2500},
        EnergyCase{"OneFace", {{1, 1, 4, 4}}, 4, 2500 + 6 * 64},
        EnergyCase{"SharedVertices",
                   {{1, 1, 4, 4}, {1, 1, 4, 4}},
                   4,
                   2500 + 2 * 6 * 64},
        EnergyCase{"LighterFaces", {{1, 1, 4, 4}}, 1, 2500 + 6 * 4},
        EnergyCase{"FacesWithoutWeight", {{1, 1, 4, 4}}, 0, 2500},
        EnergyCase{"BeyondTheGrid", {{-50, 3, 3, 70}}, 4, 2500 + 4 * 64},
        EnergyCase{"FaceWithoutVertices", {{4, 0, 5, 5}}, 4, 2500},
        EnergyCase{"EmptyFace", {{2, 2, 2, 2}, {9, 9, 12, 12}}, 4, 2500}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
