/*
 * Checks that a tracer compiles only for the stage whose network it holds, that a network altered
 * in one layer is refused, and that a tile run leaves Halide's thread count alone. Helpers put a
 * network into a tracer and rebuild the stage 2 network with a single layer changed, so that each
 * refusal is due to that one change.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/CompiledStages.h"

#include <HalideRuntime.h>
#include <gmock/gmock.h>

#include <functional>

#include "albari/vision/halvek_legacy/VisualSensing/Networks/PlainLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/SampleTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Net>
vin_HmsTracer tracerWith(const Net& netA) {
  vin_HmsTracer tracer;
  tracer.net.set(netA);
  return tracer;
}

// The network of stage 2 with another layer in one place.
template <typename Layer>
vin_HmsTracer changed(int32 indexA,
                      const std::function<void(Layer&)>& changeA) {
  const vin_Int8NetStack whole = detectorNet(2);
  vin_Int8NetStack net;
  for (int32 i = 0; i < whole.size(); ++i) {
    if (i != indexA) {
      net.append(whole.layer(i));
      continue;
    }
    // The cast to a reference throws std::bad_cast if the layer here is not the type the test
    // names, so a wrong index cannot go unnoticed.
    Layer layer = dynamic_cast<const Layer&>(whole.layer(i));
    changeA(layer);
    net.append(layer);
  }
  return tracerWith(net);
}

TEST(CompiledStagesTest, KnowTheNetworksOfTheFaceDetector) {
  for (int32 stage = 1; stage <= 4; ++stage) {
    const vin_HmsTracer tracer = tracerWith(detectorNet(stage));
    for (int32 other = 1; other <= 4; ++other) {
      EXPECT_EQ(vin_compileStage(other, tracer) != nullptr, other == stage);
    }
  }
  // A tracer whose network was not set, then one of another class: both give null, not an error.
  EXPECT_EQ(vin_compileStage(1, vin_HmsTracer()), nullptr);
  EXPECT_EQ(vin_compileStage(1, vin_NetTracer()), nullptr);
}

TEST(CompiledStagesTest, LeaveOtherNetworksToTheirLayers) {
  using Conv = vin_BundledConvInt8Layer;
  const vin_HmsTracer tracers[] = {
      changed<Conv>(0, [](Conv& layerA) { layerA.rExp = -6; }),
      changed<Conv>(0, [](Conv& layerA) { layerA.step.x = 2; }),
      changed<Conv>(3, [](Conv& layerA) { layerA.weightImageArr[1].exp = 40; }),
      changed<Conv>(3, [](Conv& layerA) { layerA.weightImageArr.clear(); }),
      changed<vin_BundledNormInt8Layer>(
          1, [](auto& layerA) { layerA.ground = 0.3f; }),
      changed<vin_BundledMaxPoolInt8Layer>(
          2, [](auto& layerA) { layerA.poolArea.h = 2; }),
  };
  for (const vin_HmsTracer& tracer : tracers) {
    EXPECT_EQ(vin_compileStage(2, tracer), nullptr);
  }
}

TEST(CompiledStagesTest, LeaveTheNumberOfThreadsAsItWas) {
  const int before = halide_set_num_threads(3);
  // Room for 3 by 3 tiles, 144 by 6 numbers in all.
  vin_Int8Image results({3 * 48, 3 * 2}, 0);
  EXPECT_TRUE(vin_runTileStage(detectorNet(0), hashedImage(72, 72), {0, 0},
                               {3, 3}, results));
  EXPECT_EQ(results.exp, -6);
  // halide_set_num_threads() returns the count it replaces, so this one call checks that 3
  // survived and puts the earlier count back.
  EXPECT_EQ(halide_set_num_threads(before), 3);
}

}  // namespace

FACE_NAMESPACE_END
