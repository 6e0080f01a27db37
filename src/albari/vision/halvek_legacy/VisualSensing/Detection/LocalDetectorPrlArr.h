#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTORPRLARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTORPRLARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"

FACE_NAMESPACE_BEGIN

// Local detectors that all start from the same graph. What counts is
//
//   "" or "max conf"   the result of the most certain one
//   "append nodes"     the nodes of all
//   "fuse graphs"      the mean of those with a positive confidence, by weight
//
// With a negative confidence the graph stays as it is, and the confidence is 0.
// Where there is nothing to fuse, the graph is empty.
class vde_LocalDetectorPrlArr
    : public ebs_TmplRecord<vde_LocalDetectorPrlArr, vde_LocalDetector> {
 public:
  FACE_CLASS_ID(vde_LocalDetectorPrlArr)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("arr = ", selfA.arr);
    visitA("fusion method = ", selfA.fusionMethod, 101);
  }

  ets_Float2DVec pose() const override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  using vde_LocalDetector::process;

  ebs_ObjectRef arr;  // An ebs_ObjectCollection of vde_LocalDetector.
  ebs_String fusionMethod;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTORPRLARR_H_
