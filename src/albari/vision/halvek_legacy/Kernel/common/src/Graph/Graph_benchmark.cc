/*
 * Measures how fast spatial graphs are read from memory, as text and as binary data. The faces are
 * written before the timed loop, and each pass opens a new input stream on the same data, so it
 * starts again at the first face.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

namespace {

// 1000 faces of 70 nodes.
void BM_ReadGraphs(benchmark::State& state) {
  // Has to come before init() gives the face its nodes.
  egp_initLib();
  egp_SpatialGraph face;
  face.init(70);
  // A chain of 69 connections, so that reading these is measured too.
  for (int32 i = 1; i < 70; ++i) face.connect(i - 1, i);
  const auto ioType = static_cast<esm_IOType>(state.range(0));
  esm_OutMemStream out(ioType);
  for (int32 i = 0; i < 1000; ++i) out << face;
  for (auto _ : state) {
    esm_InMemStream in(out.data(), out.length(), ioType);
    for (int32 i = 0; i < 1000; ++i) in >> face;
  }
}
BENCHMARK(BM_ReadGraphs)->Arg(esm_IO_TEXT)->Arg(esm_IO_BINARY);

}  // namespace

FACE_NAMESPACE_END
