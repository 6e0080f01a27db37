/*
 * Times two matrix operations: mapping a vector through a 512 x 512 compact matrix built with 4,
 * 5, 8 or 16 bits, and reading a 1000 x 1000 float matrix as text and as binary. The inputs are
 * built ahead of the timed loops, so that building them does not count.
 */
#include <benchmark/benchmark.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/SparseMat.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_MapCompact(benchmark::State& state) {
  constexpr int32 kSize = 512;
  const int32 bits = static_cast<int32>(state.range(0));
  const ets_FloatMat dense = randomMat(kSize, kSize, 1);
  // The matrix is put together as text and then read: 512 compact rows, each with the offset 0.
  std::string text =
      "ets_CompactMat 1.00 width = 512 height = 512 vec arr = ebs_ObjectArr { ";
  std::string offsets;
  for (const ets_FloatVec& row : dense) {
    text += written(ets_CompactVec(row, bits));
    offsets += "0 ";
  }
  ets_initLib();
  ets_CompactMat mat;
  readFrom(text + "} offs arr = ebs_IntArr ( " + offsets + ")", mat);
  ets_FloatVec image;
  for (auto _ : state) {
    mat.map(dense[0], image);
    benchmark::DoNotOptimize(image.data);
  }
}
BENCHMARK(BM_MapCompact)->Arg(4)->Arg(5)->Arg(8)->Arg(16);

void BM_Read(benchmark::State& state) {
  ets_initLib();
  const esm_IOType ioType = static_cast<esm_IOType>(state.range(0));
  const std::string data = written(randomMat(1000, 1000, 1), ioType);
  ets_FloatMat mat;
  for (auto _ : state) readFrom(data, mat, ioType);
  // Counts the encoded bytes, so text and binary rates refer to different amounts of data for the
  // same matrix.
  state.SetBytesProcessed(state.iterations() *
                          static_cast<int64_t>(data.size()));
}
BENCHMARK(BM_Read)
    ->Arg(esm_IO_TEXT)
    ->Arg(esm_IO_BINARY)
    ->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
