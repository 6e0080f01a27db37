#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_STDSURFACEESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_STDSURFACEESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/SurfaceEstimator.h"

FACE_NAMESPACE_BEGIN

// Turns a surface as the head is turned. It keeps its place and size.
class vde_StdSurfaceEstimator
    : public ebs_TmplRecord<vde_StdSurfaceEstimator, vde_SurfaceEstimator> {
 public:
  FACE_CLASS_ID(vde_StdSurfaceEstimator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("graph = ", selfA.graph);
  }

  // Unlike other estimators, equals only those of its own class.
  bool operator==(const ebs_Object& objectA) const override {
    return ebs_Object::operator==(objectA);
  }
  void process(const egp_SpatialGraph& graphA,
               egp_SpatialGraph& surfaceA) const override;
  using vde_SurfaceEstimator::process;

  ebs_ObjectRef graph;  // An egp_SpatialGraph: the surface.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_STDSURFACEESTIMATOR_H_
