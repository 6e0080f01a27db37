#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALPOSEDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALPOSEDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"

FACE_NAMESPACE_BEGIN

// Uses a local detector only for heads that are turned as it expects. With pan
// symmetry it also serves heads that are turned to the other side: the detector
// then sees the graph with left and right exchanged, and itself looks into the
// mirrored picture.
class vde_LocalPoseDetector
    : public ebs_TmplRecord<vde_LocalPoseDetector, vde_LocalDetector> {
 public:
  FACE_CLASS_ID(vde_LocalPoseDetector)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =             ", selfA.detector);
    visitA("node id map =          ", selfA.nodeIdMap);
    visitA("enforce pan symmetry = ", selfA.enforcePanSymmetry);
    visitA("tilt dev =             ", selfA.tiltDev);
    visitA("pan dev =              ", selfA.panDev);
  }

  // Turns the names of landmarks into pairs of ids.
  esm_InStream& read(esm_InStream& inA) override;

  ets_Float2DVec pose() const override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  using vde_LocalDetector::process;

  ebs_ObjectRef detector;   // A vde_LocalDetector.
  ebs_ObjectRef nodeIdMap;  // An ebs_IntArr: left, right, left, right, ...
  bool enforcePanSymmetry = false;
  float tiltDev = 0;  // How far the head may be off, in degrees.
  float panDev = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALPOSEDETECTOR_H_
