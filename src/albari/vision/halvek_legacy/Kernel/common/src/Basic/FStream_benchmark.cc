/*
 * Measures how fast blocks of 307200 bytes pass through a binary output stream into /dev/null, so
 * that no disk slows the result.
 */
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"

FACE_NAMESPACE_BEGIN

namespace {

// The pixels of a camera image.
void BM_WriteBlock(benchmark::State& state) {
  const int descriptor = open("/dev/null", O_WRONLY);
  esm_OutFStream out(descriptor, esm_IO_BINARY);
  const std::vector<uint8> block(640 * 480);
  const int64 size = static_cast<int64>(block.size());
  for (auto _ : state) out.writeBlock(block.data(), size);
  state.SetBytesProcessed(state.iterations() * size);
  // The stream leaves the descriptor open, so it is closed first and the descriptor after it.
  out.close();
  close(descriptor);
}
BENCHMARK(BM_WriteBlock)->Unit(benchmark::kMicrosecond);

}  // namespace

FACE_NAMESPACE_END
