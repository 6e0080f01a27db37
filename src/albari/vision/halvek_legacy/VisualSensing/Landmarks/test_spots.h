#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_SPOTS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_SPOTS_H_

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detector.h"

FACE_NAMESPACE_BEGIN

// Stand-ins for trained networks, which files may name. Both look for bright
// pixels, those above 127.

// Passes a bright spot that lies inside the 28 x 28 pixels about the way point,
// and goes to its centre. At scale 1 the spot is 14 pixels wide.
class vpe_SpotTracer : public vlf_Tracer {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }
  ebs_Object& operator=(const ebs_Object& objectA) override;

  // Three landmarks about the centre, of which 0 and 1 are 10 pixels apart.
  void getRefGraph(egp_SpatialGraph& graphA) const override;
  void getSpecs(vlf_Specs& specsA) const override;
  vlf_PatchSize sampleSize() const override { return {28, 28}; }
  int32 evaluate(const eim_ByteImage& imageA,
                 vlf_WayPoint& wayPointA) const override;
  void setSharedData(ebs_Object* dataA) override { sharedData = dataA; }
  void releaseSharedData(ebs_Object*) override { sharedData = nullptr; }

  const ebs_Object* sharedData = nullptr;
};

// Puts each landmark on the spot less than 12 pixels away.
class vpe_SpotDetector : public vtp_Detector {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }
  ebs_Object& operator=(const ebs_Object& objectA) override;

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                vtp_Detection& detectionA) const override;
};

// Makes them known, and all that vlf_initLib() does.
void vpe_initLib();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_SPOTS_H_
