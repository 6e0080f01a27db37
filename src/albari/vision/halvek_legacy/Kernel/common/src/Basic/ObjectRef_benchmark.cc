/*
 * Times the reading of 100,000 references from memory, in text and in binary form, and the search
 * for a class by its name. The data is written once before the timed loop, so only reading is
 * measured. Both set up the library first, outside the loop.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

// As in a model file of 100,000 parameters.
void BM_ReadReferences(benchmark::State& state) {
  ebs_initLib();
  constexpr int32 kReferences = 100000;
  const auto ioType = static_cast<esm_IOType>(state.range(0));
  esm_OutMemStream out(ioType);
  const ebs_ObjectRef written(ebs_makeObj<ebs_IntObj>(7));
  for (int32 i = 0; i < kReferences; ++i) out << written;
  for (auto _ : state) {
    esm_InMemStream in(out.data(), out.length(), ioType);
    // One reference takes all objects in turn, so the time includes letting go of the previous
    // object at each read.
    ebs_ObjectRef read;
    for (int32 i = 0; i < kReferences; ++i) in >> read;
    benchmark::DoNotOptimize(read);
  }
  state.SetItemsProcessed(state.iterations() * kReferences);
}
BENCHMARK(BM_ReadReferences)
    ->ArgName("form")
    ->Arg(esm_IO_TEXT)
    ->Arg(esm_IO_BINARY)
    ->Unit(benchmark::kMillisecond);

void BM_FindClassByName(benchmark::State& state) {
  ebs_initLib();
  for (auto _ : state) {
    benchmark::DoNotOptimize(ebs_classId("ebs_ObjectStack"));  // The last one.
  }
}
BENCHMARK(BM_FindClassByName);

}  // namespace

FACE_NAMESPACE_END
