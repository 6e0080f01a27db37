/*
 * Measures how long egc_DispGraphImageRelator takes to lay a bunch graph on an image. Picture,
 * jets and graph are built once, before the timed loop.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/DispRelator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Graph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

// A graph of 30 nodes with 70 jets each on an image of 128 x 128 pixels.
void BM_MatchBunchGraph(benchmark::State& state) {
  egc_initLib();
  egc_GaborParam param;
  param.init(5, 8, M_PI / 2, M_SQRT1_2, 2 * M_PI, 2);
  eim_ByteImage picture;
  picture.size(128, 128);
  for (int32 i = 0; i < picture.pixelCount(); ++i) {
    // The largest i is 16383, whose square of 268402689 still fits in an int32. The cast keeps the
    // low 8 bits, so the picture is the same in each run.
    picture.data[i] = static_cast<uint8>(i * i / 97);
  }
  egc_APhSpcCueImg image;
  image.init(picture, param);
  ege_Cluster2D positions;
  positions.grid(20, 20, 6, 5, 16);
  egc_APhBunchCueArr bunches;
  bunches.init(positions.size(), param);
  for (int32 node = 0; node < positions.size(); ++node) {
    egc_APhHomCueArr jets;
    jets.init(70, param);
    for (int32 i = 0; i < 70; ++i) {
      // The jets of a node come from successive positions to its right, so that they differ.
      jets.setCue(i, image.cue(positions[node].x + static_cast<float>(i),
                               positions[node].y));
    }
    bunches.setBunch(node, jets);
  }
  egc_APhBunchGraph graph;
  graph.cueCollectionRef.set(bunches);
  egc_DispGraphImageRelator relator;
  // The arguments are percentages: 100 tries all jets of a node, 20 a fifth of them.
  relator.fastDispFraction = static_cast<float>(state.range(0)) / 100;
  for (auto _ : state) {
    benchmark::DoNotOptimize(relator.sim(graph, positions, image));
  }
}
BENCHMARK(BM_MatchBunchGraph)->Arg(100)->Arg(20);

}  // namespace

FACE_NAMESPACE_END
