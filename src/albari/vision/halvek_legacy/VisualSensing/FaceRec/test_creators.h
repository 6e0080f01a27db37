#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_CREATORS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_CREATORS_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

// The files of creators that tell the drawn persons apart, one of each kind.
// REFERENCE stands for the reference graph.
struct TestCreator {
  const char* name;
  const char* file;
};

constexpr TestCreator kTestCreators[] = {
    TestCreator{"Direct",
                "vfr_DirectFeatureVectorCreator 1.01\n"
                "ref graph = REFERENCE\n"
                "eye distance = 16\n"
                "image width = 32\n"
                "normalize landmarks = false\n"
                "separate symmetric halves = false\n"
                "normalize vector = true\n"
                "vector map = NULL\n"},
    TestCreator{"Gabor",
                "vfr_GaborFeatureVectorCreator 1.04\n"
                "gabor param = egc_GaborParam egc_GaborParam version = 1.00\n"
                "levels = 3\ndirections = 8\nmaximum = 0.785398\n"
                "factor = 0.707107\nsigma = 6.28319\nprecision = 2\n"
                "ref graph = REFERENCE\n"
                "filter bit = -1\n"
                "mirror bit = -1\n"
                "eye distance = 40\n"
                "work width = 96\n"
                "background suppression = true\n"
                "hist equalization = true\n"
                "cmpl vec data type = vfr_ABS_ONLY\n"
                "normalize vector = true\n"
                "vector map = NULL\n"},
    TestCreator{"GradPhase",
                "vfr_GradPhaseFeatureVectorCreator 1.02\n"
                "gabor param = egc_GaborParam egc_GaborParam version = 1.00\n"
                "levels = 2\ndirections = 8\nmaximum = 0.392699\n"
                "factor = 0.707107\nsigma = 6.28319\nprecision = 2\n"
                "ref graph = REFERENCE\n"
                "filter bit = -1\n"
                "mirror bit = -1\n"
                "eye distance = 40\n"
                "work width = 96\n"
                "background suppression = false\n"
                "hist equalization = false\n"
                "radius = 0.25\n"
                "displacements = 4\n"
                "triangles = false\n"
                "vector map = NULL\n"},
    TestCreator{"HighRes",
                "vfr_HighResFeatureVectorCreator 1.02\n"
                "ref graph = REFERENCE\n"
                "eye distance = 30\n"
                "patch width = 32\n"
                "patch bit = -1\n"
                "warp image = true\n"
                "f min = 0.15\n"
                "f max = 0.8\n"
                "normalize vector = true\n"
                "vector map = NULL\n"
                "frq profile vec = ets_FloatVec ( )\n"
                "conf fermi factor = 1\n"},
    TestCreator{"Array",
                "vfr_FeatureVectorCreatorArr 1.01\n"
                "arr = ebs_ObjectArr {\n"
                "vfr_DirectFeatureVectorCreator 1.00\n"
                "ref graph = REFERENCE\n"
                "eye distance = 8\n"
                "image width = 16\n"
                "normalize landmarks = true\n"
                "normalize vector = true\n"
                "vector map = NULL\n"
                "vfr_HighResFeatureVectorCreator 1.02\n"
                "ref graph = REFERENCE\n"
                "eye distance = 30\n"
                "patch width = 32\n"
                "patch bit = -1\n"
                "warp image = false\n"
                "f min = 0.15\n"
                "f max = 0.8\n"
                "normalize vector = true\n"
                "vector map = NULL\n"
                "frq profile vec = ets_FloatVec ( 1 0.5 0.25 0.1 )\n"
                "conf fermi factor = 1\n"
                "}\n"
                "weight by confidence = true\n"
                "normalize vector = true\n"
                "vector map = NULL\n"}};

// The landmarks of the persons, and a grid over the face.
inline egp_SpatialGraph testCreatorReference() {
  egp_SpatialGraph graph = testPersonLandmarks();
  for (int32 i = 0; i < 16; ++i) {
    const int32 x = i % 4 * 20 - 30;
    const int32 y = i / 4 * 20 - 25;
    graph.addNode(10 + i, {static_cast<float>(x), static_cast<float>(y), 0});
  }
  return graph;
}

// The text of a file with that graph in place of REFERENCE.
inline std::string withTestReference(std::string fileA) {
  constexpr std::string_view kReference = "REFERENCE";
  const std::string reference = written(testCreatorReference());
  for (size_t at = 0; (at = fileA.find(kReference, at)) != std::string::npos;) {
    fileA.replace(at, kReference.size(), reference);
  }
  return fileA;
}

// Holds a vcv_FeatureVectorCreator.
inline ebs_ObjectRef readTestCreator(const TestCreator& creatorA) {
  ebs_ObjectRef creator;
  readFrom(withTestReference(creatorA.file), creator);
  return creator;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_CREATORS_H_
