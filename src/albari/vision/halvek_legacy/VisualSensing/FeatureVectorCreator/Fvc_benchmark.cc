/*
 * Times how long creators of feature vectors take for one face in a camera frame. BM_Process is
 * one template for all of them: the overloads of set give each family its reference graph and eye
 * distance, and makeModel and makeFrame supply the same cues and picture to each. Only process
 * runs inside the timed loop.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/GaborFvc.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/ImageTrafoFvc.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/PatchFvc.h"

FACE_NAMESPACE_BEGIN

namespace {

// Five rows of two cues on half a face.
vfv_CueInfoList makeModel() {
  vfv_CueInfoList model;
  for (int32 i = 0; i < 10; ++i) {
    vfv_CueInfo cue;
    // Cue 7, for example, lies at x = 10 + 1 * 20 = 30 and y = 3 * 20 = 60.
    cue.position = ets_Float2DVec(ets_Int2DVec(10 + i % 2 * 20, i / 2 * 20));
    cue.surface = {0, 0, -1};
    cue.k = 0.5;
    cue.factor = 0.7f;
    cue.sigma = 3;
    cue.levels = 3;
    cue.spin = 8;
    // For the creators that use patches; the fields above are for those with wavelets. So one
    // model serves both.
    cue.radius = 10;
    model.list.append(cue);
  }
  return model;
}

// A person close to the camera, in a frame of 640 x 480.
TestPicture makeFrame() {
  TestPicture picture = drawTestPerson(1, 0);
  ets_Float2DAlt place = ets_Float2DAlt().setScale(3, {});
  place.vec = {80, 0};
  eim_ByteImage frame;
  frame.warp(picture.image, place, 640, 480);
  picture.image = frame;
  // The landmarks have to move with the image, or the creators would look beside the face. A point
  // (x, y) goes to (3 * x + 80, 3 * y).
  picture.graph.mapXY(place);
  return picture;
}

// The compiler picks this or the next one by the base class of the creator, which names its eye
// distance differently.
void set(vfv_RefGraphFvc& creatorA) {
  creatorA.refGraph.set(testPersonLandmarks());
  creatorA.eyeDistance = 60;
}
void set(vfv_ImageTrafoFvc& creatorA) {
  creatorA.refGraph.set(testPersonLandmarks());
  creatorA.refDistance.value = 60;
}

template <typename Creator>
void BM_Process(benchmark::State& state) {
  // Has to come first, before objects of the library are made and used.
  vfv_initLib();
  const TestPicture frame = makeFrame();
  Creator creator;
  set(creator);
  creator.setCueModel(makeModel());
  ets_FloatVec vec;
  for (auto _ : state) {
    creator.process(frame.image, frame.graph, vec);
    // Keeps the compiler from dropping work whose result nobody reads.
    benchmark::DoNotOptimize(vec.data);
  }
}
BENCHMARK_TEMPLATE(BM_Process, vfv_AdvancedFvc);
BENCHMARK_TEMPLATE(BM_Process, vfv_CompactFvc);
BENCHMARK_TEMPLATE(BM_Process, vfv_PatchFvc);
BENCHMARK_TEMPLATE(BM_Process, vfv_ImageTrafoFixedGaborFvc);
BENCHMARK_TEMPLATE(BM_Process, vfv_ImageTrafoFixedPatchFvc);
BENCHMARK_TEMPLATE(BM_Process, vfv_ImageTrafoMappedGaborFvc);
BENCHMARK_TEMPLATE(BM_Process, vfv_ImageTrafoMappedPatchFvc);

}  // namespace

FACE_NAMESPACE_END
