/*
 * Measures how long the converters take for one prepared face, with the image warped or not. The
 * carrier and the converter are set up before the timed loop, so what is measured is process
 * alone. The argument 0 or 1 of each benchmark becomes warpImage.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/AdvancedConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Converter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

// A face in an image of 640 x 480 pixels.
epi_CommonDCR makeCarrier() {
  vfh_initLib();
  const TestPicture picture = drawTestPerson(1, 0);
  epi_CommonDCR carrier;
  auto& image = carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  image.size(640, 480);
  image.fill(128);
  // The picture goes to the corner at 0, 0, so that the landmarks in its graph fit without a
  // shift.
  image.copy(0, 0, picture.image);
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(picture.graph);
  carrier.imageID(1);
  carrier.setTopFlag(true);
  return carrier;
}

// Patches around the five landmarks, with the face bent or only turned.
template <typename Converter>
void BM_Patches(benchmark::State& state) {
  const epi_CommonDCR carrier = makeCarrier();
  Converter converter;
  converter.refGraph.set(testPersonLandmarks());
  converter.eyeDistance = 60;
  converter.patchWidth = 32;
  converter.patchBit = -1;
  converter.warpImage = state.range(0) != 0;
  if constexpr (std::is_same_v<Converter, vfh_Converter>) {
    // An unset maxFrequency counts as 0 and would leave the vectors empty, so less work would be
    // timed. The 32 bits keep the elements as plain floats.
    converter.maxFrequency.set(ebs_makeObj<ebs_FloatObj>(1.0f));
    converter.cueBits = 32;
  }
  // The result is handed to DoNotOptimize so that the compiler cannot drop the work.
  for (auto _ : state) benchmark::DoNotOptimize(converter.process(carrier));
}
BENCHMARK_TEMPLATE(BM_Patches, vfh_AdvancedConverter)->Arg(0)->Arg(1);
BENCHMARK_TEMPLATE(BM_Patches, vfh_Converter)->Arg(0)->Arg(1);

void BM_BitImage(benchmark::State& state) {
  const epi_CommonDCR carrier = makeCarrier();
  vfh_BitImgConverter converter;
  converter.refGraph.set(testPersonLandmarks());
  converter.eyeDistance = 200;
  // The reference graph holds just the landmarks here, so two of them serve as corners of the
  // cut-out.
  converter.upperLeftId = 0;
  converter.lowerRightId = 4;
  converter.filterRadius = 8;
  converter.warpImage = state.range(0) != 0;
  for (auto _ : state) benchmark::DoNotOptimize(converter.process(carrier));
}
BENCHMARK(BM_BitImage)->Arg(0)->Arg(1);

}  // namespace

FACE_NAMESPACE_END
