// Several threads that share their models.

#include <string>
#include <thread>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ConverterModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Exhaustive.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalTopologyLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Libraries.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_model_set.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kPersons = 6;

vpf_SatDetector faceDetector() {
  ebs_ObjectArr rolls;
  rolls.append().set(faceFeature());
  vpf_SatFeature feature;
  feature.mainFeatureRef.set(rolls);
  vpf_RollEstimator estimator;
  estimator.featureArr = rolls;
  feature.rollEstimatorRef.set(estimator);
  vpf_SatDetector detector;
  detector.scaleStep = 2;
  detector.feature.set(feature);
  return detector;
}

// Sees bright squares, 24 pixels wide.
vlf_TiledDetector squareDetector() {
  vin_TileMergeScanTracer tracer = squareTracer();
  vlf_Specs specs;
  specs.refDistance = {0, 1, 24};
  tracer.specsRef.set(specs);
  vlf_TiledDetector detector;
  detector.scanTracer.set(tracer);
  tracer.optimizedTiling = false;
  detector.localTracer.set(tracer);
  detector.tileSize = {24, 24};
  detector.setScaleRange(24, 24);
  return detector;
}

vlf_LocalTopologyLayerDetector landmarkDetector() {
  vlf_LocalTopologyLayer layer;
  layer.featureSet.set(0).set(markFeature());
  vlf_LocalTopologyLayerDetector detector;
  detector.idAssoc.set(ebs_IntAssoc());
  detector.layerArr.append().set(layer);
  detector.initFeatures();
  return detector;
}

// Nobody changes them once they are made.
class Models {
 public:
  Models() {
    const epi_GeneralModule module = filesE.module();
    creatorE = ebs_convert<vcv_ConverterModule>(*module.module()).cueCreator;
    galleryE = filesE.convertPersons(kPersons, 2);
    searcherE.assign(galleryE, filesE.relator());
  }

  // What they tell about a person, some squares and some faces.
  std::string look(int32 numberA) const {
    eim_ByteImage squares(240, 192);
    squares.fill(28);
    const int32 place = 12 + 24 * (1 + numberA % 5);
    for (int32 y = place; y < place + 24; ++y) {
      std::fill_n(&squares.pixel(place, y), 24, uint8{228});
    }
    std::string text =
        foundBy(facesE, twoTestFaces()) + foundBy(squaresE, squares);

    const TestPicture picture = drawStranger(numberA % kPersons, 2);
    const ebs_ObjectRef cue = creatorE.object<vcv_CueCreator>().createCue(
        picture.image, picture.graph, 1);
    ebs_IntArr indexes;
    ebs_FloatArr similarities;
    searcherE.search(cue.object<evc_Cue>(), 3, indexes, similarities);
    text += written(indexes) + written(similarities);

    // Copies and files share no less.
    landmarksE.clone();
    text += written(*carrierE.clone());
    return text + written(carrierE);
  }

 private:
  const TestModelSet filesE;
  const vpf_SatDetector facesE = faceDetector();
  const vlf_TiledDetector squaresE = squareDetector();
  const vlf_LocalTopologyLayerDetector landmarksE = landmarkDetector();
  const epi_CommonDCR carrierE = carrierOf(drawStranger(0, 0));
  ebs_ObjectRef creatorE;
  ebs_ObjectArr galleryE;
  vcs_Exhaustive searcherE;
};

TEST(ThreadsTest, ShareModels) {
  constexpr int32 kThreads = 8;
  constexpr int32 kRounds = 30;
  vbs_initAllLibs();
  // Models prepare some of what they need when they are first asked.
  const Models others, models;
  std::vector<std::string> expected;
  for (int32 i = 0; i < kRounds; ++i) expected.push_back(others.look(i));
  EXPECT_THAT(expected[0],
              testing::StartsWith("(8 8 1) roll 0 0.905148  (32 16 2) roll 0 "
                                  "0.905148  (34 34 1) roll -0 0.140524  "
                                  "ebs_IntArr size = 3 ( 1, 0,"))
      << "both faces, the square, and two pictures of the same person";

  std::vector<std::string> errors(kThreads);
  std::vector<std::thread> threads;
  for (std::string& error : errors) {
    threads.emplace_back([&] {
      error = errorOf([&] {
        for (int32 i = 0; i < kRounds; ++i) {
          if (models.look(i) == expected[static_cast<size_t>(i)]) continue;
          throw ert_Error("round %i differs", i);
        }
      });
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (const std::string& error : errors) EXPECT_EQ(error, "");
}

}  // namespace

FACE_NAMESPACE_END
