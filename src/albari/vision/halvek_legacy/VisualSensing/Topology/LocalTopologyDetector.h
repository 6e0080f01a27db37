#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_LOCALTOPOLOGYDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_LOCALTOPOLOGYDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/TopologyFit.h"

FACE_NAMESPACE_BEGIN

// Places the landmarks of a face and tells how it is turned: cuts the face out,
// has detectors look for landmarks there, and fits the shape of faces to what
// they see, as often as its sequence says.
//
// Steps of the sequence are vtp_Detectors, vtp_TopologyFits, and the text
// "reset detection", after which fits forget what was seen before. Returns the
// sum of what the detectors say.
class vtp_LocalTopologyDetector
    : public ebs_TmplRecord<vtp_LocalTopologyDetector, vde_LocalDetector> {
 public:
  FACE_CLASS_ID(vtp_LocalTopologyDetector)
  static constexpr ebs_RecordTraits kRecord{101, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("topology =       ", selfA.topology);
    visitA("pose estimator = ", selfA.poseEstimator);
    visitA("crop distance =  ", selfA.cropDistance);
    visitA("crop offset =    ", selfA.cropOffset);
    visitA("crop width =     ", selfA.cropWidth);
    visitA("crop height =    ", selfA.cropHeight);
    visitA("symmetry map =   ", selfA.symmetryMap);
    visitA("sequence =       ", selfA.sequence);
    visitA("detector overrides = ", selfA.detectorOverrides);
    visitA("filter warp coord adjust = ", selfA.filterWarpCoordAdjust, 101);
  }
  // Applies settings to detectors: those that stand beside one in the sequence,
  // and the overrides, which go to all of them and are gone then.
  esm_InStream& read(esm_InStream& inA) override;

  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  using vde_LocalDetector::process;

  ebs_ObjectRef topology;       // A vtp_Topology.
  ebs_ObjectRef poseEstimator;  // A vde_PoseEstimator, or none.
  // How large a face is in the picture that is cut out, at most.
  ebs_ObjectRef cropDistance{vde_RefDistance(0, 1, 40)};
  ets_Float3DVec cropOffset;  // Of the picture's middle from that of the face.
  int32 cropWidth = 200;
  int32 cropHeight = 200;
  // The partner of each landmark on the other side: an ebs_ObjectISet. With it,
  // detectors may look at the mirrored picture, too. Files may name landmarks
  // instead.
  ebs_ObjectRef symmetryMap;
  ebs_ObjectRef sequence;  // An ebs_ObjectCollection.
  ebs_ObjectRef detectorOverrides;
  bool filterWarpCoordAdjust = false;

 private:
  // The picture that is cut out, and the way there from the image.
  struct Crop {
    eim_ByteImage image;
    ets_Float3DAlt alt;
  };

  Crop cut(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const;
};

// The partners of all landmarks whose names differ in "Left" and "Right".
ebs_ObjectISet vtp_symmetryMap(const ebs_IntAssoc& nodeRegistryA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_LOCALTOPOLOGYDETECTOR_H_
