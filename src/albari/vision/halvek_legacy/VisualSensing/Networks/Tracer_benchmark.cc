/*
 * Measures the time of single layers, of a sequence of three tracers and of looking at a grid of
 * tiles. Networks, images and tracers are made before the loops, so that their construction
 * doesn't count.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Networks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/SampleTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TileTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TracerSequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"

FACE_NAMESPACE_BEGIN

namespace {

// One layer of the face detector's stage 1, on its own.
void BM_Layer(benchmark::State& state) {
  vin_initLib();
  const vin_Int8NetStack net = detectorNet(1);
  const vin_Int8Net& layer = net.layer(static_cast<int32>(state.range(0)));
  const vin_Int8Image input(layer.fArea(), 50, -7);
  vin_Int8Image result;
  ebs_ObjectStack stack;
  for (auto _ : state) layer.fwd(input, result, stack);
  state.SetLabel(layer.classId().name);
}
// Both ends are included, which makes 17 runs, each labeled with the class of its layer.
BENCHMARK(BM_Layer)->DenseRange(0, 16);

// One way point that passes the stages 2 to 4.
void BM_Sequence(benchmark::State& state) {
  vin_initLib();
  vin_TracerSequence sequence;
  for (int32 stage = 2; stage <= 4; ++stage) {
    vin_HmsTracer tracer;
    tracer.net.set(detectorNet(stage));
    sequence.append(tracer);
  }
  const eim_ByteImage image = hashedImage(100, 90);
  vlf_WayPoint wayPoint;
  for (auto _ : state) {
    // evaluate() moves the way point and changes its stage, so without this each round would begin
    // where the last one ended.
    wayPoint.reset({50, 45});
    sequence.evaluate(image, wayPoint);
  }
}
BENCHMARK(BM_Sequence);

// All tiles of a small frame.
void BM_InitTiling(benchmark::State& state) {
  vin_initLib();
  vin_HmsTileMergeScanInt8Tracer tracer;
  const vin_Int8NetStack net = detectorNet(0);
  // Needs no weights: initTiling() checks its area, but never runs it.
  vin_FullInt8Layer mergeNet;
  mergeNet.fAreaE = {2 * net.rArea().w, 2 * net.rArea().h};
  tracer.tileNet.set(net);
  tracer.mergeNet.set(mergeNet);
  const eim_ByteImage image = hashedImage(320, 240);
  vlf_WayPoint wayPoint;
  for (auto _ : state) {
    // Makes 15 x 12 = 180 tiles, from -20 to 340 and from -24 to 264, so the outer ones reach
    // beyond the image.
    tracer.initTiling(image, -20, -24, 24, 24, 14, 11, wayPoint);
  }
}
BENCHMARK(BM_InitTiling);

}  // namespace

FACE_NAMESPACE_END
