#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Specs.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TracerRevisor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WayPoint.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vlf_create(uint32 classIdA) {
  return ebs_createOneOf<vlf_Hit, vlf_HitLogger, vlf_Specs, vlf_TiledDetector,
                         vlf_TracerRevisor, vlf_WayPoint>("vlf_create",
                                                          classIdA);
}

FACE_NAMESPACE_END
