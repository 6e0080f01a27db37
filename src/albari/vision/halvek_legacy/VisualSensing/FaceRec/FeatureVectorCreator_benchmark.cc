/*
 * Times process for each of the test creators on a drawn face inside a larger grey frame. Reading
 * the creator and drawing the picture happen before the timed loop, so only the feature extraction
 * is measured.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_creators.h"

FACE_NAMESPACE_BEGIN

namespace {

// A face in the middle of a frame of 640 x 480 pixels.
void BM_Process(benchmark::State& state) {
  vfr_initLib();
  const TestCreator& creator = kTestCreators[state.range(0)];
  state.SetLabel(creator.name);
  const ebs_ObjectRef ref = readTestCreator(creator);
  const TestPicture person = drawTestPerson(1, 0);
  eim_ByteImage frame(640, 480);
  frame.fill(128);
  frame.copy(240, 160, person.image);
  egp_SpatialGraph graph = person.graph;
  // The same offset as the copied picture, so that the nodes stay on the face.
  graph.translate(ets_Float2DVec(240, 160));
  ets_FloatVec vec;
  for (auto _ : state) {
    ref.object<vcv_FeatureVectorCreator>().process(frame, graph, vec);
    benchmark::DoNotOptimize(vec.data);
  }
}
// DenseRange includes its upper end, hence the - 1.
BENCHMARK(BM_Process)->DenseRange(0, std::size(kTestCreators) - 1);

}  // namespace

FACE_NAMESPACE_END
