/*
 * Measures how long extractCues() takes to fill one collection with the jets of a face, over and
 * over.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

// Of a face with 20 nodes, for so many levels of 8 directions.
void BM_ExtractJets(benchmark::State& state) {
  egc_initLib();
  egc_GaborParam param;
  param.init(static_cast<int32>(state.range(0)), 8, M_PI / 2, 0.5, 2 * M_PI, 1);
  eim_ByteImage picture;
  picture.size(128, 128);
  picture.fill(100);
  egc_APhSpcCueImg image;
  image.init(picture, param);
  ege_Cluster2D points;
  // 5 * 4 = 20 nodes.
  points.grid(20, 20, 5, 4, 16);
  egc_APhHomCueArr jets;
  // Only the loop is timed, not init() and the other preparations above.
  for (auto _ : state) image.extractCues(points, jets);
}
// 2 * 8 = 16 and 3 * 8 = 24 wavelets a jet.
BENCHMARK(BM_ExtractJets)->Arg(2)->Arg(3);

}  // namespace

FACE_NAMESPACE_END
