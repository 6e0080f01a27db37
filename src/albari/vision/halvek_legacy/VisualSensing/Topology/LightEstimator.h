#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_LIGHTESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_LIGHTESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LightEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

// Tells how a face is lit by how bright the triangles of a mesh are there: see
// vtp_Model::light().
class vtp_LightEstimator
    : public ebs_TmplRecord<vtp_LightEstimator, vde_LightEstimator> {
 public:
  FACE_CLASS_ID(vtp_LightEstimator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("mesh =     ", selfA.mesh);
    visitA("relative = ", selfA.relative);
    visitA("ref distance = ", selfA.refDistance);
  }

  // vtp_Model::noLight() for faces without the reference nodes, or much larger
  // than the image.
  ets_FloatVec estimate(const eim_Image& imageA,
                        const egp_SpatialGraph& graphA) const override;

  ebs_ObjectRef mesh;  // A vtp_Mesh, which has to be there.
  bool relative = false;
  // Faces that are larger than its value are shrunk to about that size; for 0
  // none is.
  vde_RefDistance refDistance;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_LIGHTESTIMATOR_H_
