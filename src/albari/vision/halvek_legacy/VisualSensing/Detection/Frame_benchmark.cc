#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"

FACE_NAMESPACE_BEGIN

namespace {

// Hands out ten faces of one frame. None may copy its image.
void BM_HandOutTenFaces(benchmark::State& state) {
  epi_initLib();
  epi_CommonDCR carrier;
  carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).size(640, 480);
  egp_SpatialGraph face;
  for (int32 i = 0; i < 20; ++i) {
    face.addNode(i, {static_cast<float>(i), 0, 0});
  }
  const ets_FloatRect box(10, 10, 50, 50);
  vde_Frame frame;
  for (auto _ : state) {
    frame.take(carrier);
    for (int32 i = 0; i < 10; ++i) {
      benchmark::DoNotOptimize(frame.result(face, box, {}, 0.5f, true));
    }
  }
}
BENCHMARK(BM_HandOutTenFaces);

}  // namespace

FACE_NAMESPACE_END
