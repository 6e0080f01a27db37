/*
 * Gives the defaults of both process overloads: the one with an image drops it and calls the one
 * without, which raises with the name of the class unless overridden.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Switch.h"

FACE_NAMESPACE_BEGIN

int32 vcl_Switch::process(const egp_SpatialGraph&) const {
  throw ert_Error(
      "int32 vcl_Switch::process( const egp_SpatialGraph& graphA ) "
      "const:\nfunction is not available in %s",
      classId().name);
}

int32 vcl_Switch::process(const eim_Image&,
                          const egp_SpatialGraph& graphA) const {
  return process(graphA);
}

FACE_NAMESPACE_END
