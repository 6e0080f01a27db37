/*
 * Feeds the images of the ground truth to a detector and compares the graphs it hands out with the
 * known faces. run() checks its settings, configures a copy of the module, then for each image
 * calls in() once and out() until the top flag is off. Wrong and missed faces, pixels and time are
 * summed over the images. The rates are printed before they are compared with their limits, so
 * they can be seen even if the test raises.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/DetectorTest.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PutImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kFunction[] = "void epi_DetectorTest::run() const";

// The ids of the ground truth.
constexpr int32 kFileName = 0;
constexpr int32 kGraph = 2;
constexpr int32 kFaces = 9;

// The graphs of the faces in an image. Null for faces without one.
std::vector<const egp_SpatialGraph*> facesIn(const ebs_ObjectSet& imageA) {
  std::vector<const egp_SpatialGraph*> graphs;
  if (!imageA.contains(kFaces)) return graphs;
  const auto& faces = imageA.objectRef(kFaces).object<ebs_ObjectList>();
  for (const ebs_ObjectRef& ref : faces) {
    const auto* const face = ebs_cast<ebs_ObjectSet>(ref.ptr);
    const bool hasGraph =
        face != nullptr && face->contains(kGraph) && face->objectPtr(kGraph);
    // A face without a graph keeps its place in the list. It counts as a face and, as nothing can
    // match it, as missed.
    graphs.push_back(hasGraph ? ebs_cast<egp_SpatialGraph>(face->object(kGraph))
                              : nullptr);
  }
  return graphs;
}

double secondsOf(const std::function<void()>& functionA) {
  const auto start = std::chrono::steady_clock::now();
  functionA();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start)
      .count();
}

}  // namespace

void epi_DetectorTest::run() {
  if (!module.ptr) throw ert_Error("%s:\nno module defined", kFunction);
  if (ebs_cast<epi_Module>(*module.ptr) == nullptr) {
    throw ert_Error("%s:\nunknown module defined", kFunction);
  }
  if (!groundTruth.ptr)
    throw ert_Error("%s:\nno ground truth defined", kFunction);
  const auto* const images = ebs_cast<ebs_ObjectList>(*groundTruth.ptr);
  if (images == nullptr) {
    throw ert_Error("%s:\nunknown ground truth format", kFunction);
  }

  ebs_ObjectRef working = module;  // The test stays as it is.
  auto& detector = working.object<epi_Module>();
  const float range[] = {minDistance, maxDistance};
  // The two floats are passed as an untyped pointer, the smaller distance first.
  detector.execute("set range", range);
  detector.execute("set roll", &maxRoll);

  double seconds = 0;
  int64 pixels = 0;
  int32 wrong = 0, missed = 0, faceCount = 0;
  for (int32 i = 0; i < images->size(); ++i) {
    const auto& truth = images->elementAs<ebs_ObjectSet>(i);
    if (!truth.contains(kFileName)) {
      throw ert_Error("%s:\nimage file missing", kFunction);
    }
    eim_RGBByteImage image;
    image.readFile(esm_findDataFile(
        truth.objectRef(kFileName).object<ebs_StringObj>().value, nullptr));
    epi_CommonDCR carrier;
    // Reading the file and the calls of out() are not timed, so work that a detector puts off
    // until out() does not show.
    seconds += secondsOf([&] {
      epi_putImage(image, carrier);
      detector.in(carrier);
    });

    const std::vector<const egp_SpatialGraph*> faces = facesIn(truth);
    std::vector<bool> found(faces.size());
    // Ends only when the detector clears the flag.
    for (carrier = detector.out(); carrier.topFlag();
         carrier = detector.out()) {
      const auto& graph =
          carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
      // Starting at the threshold lets a face match that just reaches it. With 0.9, similarities
      // of 0.92 and 0.95 give the second face; of two equal ones the later wins.
      float best = graphSimThreshold;
      size_t match = faces.size();
      for (size_t face = 0; face < faces.size(); ++face) {
        const float similarity =
            faces[face] != nullptr ? egp_sim(graph, *faces[face]) : 0;
        if (faces[face] == nullptr || !(similarity >= best)) continue;
        best = similarity;
        match = face;
      }
      if (match < faces.size()) {
        // Several graphs may match the same face. It is found once, and none of them counts as
        // wrong.
        found[match] = true;
      } else {
        ++wrong;
      }
    }
    faceCount += static_cast<int32>(faces.size());
    missed += static_cast<int32>(std::count(found.begin(), found.end(), false));
    // Widened before the product, which might not fit into 32 bits.
    pixels += int64{image.width()} * image.height();
  }

  const double megapixels = static_cast<double>(pixels) / 1e6;
  // One wrong face in an image of 1000 x 1000 pixels gives 1. Without pixels or faces the rates
  // are 0 instead of a division by zero.
  const double fpr = pixels > 0 ? wrong / megapixels : 0;
  const double fnr = faceCount > 0 ? double(missed) / faceCount : 0;
  printf("images  = %i\n", images->size());
  printf("pixels  = %g\n", static_cast<double>(pixels));
  printf("objects = %i\n", faceCount);
  printf("FPR     = %g (FP/MPixel)\n", fpr);
  printf("FNR     = %g\n", fnr);
  printf("Time    = %g (Seconds/MPixel)\n",
         pixels > 0 ? seconds / megapixels : 0);
  // Compared as float, like the limit. As a double, 0.7 is greater than 0.7f, so 7 missed of 10
  // would otherwise exceed a maximum of 0.7.
  if (static_cast<float>(fpr) > maxFpr) {
    throw ert_Error("%s:\nFPR (%g) exceeds expected maximum (%g)", kFunction,
                    fpr, maxFpr);
  }
  if (static_cast<float>(fnr) > maxFnr) {
    throw ert_Error("%s:\nFNR (%g) exceeds expected maximum (%g)", kFunction,
                    fnr, maxFnr);
  }
}

FACE_NAMESPACE_END
