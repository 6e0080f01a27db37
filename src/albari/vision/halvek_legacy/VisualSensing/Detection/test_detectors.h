#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TEST_DETECTORS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TEST_DETECTORS_H_

#include <string>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Tracker.h"

FACE_NAMESPACE_BEGIN

// Stand-ins for tests, which files may name. What they were told last stands in
// "settings", such as "roll -30 60".

// Finds three faces in every image, of the activities 0.1, 0.9 and -0.4, side
// by side. Their graphs have one node, at the corner.
class vap_TestDetector : public vde_Detector {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }
  ebs_Object& operator=(const ebs_Object& objectA) override;

  int32 width() const override { return 10; }
  int32 height() const override { return 20; }
  int32 process(const eim_Image& imageA, const ets_IntRect& regionA,
                vde_DetInfoArr& infoArrA) const override;
  using vde_Detector::process;
  bool createGraph(const vde_DetInfo& infoA,
                   egp_SpatialGraph& graphA) const override;
  using vde_Detector::createGraph;

  bool setScaleRange(float minDistA, float maxDistA) override;
  bool setRollRange(float startA, float extentA) override;
  bool setMaxObjects(float countA) override;
  void setSharedData(ebs_Object* dataA) override { sharedData = dataA; }

  std::string settings;
  const ebs_Object* sharedData = nullptr;
  bool fails = false;
};

// Moves all nodes by 1 to the right.
class vap_TestLocalDetector : public vde_LocalDetector {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }
  ebs_Object& operator=(const ebs_Object& objectA) override;

  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  using vde_LocalDetector::process;

  float confidence = -0.3f;
};

// Follows two faces, one of which it is not sure of. They move by 1 to the
// right in each frame.
class vap_TestTracker : public vde_Tracker {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }
  ebs_Object& operator=(const ebs_Object& objectA) override;

  void reset() override { frames = 0; }
  int32 process(const eim_Image& imageA, double timeStampA,
                vde_TrackInfoArr& infoArrA,
                const vde_BoxParam& boxParamA) override;
  bool setRollRange(float startA, float extentA) override;
  bool setHwResult(const void* resultA) override;

  std::string settings;
  int32 frames = 0;
  double lastTime = 0;
};

// Makes them known, and all that vde_initLib() does.
void vap_initLib();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TEST_DETECTORS_H_
