/*
 * Times vlf_LocalDetector::process with a fixed detector, image and graph. All of these are built
 * before the loop, so their cost is not part of the result.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Fifty landmarks, each looked for with a feature of one element.
void BM_Process(benchmark::State& state) {
  vlf_initLib();
  vlf_LocalDetector detector;
  detector.patchSize = {16, 16};
  detector.scanWidth = detector.scanHeight = 12;
  egp_SpatialGraph graph;
  ebs_ObjectList features;
  for (int32 i = 0; i < 50; ++i) {
    // Ten landmarks to a row, 12 pixels apart, with 20 pixels between rows: landmark 37 is at
    // (104, 80). The graph and the scan nodes get the same places.
    const ets_Float2DVec place(20.0f + i % 10 * 12, 20.0f + i / 10 * 20);
    graph.addNode(i, {place.x, place.y, 0});
    detector.scanNodes.add(place);
    detector.tags.append(ebs_String(std::to_string(i).c_str()));
    features.append(markFeature());
  }
  detector.refGraph.set(graph);
  detector.featureArr.set(features);
  const eim_ByteImage image = ground(160, 140);
  egp_SpatialGraph found;
  for (auto _ : state) detector.process(image, graph, found);
}
BENCHMARK(BM_Process);

}  // namespace

FACE_NAMESPACE_END
