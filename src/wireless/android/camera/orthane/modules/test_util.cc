/*
 * Makes inputs for tests of mesh optimizers: moved meshes, weights of 1 and options with equal
 * padding.
 */
#include "wireless/android/camera/orthane/modules/test_util.h"

namespace wireless_android_camera {
namespace orthane {

using common::Vector2_32f;
using common::WarpMesh;

WarpMesh Moved(WarpMesh mesh,
               const std::function<Vector2_32f(const Vector2_32f&)>& move) {
  for (int y = 0; y < mesh.GridData().Height(); ++y) {
    for (int x = 0; x < mesh.GridData().Width(); ++x) {
      Vector2_32f& vertex = mesh.GridData().At(x, y);
      // `move` gets only the old place of this vertex, so the order of the loops does not matter.
      vertex = move(vertex);
    }
  }
  return mesh;
}

common::Plane<float, 1> FullWeights(const WarpMesh& mesh) {
  common::Plane<float, 1> weights(mesh.GridData().Width(),
                                  mesh.GridData().Height());
  // Face terms are multiplied by this, so 1 leaves the weights of the options as they are.
  weights.Fill(1);
  return weights;
}

MeshOptimizerOptions WithPadding(int padding) {
  MeshOptimizerOptions options;
  options.set_padding_x(padding);
  options.set_padding_y(padding);
  return options;
}

}  // namespace orthane
}  // namespace wireless_android_camera
