#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CopyCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/ModuleList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PutImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// Ten modules that only pass a frame on. None may copy its image.
void BM_PassThroughTenModules(benchmark::State& state) {
  epi_initLib();
  epi_CopyCnv converter;
  converter.actions = {
      {epi_CopyCnv::Action::REFERENCE, epi_MAIN_BYTE_IMAGE, epi_TEMP_IMAGE}};
  epi_ModuleList list;
  for (int32 i = 0; i < 10; ++i) list.append(converter);
  epi_CommonDCR carrier;
  epi_putImage(eim_ByteImage(640, 480), carrier);
  for (auto _ : state) benchmark::DoNotOptimize(list.process(carrier));
}
BENCHMARK(BM_PassThroughTenModules);

}  // namespace

FACE_NAMESPACE_END
