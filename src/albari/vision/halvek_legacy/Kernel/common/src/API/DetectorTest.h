#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DETECTORTEST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DETECTORTEST_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Test.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Runs a detector over images whose faces are known, tells how many it misses
// and makes up, and raises if there are too many:
//
//   ebs_ObjectRef test;
//   in >> test;
//   test.object<ebs_Test>().run();
class epi_DetectorTest : public ebs_TmplRecord<epi_DetectorTest, ebs_Test> {
 public:
  FACE_CLASS_ID(epi_DetectorTest)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("module =              ", selfA.module);
    visitA("min distance =        ", selfA.minDistance);
    visitA("max distance =        ", selfA.maxDistance);
    visitA("max roll =            ", selfA.maxRoll);
    visitA("ground truth =        ", selfA.groundTruth);
    visitA("graph sim threshold = ", selfA.graphSimThreshold);
    visitA("max fpr =             ", selfA.maxFpr);
    visitA("max fnr =             ", selfA.maxFnr);
  }

  void run() override;

  ebs_ObjectRef module;   // An epi_Module with "set range" and "set roll".
  float minDistance = 0;  // Of the eyes, in pixels.
  float maxDistance = 0;
  float maxRoll = 0;
  // An ebs_ObjectList with an ebs_ObjectSet for each image: 0 is the name of
  // its file, 9 a list with an ebs_ObjectSet for each face, of which 2 is the
  // graph.
  ebs_ObjectRef groundTruth;
  float graphSimThreshold = 0;  // From which on a face counts as found.
  float maxFpr = 0;             // Wrong faces for a million pixels.
  float maxFnr = 0;             // The part of the faces that are missed.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_DETECTORTEST_H_
