#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Forwarding.h"

FACE_NAMESPACE_BEGIN

bool vde_ImageTrafo::accepts(const ebs_ClassId&, const ebs_ClassId&) const {
  return false;
}

void vde_ImageTrafo::process(const eim_Image&, const egp_SpatialGraph&,
                             eim_Image&) const {
  vde_raiseNotImplemented(
      "void vde_ImageTrafo::process( const eim_Image& inImageA, const "
      "egp_SpatialGraph& inGraphA, eim_Image& outImageA ) const",
      *this);
}

void vde_ImageTrafo::process(const eim_Image&, const egp_SpatialGraph&,
                             eim_Image&, egp_SpatialGraph&) const {
  vde_raiseNotImplemented(
      "void vde_ImageTrafo::process( const eim_Image& inImageA, const "
      "egp_SpatialGraph& inGraphA, eim_Image& outImageA, egp_SpatialGraph& "
      "outGraphA ) const",
      *this);
}

FACE_NAMESPACE_END
