/*
 * Supplies the default process(), which throws with the name from classId(), so a detector that
 * does not override it cannot pass for one that saw nothing.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detector.h"

FACE_NAMESPACE_BEGIN

float vtp_Detector::process(const eim_Image&, const egp_SpatialGraph&,
                            vtp_Detection&) const {
  throw ert_Error(
      "float vtp_Detector::process( const eim_Image& imageA, const "
      "egp_SpatialGraph& graphA, vtp_Detection& detectionA ) const:\n"
      "Function is not available in %s",
      classId().name);
}

FACE_NAMESPACE_END
