/*
 * Times the drawing of one flat model, lit or with skin, and keeps the setup outside the measured
 * loop so that just render() counts.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Model.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Renderer.h"

FACE_NAMESPACE_BEGIN

namespace {

// 1000 triangles that fill 256 x 256 pixels.
void BM_Render(benchmark::State& state) {
  vtp_initLib();
  constexpr int32 kColumns = 25;
  constexpr int32 kRows = 20;
  vtp_Mesh mesh;
  for (int32 row = 0; row <= kRows; ++row) {
    for (int32 column = 0; column <= kColumns; ++column) {
      const int32 node = mesh.addNode(
          {256.0f * column / kColumns, 256.0f * row / kRows, 0}, -1);
      if (row == 0 || column == 0) continue;
      // A row has kColumns + 1 = 26 nodes, so node 27 in the second row has node 1 above it and
      // node 0 to the left of that.
      const int32 above = node - kColumns - 1;
      mesh.addTriangle({above - 1, above, node});
      mesh.addTriangle({above - 1, node, node - 1});
    }
  }
  eim_RGBByteImage photo;
  photo.size(256, 256);
  photo.fill(ebs_RGBByte(200, 150, 100));
  const vtp_Model model(mesh, photo, false, 1);
  vtp_Renderer renderer;
  // The first number of each Args() switches the skin on or off, the second picks the method.
  renderer.showTexture = state.range(0) != 0;
  renderer.textureRenderMethod = static_cast<int32>(state.range(1));
  eim_RGBByteImage image;
  for (auto _ : state) {
    renderer.render(model, image, 256, 256);
    // Keeps the compiler from dropping the drawing, as nothing else reads the image.
    benchmark::DoNotOptimize(image.begin());
  }
}
BENCHMARK(BM_Render)
    ->ArgNames({"texture", "method"})
    ->Args({0, vtp_TEXTURE_PLAIN})
    ->Args({1, vtp_TEXTURE_PLAIN})
    ->Args({1, vtp_TEXTURE_BLEND});

}  // namespace

FACE_NAMESPACE_END
